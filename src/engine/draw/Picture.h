#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

// RGBA with straight alpha, upper row first, as files have it. Copies share their
// pixels. Large pictures cost more by being cleared and copied than by being decoded, so
// neither is done without need.
struct Picture {
  int width = 0, height = 0;
  std::shared_ptr<uint8_t[]> pixels = nullptr;
  bool missing = false;

  static Picture Empty(int width, int height, int bytes = 4) {
    return {width, height,
            std::make_shared_for_overwrite<uint8_t[]>(size_t(width) * height * bytes)};
  }
  // From PNG, JPEG or WebP bytes; without a size when they are no picture, or one of more pixels.
  static Picture Decode(std::string_view bytes, int mostPixels);
  // Stands where a picture is missing: squares of berry and cream, too loud to be overlooked.
  static Picture MakeMissing();

  uint8_t* row(int y) const { return &pixels[size_t(y) * width * 4]; }
  Picture copied() const;
  Picture resized(int newWidth, int newHeight) const;
};

// With colours multiplied by alpha, so that filtering brings in no colour from transparent pixels:
// the whole picture, then halves of it. Three of them reach what an eighth of the size needs, and
// sprites of an atlas stay apart.
using Levels = std::vector<Picture>;
constexpr int Halvings = 3;
Levels levelsOf(const Picture& picture);       // changes the picture's own pixels
void upload(std::span<const Picture> levels);  // as the whole content of the texture that is bound

// All that read or decode pictures.
class Workers;
Workers& pictureWorkers();
