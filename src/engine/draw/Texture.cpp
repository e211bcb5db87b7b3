#include "engine/draw/Texture.h"

#include <SDL_image.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <fstream>
#include <mutex>

#include "base/Log.h"
#include "base/Workers.h"
#include "engine/draw/Gl.h"

namespace {

using Bytes = std::vector<uint8_t>;

// RGBA with straight alpha, upper row first, as files have it. Copies share their pixels. Large pictures cost more by
// being cleared and copied than by being decoded, so neither is done without need.
struct Picture {
  int width = 0, height = 0;
  std::shared_ptr<uint8_t[]> pixels = nullptr;
  bool missing = false;

  static Picture Empty(int width, int height, int bytes = 4) {
    return {width, height, std::make_shared_for_overwrite<uint8_t[]>(size_t(width) * height * bytes)};
  }
  uint8_t* row(int y) const { return &pixels[size_t(y) * width * 4]; }
};

// With colours multiplied by alpha, so that filtering brings in no colour from transparent pixels: the whole picture,
// then halves of it. Three of them reach what an eighth of the size needs, and sprites of an atlas stay apart.
using Levels = std::vector<Picture>;
constexpr int Halvings = 3;

struct Reading {
  std::atomic<bool> finished = false;
  Picture picture;
  Levels levels;
};

Workers& workers() {
  static Workers& all = *new Workers;  // threads may outlast everything that is destroyed at the end
  return all;
}

Picture halved(const Picture& from) {
  Picture half = Picture::Empty(std::max(1, from.width / 2), std::max(1, from.height / 2));
  size_t right = from.width > 1 ? 4 : 0, below = from.height > 1 ? size_t(from.width) * 4 : 0;
  for (int y = 0; y < half.height; y++) {
    const uint8_t* p = from.row(y * 2);
    uint8_t* to = half.row(y);
    for (int x = 0; x < half.width; x++, p += 8, to += 4)
      for (int c = 0; c < 4; c++) to[c] = uint8_t((p[c] + p[c + right] + p[c + below] + p[c + right + below] + 2) / 4);
  }
  return half;
}

// Changes the picture's own pixels.
Levels levelsOf(const Picture& picture) {
  for (uint8_t *p = picture.row(0), *end = picture.row(picture.height); p < end; p += 4)
    for (int i = 0; i < 3; i++) p[i] = uint8_t((p[i] * p[3] + 127) / 255);
  Levels levels{picture};
  for (int i = 0; i < Halvings; i++) levels.push_back(halved(levels.back()));
  return levels;
}

Picture copied(const Picture& from) {
  Picture copy = Picture::Empty(from.width, from.height);
  std::copy_n(from.row(0), size_t(from.width) * from.height * 4, copy.row(0));
  return copy;
}

// What each pixel of the new length takes from the old one: the first pixel, then the shares.
struct Share {
  int first;
  std::vector<float> parts;
};

std::vector<Share> sharesOf(int from, int to) {
  float step = float(from) / to, reach = std::max(1.f, step);
  std::vector<Share> shares;
  for (int i = 0; i < to; i++) {
    float centre = (i + 0.5f) * step - 0.5f, sum = 0;
    int first = std::max(0, int(std::ceil(centre - reach))), last = std::min(from - 1, int(std::floor(centre + reach)));
    Share share{first, {}};
    for (int p = first; p <= last; p++)
      sum += share.parts.emplace_back(std::max(0.001f, 1 - std::abs(p - centre) / reach));
    for (float& part : share.parts) part /= sum;
    shares.push_back(std::move(share));
  }
  return shares;
}

Picture resize(const Picture& from, int width, int height) {
  std::vector<Share> columns = sharesOf(from.width, width), rows = sharesOf(from.height, height);
  std::vector<float> wide(size_t(width) * from.height * 4);
  for (int y = 0; y < from.height; y++)
    for (int x = 0; x < width; x++) {
      const uint8_t* p = from.row(y) + columns[x].first * 4;
      float* to = &wide[(size_t(y) * width + x) * 4];
      for (float part : columns[x].parts) {
        float alpha = part * p[3];
        for (int c = 0; c < 3; c++) to[c] += p[c] * alpha;
        to[3] += alpha;
        p += 4;
      }
    }
  Picture result = Picture::Empty(width, height);
  for (int y = 0; y < height; y++)
    for (int x = 0; x < width; x++) {
      float sum[4] = {};
      const float* p = &wide[(size_t(rows[y].first) * width + x) * 4];
      for (float part : rows[y].parts) {
        for (int c = 0; c < 4; c++) sum[c] += p[c] * part;
        p += size_t(width) * 4;
      }
      uint8_t* to = result.row(y) + x * 4;
      for (int c = 0; c < 3; c++) to[c] = sum[3] > 0 ? uint8_t(std::min(255.f, sum[c] / sum[3] + 0.5f)) : 0;
      to[3] = uint8_t(std::min(255.f, sum[3] + 0.5f));
    }
  return result;
}

// WebP has three headers, and counts from the lowest bit.
double claimedByWebp(std::string_view bytes) {
  uint64_t header = 0;
  auto from = [&](size_t at) {
    if (bytes.size() >= at + 8) std::memcpy(&header, &bytes[at], 8);
    return header;
  };
  std::string_view kind = bytes.substr(std::min<size_t>(12, bytes.size()), 4);
  if (kind == "VP8X") return double((from(24) & 0xFFFFFF) + 1) * double((from(24) >> 24 & 0xFFFFFF) + 1);
  if (kind == "VP8L") return double((from(21) & 0x3FFF) + 1) * double((from(21) >> 14 & 0x3FFF) + 1);
  return double(from(26) & 0x3FFF) * double(from(26) >> 16 & 0x3FFF);
}

// How many pixels a picture claims to have; a few bytes can claim gigabytes.
double claimedPixels(std::string_view bytes) {
  auto number = [&](size_t at, int length) {
    double value = 0;
    for (int i = 0; i < length && at + i < bytes.size(); i++) value = value * 256 + uint8_t(bytes[at + i]);
    return value;
  };
  if (bytes.starts_with("\x89PNG")) return bytes.find("IHDR") != 12 ? HUGE_VAL : number(16, 4) * number(20, 4);
  if (bytes.starts_with("RIFF")) return claimedByWebp(bytes);
  for (size_t at = 2; at + 9 < bytes.size() && uint8_t(bytes[at]) == 0xFF; at += 2 + size_t(number(at + 2, 2))) {
    int kind = uint8_t(bytes[at + 1]);
    if (kind < 0xC0 || kind == 0xFF || (kind >= 0xD0 && kind <= 0xD9)) break;  // these have no length to step by
    if (kind >= 0xC0 && kind <= 0xCF && kind != 0xC4 && kind != 0xC8 && kind != 0xCC)
      return number(at + 5, 2) * number(at + 7, 2);
  }
  return HUGE_VAL;  // a decoder is more forgiving, and may find a size where we found none
}

Picture decode(std::string_view bytes, int mostPixels = Texture::MostPixels) try {
  static const int Ready = IMG_Init(IMG_INIT_PNG | IMG_INIT_JPG | IMG_INIT_WEBP);
  const char* kind = bytes.starts_with("\x89PNG")                              ? "PNG"
                     : bytes.starts_with("\xFF\xD8")                           ? "JPG"
                     : bytes.starts_with("RIFF") && bytes.find("WEBP", 8) == 8 ? "WEBP"
                                                                               : nullptr;
  if (!Ready || !kind || claimedPixels(bytes) > mostPixels) return {};
  SDL_Surface* surface = IMG_LoadTyped_RW(SDL_RWFromConstMem(bytes.data(), int(bytes.size())), 1, kind);
  if (surface && (surface->format->format != SDL_PIXELFORMAT_RGBA32 || surface->pitch != surface->w * 4)) {
    SDL_Surface* other = SDL_ConvertSurfaceFormat(surface, SDL_PIXELFORMAT_RGBA32, 0);
    SDL_FreeSurface(surface);
    surface = other;
  }
  if (!surface) return {};
  Picture picture{surface->w, surface->h, {static_cast<uint8_t*>(surface->pixels), [surface](uint8_t*) {
                                             SDL_FreeSurface(surface);
                                           }}};
  float factor = float(Texture::Largest) / std::max(picture.width, picture.height);
  if (factor >= 1) return picture;
  return resize(picture, std::max(1, int(picture.width * factor)), std::max(1, int(picture.height * factor)));
} catch (const std::bad_alloc&) {
  return {};
}

// Stands where a picture is missing: squares of berry and cream, too loud to be overlooked.
Picture missing() {
  Picture picture = Picture::Empty(64, 64);
  picture.missing = true;
  for (int i = 0; i < 64 * 64; i++) {
    bool dark = (i / 16 + i / 64 / 16) % 2;
    const uint8_t colours[2][4] = {{255, 249, 236, 255}, {217, 61, 93, 255}};
    std::copy_n(colours[dark], 4, picture.row(0) + i * 4);
  }
  return picture;
}

Picture readFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  Picture picture = decode(std::string(std::istreambuf_iterator<char>(file), {}));
  if (picture.width) return picture;
  Log::Error((file ? "No picture: " : "Missing picture: ") + path);
  return missing();
}

