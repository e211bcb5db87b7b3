#include "engine/text/SystemFonts.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>

#include "Browser.h"
#include "base/Utf8.h"
#include "engine/text/GlyphAtlas.h"

namespace {
constexpr int Margin = GlyphAtlas::Reach;

// The squared distance of each place of a row to the nearest of the given ones, which have
// distances of their own.
void spread(float* row, size_t step, int count) {
  std::vector<float> given(count), borders(count + 1);
  std::vector<int> lowest(count);
  for (int i = 0; i < count; ++i) given[i] = row[i * step];
  int last = 0;
  borders[0] = -HUGE_VALF;
  borders[1] = HUGE_VALF;
  for (int i = 1; i < count; ++i) {
    float meet;
    do {
      const int other = lowest[last];
      meet = (given[i] - given[other] + float(i * i - other * other)) / float(2 * (i - other));
    } while (meet <= borders[last] && --last >= 0);
    lowest[++last] = i;
    borders[last] = meet;
    borders[last + 1] = HUGE_VALF;
  }
  for (int i = 0, part = 0; i < count; ++i) {
    while (borders[part + 1] < float(i)) ++part;
    row[i * step] = float((i - lowest[part]) * (i - lowest[part])) + given[lowest[part]];
  }
}

// From how much of each pixel a letter covers: how far it lies from the outline,
// as the atlas keeps it.
std::vector<uint8_t> distances(const uint8_t* rgba, int width, int height) {
  constexpr float far = 1e10f;
  std::vector<float> outside(size_t(width) * height), inside(outside.size());
  for (size_t i = 0; i < outside.size(); ++i) {
    const float covered = float(rgba[i * 4 + 3]) / 255, away = 0.5f - covered;
    outside[i] = covered >= 1 ? 0 : covered <= 0 ? far : std::max(0.f, away) * std::max(0.f, away);
    inside[i] = covered >= 1 ? far : covered <= 0 ? 0 : std::max(0.f, -away) * std::max(0.f, -away);
  }
  for (auto* field : {&outside, &inside}) {
    for (int x = 0; x < width; ++x) spread(&(*field)[size_t(x)], size_t(width), height);
    for (int y = 0; y < height; ++y) spread(&(*field)[size_t(y) * width], 1, width);
  }
  std::vector<uint8_t> result(outside.size());
  for (size_t i = 0; i < result.size(); ++i) {
    const float away = std::sqrt(outside[i]) - std::sqrt(inside[i]);
    result[i] = uint8_t(std::clamp(128 - away * 128 / Margin, 0.f, 255.f));
  }
  return result;
}

// The browser shapes and draws, with the fonts of the phone: emoji and the letters of other scripts
// one by one, words of scripts that join their letters as one.
class DrawnByBrowser : public Face {
 public:
  explicit DrawnByBrowser(bool isEmoji)
      : _isEmoji(isEmoji), _font(GlyphAtlas::App().font(isEmoji ? "emoji" : "words", 0)) {
    line = 1.25f;
  }

  std::vector<Glyph> shape(std::string_view text, size_t from, size_t to,
                           bool leftward) const override {
    std::vector<Glyph> glyphs;
    std::string piece;
    size_t begin = from;
    auto end = [&] {
      if (piece.empty()) return;
      const Known& known = draw(piece, leftward);
      glyphs.push_back({_font, known.index, begin, known.width, {}});
      piece.clear();
    };
    int count = 0;
    for (const std::string& element : Utf8::Elements(text.substr(from, to - from))) {
      constexpr int most = 16;  // of a word, which has to fit into the atlas
      // Chinese, Japanese and Korean letters begin with 0xE3 or more, and never join.
      const bool isAlone =
          _isEmoji || element == " " || static_cast<unsigned char>(element[0]) >= 0xE3;
      if (isAlone || count == most) end();
      if (piece.empty()) {
        begin = from;
        count = 0;
      }
      piece += element;
      from += element.size();
      ++count;
      if (isAlone) end();
    }
    end();
    if (leftward) std::ranges::reverse(glyphs);
    return glyphs;
  }

 private:
  struct Known {
    unsigned index;
    float width;
  };

  const Known& draw(const std::string& text, bool leftward) const {
    auto [known, isNew] = _known.try_emplace(text, Known{unsigned(_known.size()), 0});
    if (!isNew) return known->second;
    // Letters that are emoji only when told so are meant as such.
    const bool isPlain = _isEmoji && Utf8::Letters(text).size() == 1;
    const float size = _isEmoji ? 54 : 40;
    float numbers[6];
    uint8_t* pixels =
        webDrawText((text + (isPlain ? "\uFE0F" : "")).c_str(), size, Margin, leftward, numbers);
    const auto [width, height, left, top, reach, colours] = numbers;
    known->second.width = reach / size;
    GlyphAtlas::Drawing drawing{int(width), int(height), -int(left), int(top), {}};
    if (colours) {
      for (int i = 0; i < drawing.width * drawing.height * 4; ++i)
        drawing.pixels.push_back(i % 4 == 3 ? pixels[i]
                                            : uint8_t(pixels[i] * pixels[i / 4 * 4 + 3] / 255));
    } else {
      drawing.pixels = distances(pixels, drawing.width, drawing.height);
    }
    free(pixels);
    GlyphAtlas::App().keep(_font, known->second.index, drawing, bool(colours), size);
    return known->second;
  }

  const bool _isEmoji;
  const int _font;
  mutable std::map<std::string, Known> _known;
};
}  // namespace

const Face* SystemFonts::Find(std::u32string_view, bool isEmoji) {
  static const Face &words = *new DrawnByBrowser(false), &emoji = *new DrawnByBrowser(true);
  return isEmoji ? &emoji : &words;
}
