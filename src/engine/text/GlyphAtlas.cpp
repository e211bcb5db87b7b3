#include "engine/text/GlyphAtlas.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MODULE_H

#include <chrono>
#include <cmath>
#include <deque>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <unordered_map>

#include "base/Files.h"
#include "base/Json.h"
#include "base/Log.h"
#include "engine/draw/Texture.h"

namespace {

constexpr int MadeSize = 40;   // pixels of glyphs made while the game runs
constexpr int BuiltSize = 56;  // and of those built beforehand, which also serve the largest titles
constexpr double FrameTime = 0.002;

struct Font {
  std::string file;
  int index = 0;
  FT_Face face = nullptr;
  bool broken = false;
  std::unordered_map<unsigned, GlyphAtlas::Glyph> glyphs;
  std::set<unsigned> asked;
};

// Fills a page in rows from the top.
struct Page {
  std::shared_ptr<Texture> texture;
  int x = 0, y = 0, rowHeight = 0;

  bool place(int width, int height, int& left, int& top) {
    if (x + width > GlyphAtlas::PageSize) {
      x = 0;
      y += rowHeight;
      rowHeight = 0;
    }
    if (!texture || y + height > GlyphAtlas::PageSize) return false;
    left = x;
    top = y;
    x += width;
    rowHeight = std::max(rowHeight, height);
    return true;
  }
};

// What the tool has left in a folder of fonts.
struct Built {
  Value list;
  std::vector<std::shared_ptr<Texture>> pages;
};

}  // namespace

struct GlyphAtlas::Data {
  FT_Library library = nullptr;
  std::deque<Font> fonts;
  std::vector<std::pair<int, unsigned>> waiting;
  Page distances, colours;
  std::vector<std::shared_ptr<Texture>> pages;  // of distances, for the tool
  std::map<std::string, Built> built;           // what lies in each folder of fonts
  int changes = 0;
  int size = MadeSize;

  FT_Face faceOf(Font& font) {
    if (font.face || font.broken) return font.face;
    font.broken = FT_New_Face(library, font.file.c_str(), font.index, &font.face) != 0;
    if (font.broken) Log::Error("No font: " + font.file);
    return font.face;
  }

  void make(Font& font, unsigned index);
  void picture(FT_GlyphSlot slot, Glyph& glyph, float pixelsPerEm);
  void readBuilt(Font& font);

  void put(Page& page, Texture::Page kind, const Drawing& bitmap, Glyph& glyph, float density) {
    int x = 0, y = 0;
    if (!page.place(bitmap.width, bitmap.height, x, y)) {
      page = {Texture::Blank(kind, PageSize, PageSize)};
      if (kind == Texture::Page::Distances) pages.push_back(page.texture);
      if (!page.place(bitmap.width, bitmap.height, x, y)) return;  // larger than a page
    }
    page.texture->write(x, y, bitmap.width, bitmap.height, bitmap.pixels.data());
    glyph.page = page.texture;
    glyph.pixels = {float(x), float(y), float(bitmap.width), float(bitmap.height)};
    place(glyph, float(bitmap.left), float(bitmap.top), density);
  }

  static void place(Glyph& glyph, float left, float top, float density) {
    float w = glyph.pixels.width, h = glyph.pixels.height;
    glyph.place = {left / density, (top - h) / density, w / density, h / density};
    glyph.density = density;
  }
};

GlyphAtlas& GlyphAtlas::App() {
  static GlyphAtlas& atlas = *new GlyphAtlas;  // never destroyed: texts may outlast everything
  return atlas;
}

GlyphAtlas::GlyphAtlas() : _data(std::make_unique<Data>()) {
  FT_Init_FreeType(&_data->library);
  FT_Int reach = Reach;
  FT_Property_Set(_data->library, "sdf", "spread", &reach);
  FT_Property_Set(_data->library, "bsdf", "spread", &reach);
}