// Distances lie in all three colours alike; of a missing picture nothing shows.
void keepOneByte(const Picture& picture) {
  for (int i = 0; i < picture.width * picture.height; i++)
    picture.pixels[i] = picture.missing ? 0 : picture.pixels[i * 4];
}

// Textures may go at any time, also without their context; the names are freed with the next upload.
std::vector<std::pair<GLuint, int>> Unused;  // with their contexts

void freeUnused() {
  for (auto& [name, context] : Unused)
    if (context == Gl::Context) glDeleteTextures(1, &name);
  Unused.clear();
}

uint64_t FramesTrimmed = 0;
float ScreenDensity = 1;

}  // namespace

struct Texture::Data {
  Picture picture;  // of a file: only its size
  Levels levels;    // prepared by a worker, until they are uploaded
  std::string path;
  std::shared_ptr<Reading> reading;
  bool page = false;
  int bytes = 4;                       // per pixel
  int changedFrom = 0, changedTo = 0;  // rows of a page that are not uploaded yet
  GLuint name = 0;
  int context = 0;
  bool isRead = false;  // of a file: its pixels are here or on the graphics card
  uint64_t usedIn = 0;  // the frame
  float density = 0;
  bool isHalved = false;  // what is held begins with the second level

  static inline std::vector<Data*>& Held = *new std::vector<Data*>;  // files that are read, and can be read again
  size_t size() const { return size_t(picture.width) * size_t(picture.height) * (isHalved ? 4 : 16) / 3; }
  bool halfWillDo() const { return density >= 2 * ScreenDensity; }
  void letGo();

