#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/Vector.h"

// A picture. It reaches the graphics card when it is first drawn, so it
// also works without a window.
class Texture {
 public:
  using Action = std::function<void()>;
  static constexpr int Largest = 4096;  // pictures with a longer side are scaled down on reading
  static constexpr int MostPixels = 100'000'000, MostDownloaded = 2048 * 1024;

  // From PNG, JPEG or WebP bytes, on any thread. None when they are no picture,
  // or one of more pixels.
  static std::shared_ptr<Texture> Decode(std::string_view bytes, int mostPixels = MostPixels);
  // The same on a worker, for what was downloaded. `post` must run what it is given on the main
  // thread, where `done` gets the texture or none.
  static void Decode(std::string bytes, std::function<void(Action)> post,
                     std::function<void(std::shared_ptr<Texture>)> done);
  // From a file that a worker reads when the texture is first drawn or preloaded; until it is ready
  // nothing shows. A file without a picture leaves one log line and a chequered pattern.
  static std::shared_ptr<Texture> File(std::string path);
  // The same for one byte per pixel that tells a distance, kept as a grey picture.
  static std::shared_ptr<Texture> DistanceFile(std::string path);
  static std::shared_ptr<Texture> Missing();  // that pattern
  // From RGBA pixels of 8 bits, lower row first.
  static std::shared_ptr<Texture> Pixels(int width, int height, std::vector<uint8_t> pixels);
  // What has been drawn so far. It stays on the graphics card and can only be drawn itself.
  static std::shared_ptr<Texture> Drawn(int width, int height);
  // An empty page that is filled with write(). Distances hold one byte per pixel, colours RGBA
  // multiplied by alpha.
  enum class Page { Distances, Colours };
  static std::shared_ptr<Texture> Blank(Page kind, int width, int height);

  ~Texture();

  int width() const;  // waits for a file that is not read yet
  int height() const;
  std::vector<uint8_t> pixels() const;  // RGBA, lower row first
  std::string toPng() const;
  std::shared_ptr<Texture> resized(int width, int height) const;
  // Pages only; y counts from the upper edge.
  void write(int x, int y, int width, int height, const uint8_t* pixels);

  void preload();  // begins to read the file
  bool ready();    // it can be drawn; asking begins to read the file
  // Waits for all workers. For a picture that must be complete at once: draw, Finish() here and in
  // the GlyphAtlas, and draw again.
  static void Finish();
  static bool Awaited();  // the last frame had to leave out what was still being read

  // The pictures of files, with their smaller copies, are held up to this many bytes. Beyond that,
  // those that were drawn longest ago are let go, and read again when they are next needed.
  static inline size_t Budget = 120 << 20;   // phones have less
  static void Trim(size_t budget = Budget);  // after each frame; what that frame has used stays
  static size_t HeldBytes();
  static uint64_t Frame();  // counts them
  // Of a file: whether it can be held beside all that was used since that frame.
  bool fits(uint64_t since) const;
  // Of a file that has some twice the pixels that the screen can show, only the smaller copies are
  // held.
  // Both are pixels per reference unit; a picture whose density nobody has set is held whole.
  void setDensity(float density);
  static void SetScreenDensity(float density);

  // For the renderer: the name on the graphics card, 0 while there is nothing to draw.
  unsigned handle();

 private:
  struct Data;
  explicit Texture(std::unique_ptr<Data> data);
  std::unique_ptr<Data> _data;
};
