#include "engine/draw/Texture.h"

#include <SDL_image.h>

#include <condition_variable>
#include <fstream>
#include <mutex>
#include <thread>

#include "engine/draw/Gl.h"
#include "engine/system/Log.h"

namespace {

using Bytes = std::vector<uint8_t>;

// RGBA with straight alpha, upper row first, as files have it.
struct Picture {
  int width = 0, height = 0;
  Bytes pixels;
  bool missing = false;
};

// With colours multiplied by alpha, so that filtering brings in no colour from transparent pixels: the whole picture,
// then halves of it. Three of them reach what an eighth of the size needs, and sprites of an atlas stay apart.
using Levels = std::vector<Picture>;
constexpr int Halvings = 3;

struct Reading {
  std::mutex lock;
  std::condition_variable changed;
  bool finished = false;
  Picture picture;
  Levels levels;
};

Levels levelsOf(const Picture& picture) {
  Levels levels{picture};
  for (uint8_t *p = levels[0].pixels.data(), *end = p + levels[0].pixels.size(); p < end; p += 4)
    for (int i = 0; i < 3; i++) p[i] = uint8_t((p[i] * p[3] + 127) / 255);
  for (int i = 0; i < Halvings; i++) {
    const Picture& from = levels.back();
    Picture half{std::max(1, from.width / 2), std::max(1, from.height / 2), {}, false};
    half.pixels.resize(size_t(half.width) * half.height * 4);
    size_t right = from.width > 1 ? 4 : 0, below = from.height > 1 ? size_t(from.width) * 4 : 0;
    for (int y = 0; y < half.height; y++) {
      const uint8_t* p = from.pixels.data() + size_t(y) * 2 * from.width * 4;
      uint8_t* to = half.pixels.data() + size_t(y) * half.width * 4;
      for (int x = 0; x < half.width; x++, p += 8, to += 4)
        for (int c = 0; c < 4; c++)
          to[c] = uint8_t((p[c] + p[c + right] + p[c + below] + p[c + right + below] + 2) / 4);
    }
    levels.push_back(std::move(half));
  }
  return levels;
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
      const uint8_t* p = &from.pixels[(size_t(y) * from.width + columns[x].first) * 4];
      float* to = &wide[(size_t(y) * width + x) * 4];
      for (float part : columns[x].parts) {
        float alpha = part * p[3];
        for (int c = 0; c < 3; c++) to[c] += p[c] * alpha;
        to[3] += alpha;
        p += 4;
      }
    }
  Picture result{width, height, Bytes(size_t(width) * height * 4), false};
  for (int y = 0; y < height; y++)
    for (int x = 0; x < width; x++) {
      float sum[4] = {};
      const float* p = &wide[(size_t(rows[y].first) * width + x) * 4];
      for (float part : rows[y].parts) {
        for (int c = 0; c < 4; c++) sum[c] += p[c] * part;
        p += size_t(width) * 4;
      }
      uint8_t* to = &result.pixels[(size_t(y) * width + x) * 4];
      for (int c = 0; c < 3; c++) to[c] = sum[3] > 0 ? uint8_t(std::min(255.f, sum[c] / sum[3] + 0.5f)) : 0;
      to[3] = uint8_t(std::min(255.f, sum[3] + 0.5f));
    }
  return result;
}

// How many pixels a JPEG or PNG claims to have; a few bytes can claim gigabytes.
double claimedPixels(std::string_view bytes) {
  auto number = [&](size_t at, int length) {
    double value = 0;
    for (int i = 0; i < length && at + i < bytes.size(); i++) value = value * 256 + uint8_t(bytes[at + i]);
    return value;
  };
  if (bytes.starts_with("\x89PNG")) return number(16, 4) * number(20, 4);
  for (size_t at = 2; at + 9 < bytes.size() && uint8_t(bytes[at]) == 0xFF; at += 2 + size_t(number(at + 2, 2))) {
    int kind = uint8_t(bytes[at + 1]);
    if (kind >= 0xC0 && kind <= 0xCF && kind != 0xC4 && kind != 0xC8 && kind != 0xCC)
      return number(at + 5, 2) * number(at + 7, 2);
  }
  return 0;
}