int GlyphAtlas::font(const std::string& file, int face) {
  std::deque<Font>& fonts = _data->fonts;
  for (size_t i = 0; i < fonts.size(); i++)
    if (fonts[i].index == face && fonts[i].file == file) return int(i);
  Font& font = fonts.emplace_back();
  font.file = file;
  font.index = face;
  if (_data->size == MadeSize) _data->readBuilt(font);
  return int(fonts.size()) - 1;
}

const GlyphAtlas::Glyph* GlyphAtlas::find(int font, unsigned index) {
  Font& f = _data->fonts[size_t(font)];
  auto found = f.glyphs.find(index);
  if (found != f.glyphs.end()) return &found->second;
  if (f.asked.insert(index).second) _data->waiting.push_back({font, index});
  return nullptr;
}

void GlyphAtlas::keep(int font, unsigned index, const Drawing& drawing, bool colours,
                      float density) {
  Glyph& glyph = _data->fonts[size_t(font)].glyphs[index];
  if (colours)
    _data->put(_data->colours, Texture::Page::Colours, drawing, glyph, density);
  else
    _data->put(_data->distances, Texture::Page::Distances, drawing, glyph, density);
  glyph.colours = colours;
}

void GlyphAtlas::frame() {
  using Clock = std::chrono::steady_clock;
  const auto end = Clock::now() + std::chrono::duration<double>(FrameTime);
  size_t done = 0;
  std::vector<std::pair<int, unsigned>>& waiting = _data->waiting;
  while (done < waiting.size() && (!done || Clock::now() < end)) {
    auto [font, index] = waiting[done++];
    _data->make(_data->fonts[size_t(font)], index);
  }
  waiting.erase(waiting.begin(), waiting.begin() + long(done));
  if (done) _data->changes++;
}

void GlyphAtlas::finish() {
  while (!_data->waiting.empty()) frame();
}

int GlyphAtlas::changes() const { return _data->changes; }

void GlyphAtlas::Data::make(Font& font, unsigned index) {
  Glyph& glyph = font.glyphs[index];
  font.asked.erase(index);
  FT_Face face = faceOf(font);
  if (!face) return;
  const bool isPicture = FT_HAS_COLOR(face) && face->num_fixed_sizes > 0;
  if (isPicture) {
    FT_Select_Size(face, 0);
    const bool isLoaded = FT_Load_Glyph(face, index, FT_LOAD_COLOR) == 0;
    if (isLoaded) picture(face->glyph, glyph, face->size->metrics.y_ppem);
    return;
  }
  FT_Set_Pixel_Sizes(face, 0, FT_UInt(size));
  // From a drawn bitmap it takes a fifth of the time that the outline needs.
  const bool built = size == BuiltSize;
  const FT_Int32 how = FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP | (built ? 0 : FT_LOAD_RENDER);
  if (FT_Load_Glyph(face, index, how)) return;
  FT_GlyphSlot slot = face->glyph;
  if (built ? !slot->outline.n_points : !slot->bitmap.rows) return;  // a blank
  if (FT_Render_Glyph(slot, FT_RENDER_MODE_SDF)) return;
  const FT_Bitmap& drawn = slot->bitmap;
  Drawing bitmap{int(drawn.width), int(drawn.rows), slot->bitmap_left, slot->bitmap_top, {}};
  for (unsigned y = 0; y < drawn.rows; y++) {
    const uint8_t* row = drawn.buffer + int(y) * drawn.pitch;
    bitmap.pixels.insert(bitmap.pixels.end(), row, row + drawn.width);
  }
  put(distances, Texture::Page::Distances, bitmap, glyph, float(size));
}

