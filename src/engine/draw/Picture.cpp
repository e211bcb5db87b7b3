#include "engine/draw/Picture.h"

#include <SDL_image.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "base/Workers.h"
#include "engine/draw/Gl.h"
#include "engine/draw/Texture.h"

namespace {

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
    const int first = std::max(0, int(std::ceil(centre - reach)));
    const int last = std::min(from - 1, int(std::floor(centre + reach)));
    Share share{first, {}};
    for (int p = first; p <= last; p++)
      sum += share.parts.emplace_back(std::max(0.001f, 1 - std::abs(p - centre) / reach));
    for (float& part : share.parts) part /= sum;
    shares.push_back(std::move(share));
  }
  return shares;
}

// WebP has three headers, and counts from the lowest bit.
double claimedByWebp(std::string_view bytes) {
  uint64_t header = 0;
  auto from = [&](size_t at) {
    if (bytes.size() >= at + 8) std::memcpy(&header, &bytes[at], 8);
    return header;
  };
  std::string_view kind = bytes.substr(std::min<size_t>(12, bytes.size()), 4);
  if (kind == "VP8X")
    return double((from(24) & 0xFFFFFF) + 1) * double((from(24) >> 24 & 0xFFFFFF) + 1);
  if (kind == "VP8L")
    return double((from(21) & 0x3FFF) + 1) * double((from(21) >> 14 & 0x3FFF) + 1);
  return double(from(26) & 0x3FFF) * double(from(26) >> 16 & 0x3FFF);
}

// With the highest byte first. What lies beyond the end counts as nothing.
double numberAt(std::string_view bytes, size_t at, size_t length) {
  double value = 0;
  for (size_t i = at; i < std::min(at + length, bytes.size()); i++)
    value = value * 256 + uint8_t(bytes[i]);
  return value;
}

// Whether every part of a PNG is there up to its end mark. The decoder does not hear that there is
// nothing more to read, and would never end with a part that claims too much.
bool isWholePng(std::string_view bytes) {
  constexpr size_t frame = 12;  // length, name and checksum of a part
  for (size_t at = 8; at + frame <= bytes.size();) {
    if (bytes.substr(at + 4, 4) == "IEND") return true;
    const double next = double(at) + numberAt(bytes, at, 4) + frame;
    if (next > double(bytes.size())) return false;
    at = size_t(next);
  }
  return false;
}

// How many pixels a picture claims to have; a few bytes can claim gigabytes.
double claimedPixels(std::string_view bytes) {
  auto number = [&](size_t at, size_t length) { return numberAt(bytes, at, length); };
  if (bytes.starts_with("\x89PNG"))
    return bytes.substr(0, 16).ends_with("IHDR") && isWholePng(bytes)
               ? number(16, 4) * number(20, 4)
               : HUGE_VAL;
  if (bytes.starts_with("RIFF")) return claimedByWebp(bytes);
  for (size_t at = 2; at + 9 < bytes.size() && uint8_t(bytes[at]) == 0xFF;
       at += 2 + size_t(number(at + 2, 2))) {
    const int kind = uint8_t(bytes[at + 1]);
    const bool hasLength = kind >= 0xC0 && kind != 0xFF && (kind < 0xD0 || kind > 0xD9);
    if (!hasLength) break;
    const bool hasSize = kind <= 0xCF && kind != 0xC4 && kind != 0xC8 && kind != 0xCC;
    if (hasSize) return number(at + 5, 2) * number(at + 7, 2);
  }
  return HUGE_VAL;  // a decoder is more forgiving, and may find a size where we found none
}

// Each pixel is the mean of four.
Picture halved(const Picture& from) {
  Picture half = Picture::Empty(std::max(1, from.width / 2), std::max(1, from.height / 2));
  size_t right = from.width > 1 ? 4 : 0, below = from.height > 1 ? size_t(from.width) * 4 : 0;
  for (int y = 0; y < half.height; y++) {
    const uint8_t* p = from.row(y * 2);
    uint8_t* to = half.row(y);
    for (int x = 0; x < half.width; x++, p += 8, to += 4)
      for (int c = 0; c < 4; c++)
        to[c] = uint8_t((p[c] + p[c + right] + p[c + below] + p[c + right + below] + 2) / 4);
  }
  return half;
}

}  // namespace