  void preload();
  bool ready();
  const Picture& whole();  // waits for a file; of one, the pixels are not kept
  void uploadLevels();
  void uploadPage(bool known);  // only the changed rows of a known one
  void setFilter(GLint smaller);
};

void Texture::Data::preload() {
  usedIn = FramesTrimmed;
  if (path.empty() || reading || isRead) return;
  reading = std::make_shared<Reading>();
  workers().start([reading = reading, path = path, distances = bytes == 1] {
    reading->picture = readFile(path);
    if (distances) {
      keepOneByte(reading->picture);
    } else {
      reading->levels = levelsOf(reading->picture);
      reading->picture.pixels = nullptr;
    }
    reading->finished = true;
  });
}

bool Texture::Data::ready() {
  preload();
  if (path.empty() || isRead) return true;
  if (!reading->finished) return false;
  picture = std::move(reading->picture);
  levels = std::move(reading->levels);
  reading = nullptr;
  isRead = true;
  isHalved = halfWillDo();
  if (isHalved) levels.erase(levels.begin());
  if (!page) Held.push_back(this);
  return true;
}

void Texture::Data::letGo() {
  if (name) Unused.push_back({std::exchange(name, 0), context});
  levels.clear();
  if (std::exchange(isRead, false)) std::erase(Held, this);
}

const Picture& Texture::Data::whole() {
  if (!picture.width && !ready()) {
    workers().wait([this] { return reading->finished.load(); });
    ready();
  }
  return picture;
}

