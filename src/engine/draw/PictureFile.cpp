#include "engine/draw/PictureFile.h"

#include <atomic>
#include <fstream>

#include "base/Files.h"
#include "base/Log.h"
#include "base/Workers.h"
#include "engine/draw/Gl.h"
#include "engine/draw/Texture.h"

// What a worker has prepared.
struct PictureFile::Reading {
  std::atomic<bool> finished = false;
  Vector size;
  bool isMissing = false;
  Levels levels;  // of distances only one, with a byte per pixel
};

static Picture readPicture(const std::string& path) {
  const std::optional<std::string> file = Files::Read(path);
  Picture picture = Picture::Decode(file ? *file : std::string_view(), Texture::MostPixels);
  if (picture.width) return picture;
  Log::Error((file ? "No picture: " : "Missing picture: ") + path);
  return Picture::MakeMissing();
}

// Distances lie in all three colours alike; of a missing picture nothing shows.
static void keepOneByte(const Picture& picture) {
  for (int i = 0; i < picture.width * picture.height; i++)
    picture.pixels[i] = picture.missing ? 0 : picture.pixels[i * 4];
}

PictureFile::PictureFile(std::string path, Kind kind) : _path(std::move(path)), _kind(kind) {}
PictureFile::~PictureFile() = default;

void PictureFile::preload(bool halved) {
  if (_reading) return;
  _isHalved = halved;
  _reading = std::make_shared<Reading>();
  pictureWorkers().start([reading = _reading, path = _path, kind = _kind, halved] {
    const Picture picture = readPicture(path);
    reading->size = {float(picture.width), float(picture.height)};
    reading->isMissing = picture.missing;
    if (kind == Kind::Distances) keepOneByte(picture);
    reading->levels = kind == Kind::Distances ? Levels{picture} : levelsOf(picture);
    if (halved) reading->levels.erase(reading->levels.begin());
    reading->finished = true;
  });
}

bool PictureFile::ready() {
  preload(_isHalved);
  if (!_reading->finished) return false;
  _size = _reading->size;
  _isMissing = _reading->isMissing;
  return true;
}

void PictureFile::await() {
  if (!ready()) pictureWorkers().wait([this] { return _reading->finished.load(); });
  ready();
}

Vector PictureFile::size() {
  if (!_size.x) await();
  return _size;
}

Vector PictureFile::sizeTold() const {
  std::ifstream file(Files::Path(_path), std::ios::binary);
  uint8_t head[24]{};  // of a PNG, which ends with both sides
  file.read(reinterpret_cast<char*>(head), sizeof head);
  auto number = [&head](int at) { return float(head[at] << 16 | head[at + 1] << 8 | head[at + 2]); };
  return {number(17), number(21)};
}

void PictureFile::upload() {
  await();
  const Levels levels = std::exchange(_reading, nullptr)->levels;
  if (_kind == Kind::Colours) return ::upload(levels);
  const Picture& distances = levels.front();
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  glTexStorage2D(GL_TEXTURE_2D, 1, GL_R8, distances.width, distances.height);
  glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, distances.width, distances.height, GL_RED,
                  GL_UNSIGNED_BYTE, distances.pixels.get());
}

void PictureFile::forget() { _reading = nullptr; }

Picture PictureFile::read() const { return readPicture(_path); }