Picture Picture::Decode(std::string_view bytes, int mostPixels) try {
  static const int Ready = IMG_Init(IMG_INIT_PNG | IMG_INIT_JPG | IMG_INIT_WEBP);
  const char* kind = bytes.starts_with("\x89PNG")                              ? "PNG"
                     : bytes.starts_with("\xFF\xD8")                           ? "JPG"
                     : bytes.starts_with("RIFF") && bytes.find("WEBP", 8) == 8 ? "WEBP"
                                                                               : nullptr;
  if (!Ready || !kind || claimedPixels(bytes) > mostPixels) return {};
  SDL_RWops* from = SDL_RWFromConstMem(bytes.data(), int(bytes.size()));
  SDL_Surface* surface = IMG_LoadTyped_RW(from, 1, kind);
  const bool isPlain = surface && surface->format->format == SDL_PIXELFORMAT_RGBA32 &&
                       surface->pitch == surface->w * 4;
  if (surface && !isPlain) {
    SDL_Surface* other = SDL_ConvertSurfaceFormat(surface, SDL_PIXELFORMAT_RGBA32, 0);
    SDL_FreeSurface(surface);
    surface = other;
  }
  if (!surface) return {};
  auto release = [surface](uint8_t*) { SDL_FreeSurface(surface); };
  Picture picture{surface->w, surface->h, {static_cast<uint8_t*>(surface->pixels), release}};
  const float factor = float(Texture::Largest) / std::max(picture.width, picture.height);
  if (factor >= 1) return picture;
  return picture.resized(std::max(1, int(picture.width * factor)),
                         std::max(1, int(picture.height * factor)));
} catch (const std::bad_alloc&) {
  return {};
}

// First in width, then in height. Colours weigh as much as they are seen.
Picture Picture::resized(int newWidth, int newHeight) const {
  std::vector<Share> columns = sharesOf(width, newWidth), rows = sharesOf(height, newHeight);
  std::vector<float> wide(size_t(newWidth) * height * 4);
  for (int y = 0; y < height; y++)
    for (int x = 0; x < newWidth; x++) {
      const uint8_t* p = row(y) + columns[x].first * 4;
      float* to = &wide[(size_t(y) * newWidth + x) * 4];
      for (float part : columns[x].parts) {
        float alpha = part * p[3];
        for (int c = 0; c < 3; c++) to[c] += p[c] * alpha;
        to[3] += alpha;
        p += 4;
      }
    }
  Picture result = Empty(newWidth, newHeight);
  for (int y = 0; y < newHeight; y++)
    for (int x = 0; x < newWidth; x++) {
      float sum[4] = {};
      const float* p = &wide[(size_t(rows[y].first) * newWidth + x) * 4];
      for (float part : rows[y].parts) {
        for (int c = 0; c < 4; c++) sum[c] += p[c] * part;
        p += size_t(newWidth) * 4;
      }
      uint8_t* to = result.row(y) + x * 4;
      for (int c = 0; c < 3; c++)
        to[c] = sum[3] > 0 ? uint8_t(std::min(255.f, sum[c] / sum[3] + 0.5f)) : 0;
      to[3] = uint8_t(std::min(255.f, sum[3] + 0.5f));
    }
  return result;
}

Picture Picture::copied() const {
  Picture copy = Empty(width, height);
  std::copy_n(row(0), size_t(width) * height * 4, copy.row(0));
  return copy;
}

Picture Picture::MakeMissing() {
  Picture picture = Empty(64, 64);
  picture.missing = true;
  for (int i = 0; i < 64 * 64; i++) {
    bool dark = (i / 16 + i / 64 / 16) % 2;
    const uint8_t colours[2][4] = {{255, 249, 236, 255}, {217, 61, 93, 255}};
    std::copy_n(colours[dark], 4, picture.row(0) + i * 4);
  }
  return picture;
}

Levels levelsOf(const Picture& picture) {
  for (uint8_t *p = picture.row(0), *end = picture.row(picture.height); p < end; p += 4)
    for (int i = 0; i < 3; i++) p[i] = uint8_t((p[i] * p[3] + 127) / 255);
  Levels levels{picture};
  for (int i = 0; i < Halvings; i++) levels.push_back(halved(levels.back()));
  return levels;
}

// Storage is asked for as a whole: a texture that grows level by level costs
// a hundred times as much.
void upload(std::span<const Picture> levels) {
  const Picture& largest = levels.front();
  const unsigned longer = unsigned(std::max(largest.width, largest.height));
  const int count = std::min<int>(levels.size(), std::bit_width(longer));  // it ends at 1 x 1
  glTexStorage2D(GL_TEXTURE_2D, count, GL_RGBA8, largest.width, largest.height);
  for (int i = 0; i < count; i++)
    glTexSubImage2D(GL_TEXTURE_2D, i, 0, 0, levels[i].width, levels[i].height, GL_RGBA,
                    GL_UNSIGNED_BYTE, levels[i].row(0));
}

Workers& pictureWorkers() {
  static Workers& all = *new Workers;  // threads may outlast all that is destroyed at the end
  return all;
}