Picture decode(std::string_view bytes) {
  static const int Ready = IMG_Init(IMG_INIT_PNG | IMG_INIT_JPG | IMG_INIT_WEBP);
  const char* kind = bytes.starts_with("\x89PNG")                                ? "PNG"
                     : bytes.starts_with("\xFF\xD8")                             ? "JPG"
                     : bytes.starts_with("RIFF") && bytes.substr(8, 4) == "WEBP" ? "WEBP"
                                                                                 : nullptr;
  if (!Ready || !kind || (*kind != 'W' && claimedPixels(bytes) > 1e8)) return {};
  SDL_Surface* read = IMG_LoadTyped_RW(SDL_RWFromConstMem(bytes.data(), int(bytes.size())), 1, kind);
  SDL_Surface* surface = read ? SDL_ConvertSurfaceFormat(read, SDL_PIXELFORMAT_RGBA32, 0) : nullptr;
  SDL_FreeSurface(read);
  if (!surface) return {};
  Picture picture{surface->w, surface->h, Bytes(size_t(surface->w) * surface->h * 4), false};
  for (int y = 0; y < surface->h; y++)
    std::memcpy(&picture.pixels[size_t(y) * surface->w * 4],
                static_cast<uint8_t*>(surface->pixels) + size_t(y) * surface->pitch, size_t(surface->w) * 4);
  SDL_FreeSurface(surface);
  float factor = float(Texture::Largest) / std::max(picture.width, picture.height);
  if (factor >= 1) return picture;
  return resize(picture, std::max(1, int(picture.width * factor)), std::max(1, int(picture.height * factor)));
}