// Storage is asked for as a whole: a texture that grows level by level costs a hundred times as much.
void Texture::Data::uploadLevels() {
  if (levels.empty()) {
    levels = levelsOf(picture.pixels ? copied(picture) : readFile(path));
    if (isHalved) levels.erase(levels.begin());
  }
  const Picture& largest = levels.front();
  int count = std::min<int>(levels.size(), std::bit_width(unsigned(std::max(largest.width, largest.height))));
  glTexStorage2D(GL_TEXTURE_2D, count, GL_RGBA8, largest.width, largest.height);
  for (int i = 0; i < count; i++)
    glTexSubImage2D(GL_TEXTURE_2D, i, 0, 0, levels[i].width, levels[i].height, GL_RGBA, GL_UNSIGNED_BYTE,
                    levels[i].row(0));
  levels.clear();
  setFilter(GL_LINEAR_MIPMAP_NEAREST);
}

void Texture::Data::uploadPage(bool known) {
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  if (!known) {
    glTexStorage2D(GL_TEXTURE_2D, 1, bytes == 1 ? GL_R8 : GL_RGBA8, picture.width, picture.height);
    setFilter(GL_LINEAR);
    changedFrom = 0, changedTo = picture.height;
  }
  glTexSubImage2D(GL_TEXTURE_2D, 0, 0, changedFrom, picture.width, changedTo - changedFrom,
                  bytes == 1 ? GL_RED : GL_RGBA, GL_UNSIGNED_BYTE,
                  &picture.pixels[size_t(changedFrom) * picture.width * bytes]);
  changedFrom = changedTo = 0;
}

void Texture::Data::setFilter(GLint smaller) {
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, smaller);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
  GLint wrap = picture.missing ? GL_REPEAT : GL_CLAMP_TO_EDGE;
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, wrap);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, wrap);
}

Texture::Texture(std::unique_ptr<Data> data) : _data(std::move(data)) {}

Texture::~Texture() { _data->letGo(); }

std::shared_ptr<Texture> Texture::Decode(std::string_view bytes, int mostPixels) {
  Picture picture = decode(bytes, mostPixels);
  if (!picture.width) return nullptr;
  auto data = std::make_unique<Data>();
  data->picture = std::move(picture);
  return std::shared_ptr<Texture>(new Texture(std::move(data)));
}

void Texture::Decode(std::string bytes, std::function<void(Action)> post,
                     std::function<void(std::shared_ptr<Texture>)> done) {
  workers().start([bytes = std::move(bytes), post = std::move(post), done = std::move(done)]() mutable {
    std::shared_ptr<Texture> texture = Decode(bytes, MostDownloaded);
    if (texture) texture->_data->levels = levelsOf(copied(texture->_data->picture));
    // Moved, so that `done` and what it holds end on the main thread.
    post([texture = std::move(texture), done = std::move(done)] { done(texture); });
  });
}

std::shared_ptr<Texture> Texture::File(std::string path) {
  auto data = std::make_unique<Data>();
  data->path = std::move(path);
  return std::shared_ptr<Texture>(new Texture(std::move(data)));
}

std::shared_ptr<Texture> Texture::DistanceFile(std::string path) {
  std::shared_ptr<Texture> texture = File(std::move(path));
  texture->_data->page = true;
  texture->_data->bytes = 1;
  return texture;
}

std::shared_ptr<Texture> Texture::Missing() {
  auto data = std::make_unique<Data>();
  data->picture = missing();
  return std::shared_ptr<Texture>(new Texture(std::move(data)));
}

std::shared_ptr<Texture> Texture::Pixels(int width, int height, Bytes pixels) {
  if (width < 1 || height < 1 || pixels.size() != size_t(width) * height * 4) return nullptr;
  auto data = std::make_unique<Data>();
  data->picture = Picture::Empty(width, height);
  size_t row = size_t(width) * 4;
  for (int y = 0; y < height; y++) std::copy_n(&pixels[y * row], row, data->picture.row(height - 1 - y));
  return std::shared_ptr<Texture>(new Texture(std::move(data)));
}

std::shared_ptr<Texture> Texture::Blank(Page kind, int width, int height) {
  auto data = std::make_unique<Data>();
  data->page = true;
  data->bytes = kind == Page::Distances ? 1 : 4;
  data->picture = Picture::Empty(width, height, data->bytes);
  std::fill_n(data->picture.pixels.get(), size_t(width) * height * data->bytes, 0);
  return std::shared_ptr<Texture>(new Texture(std::move(data)));
}