// At half their size: emoji stand in lines of text.
void GlyphAtlas::Data::picture(FT_GlyphSlot slot, Glyph& glyph, float pixelsPerEm) {
  const FT_Bitmap& drawn = slot->bitmap;
  if (drawn.pixel_mode != FT_PIXEL_MODE_BGRA || !drawn.rows) return;
  // One empty pixel all round keeps neighbours on the page apart.
  int w = int(drawn.width) / 2, h = int(drawn.rows) / 2;
  Drawing half{w + 2, h + 2, slot->bitmap_left / 2 - 1, slot->bitmap_top / 2 + 1,
               std::vector<uint8_t>(size_t(w + 2) * size_t(h + 2) * 4)};
  for (int y = 0; y < h; y++)
    for (int x = 0; x < w; x++) {
      const uint8_t* from = drawn.buffer + y * 2 * drawn.pitch + x * 8;
      uint8_t* to = &half.pixels[(size_t(y + 1) * size_t(w + 2) + size_t(x + 1)) * 4];
      for (int c = 0; c < 4; c++) {
        // Blue first.
        const uint8_t *upper = from + (c == 3 ? 3 : 2 - c), *lower = upper + drawn.pitch;
        to[c] = uint8_t((upper[0] + upper[4] + lower[0] + lower[4] + 2) / 4);
      }
    }
  put(colours, Texture::Page::Colours, half, glyph, pixelsPerEm / 2);
  glyph.colours = true;
}

// glyphs.json: for each font file eight numbers per glyph: its index, page, left and top edge,
// width, height, and how far it lies left of and above the start of the letter.
void GlyphAtlas::Data::readBuilt(Font& font) {
  std::filesystem::path folder = std::filesystem::path(font.file).parent_path();
  auto [known, added] = built.try_emplace(folder.string());
  Built& b = known->second;
  if (added) {
    const std::optional<std::string> file = Files::Read(folder / "glyphs.json");
    if (!file) return;
    b.list = Json::ReadOrNone(*file);
    for (const Value& page : b.list["pages"].list())
      b.pages.push_back(Texture::DistanceFile((folder / page.text()).string()));
    // Else the first dialog would stand there without its words: this page has all letters that the
    // game itself writes.
    if (!b.pages.empty()) b.pages.front()->preload();
  }
  const List& numbers =
      b.list["fonts"][std::filesystem::path(font.file).filename().string()].list();
  for (size_t i = 0; i + 8 <= numbers.size(); i += 8) {
    auto number = [&](size_t at) { return numbers[i + at].toFloat().value_or(0); };
    size_t page = size_t(number(1));
    if (page >= b.pages.size()) continue;
    Glyph& glyph = font.glyphs[unsigned(number(0))];
    if (number(4) == 0) continue;
    glyph.page = b.pages[page];
    glyph.pixels = {number(2), number(3), number(4), number(5)};
    place(glyph, number(6), number(7), BuiltSize);
  }
}

void GlyphAtlas::add(const std::string& file, const std::u32string& letters) {
  Data& d = *_data;
  d.size = BuiltSize;
  Font& font = d.fonts[size_t(this->font(file, 0))];
  FT_Face face = d.faceOf(font);
  if (!face) return;
  FT_Bool overlaps = true;
  FT_Property_Set(d.library, "sdf", "overlaps", &overlaps);
  for (char32_t letter : letters) {
    const FT_UInt index = FT_Get_Char_Index(face, letter);
    if (index && !font.glyphs.count(index)) d.make(font, index);
  }
}

void GlyphAtlas::write(const std::string& folder) {
  Map fonts;
  List names;
  for (size_t i = 0; i < _data->pages.size(); i++) {
    std::string name = "glyphs_" + std::to_string(i) + ".png";
    std::ofstream(folder + "/" + name, std::ios::binary) << _data->pages[i]->toPng();
    names.push_back(name);
  }
  for (const Font& font : _data->fonts) {
    List numbers;
    for (auto& [index, glyph] : std::map(font.glyphs.begin(), font.glyphs.end())) {
      auto page =
          std::find(_data->pages.begin(), _data->pages.end(), glyph.page) - _data->pages.begin();
      const Rect& p = glyph.pixels;
      float left = glyph.place.x * glyph.density, top = glyph.place.top() * glyph.density;
      for (float number :
           {float(index), glyph.page ? float(page) : 0, p.x, p.y, p.width, p.height, left, top})
        numbers.push_back(int(std::lround(number)));
    }
    fonts.set(std::filesystem::path(font.file).filename().string(), std::move(numbers));
  }
  std::ofstream(folder + "/glyphs.json") << Json::Write(Map{{"pages", names}, {"fonts", fonts}});
}