// Stands where a picture is missing: squares of berry and cream, too loud to be overlooked.
Picture missing() {
  Picture picture{64, 64, Bytes(64 * 64 * 4), true};
  for (int i = 0; i < 64 * 64; i++) {
    bool dark = (i / 16 + i / 64 / 16) % 2;
    const uint8_t colours[2][4] = {{255, 249, 236, 255}, {217, 61, 93, 255}};
    std::copy_n(colours[dark], 4, &picture.pixels[size_t(i) * 4]);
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
void keepOneByte(Picture& picture) {
  size_t count = picture.pixels.size() / 4;
  for (size_t i = 0; i < count; i++) picture.pixels[i] = picture.missing ? 0 : picture.pixels[i * 4];
  picture.pixels.resize(count);
}

void upload(int level, const Picture& picture) {
  glTexImage2D(GL_TEXTURE_2D, level, GL_RGBA, picture.width, picture.height, 0, GL_RGBA, GL_UNSIGNED_BYTE,
               picture.pixels.data());
}

// Textures may go at any time, also without their context; the names are freed with the next upload.
std::vector<GLuint> Unused;

std::vector<std::weak_ptr<Reading>> Readings;

}  // namespace

struct Texture::Data {
  Picture picture;  // of a file: empty once it is uploaded
  Levels levels;    // prepared by a worker, until they are uploaded
  std::string path;
  std::shared_ptr<Reading> reading;
  bool page = false;
  int bytes = 4;                       // per pixel
  int changedFrom = 0, changedTo = 0;  // rows of a page that are not uploaded yet
  GLuint name = 0;
  int context = 0;
};

bool Texture::Patient = false;

Texture::Texture(std::unique_ptr<Data> data) : _data(std::move(data)) {}

Texture::~Texture() {
  if (_data->name && _data->context == Gl::Context) Unused.push_back(_data->name);
}

std::shared_ptr<Texture> Texture::Decode(std::string_view bytes) {
  Picture picture = decode(bytes);
  if (!picture.width) return nullptr;
  auto data = std::make_unique<Data>();
  data->picture = std::move(picture);
  return std::shared_ptr<Texture>(new Texture(std::move(data)));
}

void Texture::Decode(std::string bytes, std::function<void(Action)> post,
                     std::function<void(std::shared_ptr<Texture>)> done) {
  std::thread([bytes = std::move(bytes), post = std::move(post), done = std::move(done)]() mutable {
    std::shared_ptr<Texture> texture = Decode(bytes);
    if (texture) texture->_data->levels = levelsOf(texture->_data->picture);
    // Moved, so that `done` and what it holds end on the main thread.
    post([texture = std::move(texture), done = std::move(done)] { done(texture); });
  }).detach();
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

std::shared_ptr<Texture> Texture::Pixels(int width, int height, Bytes pixels) {
  if (width < 1 || height < 1 || pixels.size() != size_t(width) * height * 4) return nullptr;
  size_t row = size_t(width) * 4;
  for (int y = 0; y < height / 2; y++)
    std::swap_ranges(&pixels[y * row], &pixels[y * row] + row, &pixels[(height - 1 - y) * row]);
  auto data = std::make_unique<Data>();
  data->picture = {width, height, std::move(pixels), false};
  return std::shared_ptr<Texture>(new Texture(std::move(data)));
}

std::shared_ptr<Texture> Texture::Blank(Page kind, int width, int height) {
  auto data = std::make_unique<Data>();
  data->page = true;
  data->bytes = kind == Page::Distances ? 1 : 4;
  data->picture = {width, height, Bytes(size_t(width) * height * data->bytes), false};
  return std::shared_ptr<Texture>(new Texture(std::move(data)));
}

int Texture::width() const { return _data->picture.width; }
int Texture::height() const { return _data->picture.height; }

Bytes Texture::pixels() const {
  const Picture& own = _data->picture;
  Picture read;
  if (own.pixels.empty() && !_data->path.empty()) read = readFile(_data->path);
  const Picture& from = own.pixels.empty() ? read : own;
  Bytes result(size_t(from.width) * from.height * 4);
  size_t row = size_t(from.width) * 4;
  for (int y = 0; y < from.height; y++) {
    size_t source = size_t(from.height - 1 - y) * size_t(from.width), to = size_t(y) * row;
    if (_data->bytes == 4)
      std::copy_n(&from.pixels[source * 4], row, &result[to]);
    else
      for (int x = 0; x < from.width; x++, to += 4) {
        std::fill_n(&result[to], 3, from.pixels[source + size_t(x)]);
        result[to + 3] = 255;
      }
  }
  return result;
}

std::string Texture::toPng() const {
  Bytes rows = pixels();
  int w = width(), h = height();
  if (rows.empty()) return {};
  SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormat(0, w, h, 32, SDL_PIXELFORMAT_RGBA32);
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
  Bytes rows = pixels();
  if (rows.empty() || width < 1 || height < 1) return nullptr;
  return Pixels(width, height, resize({this->width(), this->height(), std::move(rows), false}, width, height).pixels);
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

void Texture::preload() {
  if (_data->path.empty() || _data->reading || width()) return;
  auto reading = _data->reading = std::make_shared<Reading>();
  auto read = [reading, path = _data->path, distances = _data->bytes == 1] {
    Picture picture = readFile(path);
    Levels levels;
    if (distances) {
      keepOneByte(picture);
    } else {
      levels = levelsOf(picture);
    }
    std::lock_guard guard(reading->lock);
    reading->picture = std::move(picture);
    reading->levels = std::move(levels);
    reading->finished = true;
    reading->changed.notify_all();
  };
  if (Patient) return read();
  std::erase_if(Readings, [](auto& old) { return old.expired(); });
  Readings.push_back(reading);
  std::thread(std::move(read)).detach();
}

bool Texture::ready() {
  if (width()) return true;
  preload();
  Reading* reading = _data->reading.get();
  if (!reading) return false;
  std::unique_lock guard(reading->lock, std::try_to_lock);
  if (!guard || !reading->finished) return false;
  _data->picture = std::move(reading->picture);
  _data->levels = std::move(reading->levels);
  guard.unlock();
  _data->reading = nullptr;
  return true;
}

void Texture::Finish() {
  for (auto& waiting : Readings)
    if (auto reading = waiting.lock()) {
      std::unique_lock guard(reading->lock);
      reading->changed.wait(guard, [&] { return reading->finished; });
    }
  Readings.clear();
}

unsigned Texture::handle() {
  if (!ready()) return 0;
  Data& d = *_data;
  bool known = d.name && d.context == Gl::Context;
  if (known && d.changedFrom == d.changedTo) return d.name;
  if (!Unused.empty()) glDeleteTextures(int(Unused.size()), Unused.data());
  Unused.clear();
  if (!known) {
    glGenTextures(1, &d.name);
    d.context = Gl::Context;
  }
  glBindTexture(GL_TEXTURE_2D, d.name);
  if (known) {
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, d.changedFrom, width(), d.changedTo - d.changedFrom,
                    d.bytes == 1 ? GL_RED : GL_RGBA, GL_UNSIGNED_BYTE,
                    &d.picture.pixels[size_t(d.changedFrom) * width() * d.bytes]);
    d.changedFrom = d.changedTo = 0;
    return d.name;
  }
  if (d.page) {
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexImage2D(GL_TEXTURE_2D, 0, d.bytes == 1 ? GL_R8 : GL_RGBA, width(), height(), 0,
                 d.bytes == 1 ? GL_RED : GL_RGBA, GL_UNSIGNED_BYTE, d.picture.pixels.data());
    d.changedFrom = d.changedTo = 0;
  } else {
    if (d.picture.pixels.empty()) d.picture = readFile(d.path);  // a new context after the file was let go
    if (d.levels.empty()) d.levels = levelsOf(d.picture);
    for (int i = 0; i <= Halvings; i++) upload(i, d.levels[i]);
    d.levels.clear();
    if (!d.path.empty()) d.picture.pixels = {};
  }
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, d.page ? 0 : Halvings);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, d.page ? GL_LINEAR : GL_LINEAR_MIPMAP_NEAREST);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
  GLint wrap = d.picture.missing ? GL_REPEAT : GL_CLAMP_TO_EDGE;
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, wrap);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, wrap);
  return d.name;
}