int Texture::width() const { return _data->whole().width; }
int Texture::height() const { return _data->whole().height; }

Bytes Texture::pixels() const {
  Picture from = _data->whole();
  if (!from.pixels) from = readFile(_data->path);
  Bytes result(size_t(from.width) * from.height * 4);
  uint8_t* to = result.data();
  for (int y = from.height - 1; y >= 0; y--)
    for (int x = 0; x < from.width; x++, to += 4) {
      if (_data->bytes == 4 || !_data->path.empty()) {
        std::copy_n(from.row(y) + x * 4, 4, to);
      } else {
        std::fill_n(to, 3, from.pixels[size_t(y) * from.width + x]);
        to[3] = 255;
      }
    }
  return result;
}

std::string Texture::toPng() const {
  Bytes rows = pixels();
  int w = width(), h = height();
  SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormat(0, w, h, 32, SDL_PIXELFORMAT_RGBA32);
  if (!surface) return {};
  for (int y = 0; y < h; y++)
    std::copy_n(&rows[size_t(h - 1 - y) * w * 4], size_t(w) * 4,
                static_cast<uint8_t*>(surface->pixels) + y * surface->pitch);
  std::string png(size_t(w) * h * 4 + size_t(h) * 8 + 4096, '\0');
  SDL_RWops* to = SDL_RWFromMem(png.data(), int(png.size()));
  bool written = IMG_SavePNG_RW(surface, to, 0) == 0;
  png.resize(written ? size_t(SDL_RWtell(to)) : 0);
  SDL_RWclose(to);
  SDL_FreeSurface(surface);
  return png;
}

std::shared_ptr<Texture> Texture::resized(int width, int height) const {
  if (width < 1 || height < 1) return nullptr;
  Picture from = _data->whole();
  if (!from.pixels) from = readFile(_data->path);
  auto data = std::make_unique<Data>();
  data->picture = resize(from, std::min(width, Largest), std::min(height, Largest));
  return std::shared_ptr<Texture>(new Texture(std::move(data)));
}

void Texture::write(int x, int y, int width, int height, const uint8_t* pixels) {
  Data& d = *_data;
  size_t row = size_t(width) * d.bytes;
  for (int i = 0; i < height; i++)
    std::copy_n(pixels + i * row, row, &d.picture.pixels[(size_t(y + i) * d.picture.width + x) * d.bytes]);
  bool clean = d.changedFrom == d.changedTo;
  d.changedFrom = clean ? y : std::min(d.changedFrom, y);
  d.changedTo = std::max(clean ? 0 : d.changedTo, y + height);
}

void Texture::preload() { _data->preload(); }
bool Texture::ready() { return _data->ready(); }
bool Texture::Loading() { return workers().busy(); }
void Texture::Finish() {
  workers().wait([] { return false; });
}

void Texture::setDensity(float density) { _data->density = density; }

void Texture::SetScreenDensity(float density) {
  if (std::exchange(ScreenDensity, density) >= density) return;
  for (Data* data : std::vector(Data::Held))
    if (data->isHalved && !data->halfWillDo()) data->letGo();
}

size_t Texture::HeldBytes() {
  size_t bytes = 0;
  for (const Data* data : Data::Held) bytes += data->size();
  return bytes;
}

void Texture::Trim(size_t budget) {
  while (HeldBytes() > budget) {
    Data* oldest = std::ranges::min(Data::Held, {}, &Data::usedIn);
    if (oldest->usedIn == FramesTrimmed) break;
    oldest->letGo();
  }
  freeUnused();
  ++FramesTrimmed;
}

unsigned Texture::handle() {
  if (!ready()) return 0;
  Data& d = *_data;
  bool known = d.name && d.context == Gl::Context;
  if (known && d.changedFrom == d.changedTo) return d.name;
  freeUnused();
  if (!known) glGenTextures(1, &d.name);
  d.context = Gl::Context;
  glBindTexture(GL_TEXTURE_2D, d.name);
  d.page ? d.uploadPage(known) : d.uploadLevels();
  return d.name;
}
