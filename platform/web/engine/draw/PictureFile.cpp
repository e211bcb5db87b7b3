#include "engine/draw/PictureFile.h"

#include "Browser.h"
#include "base/Files.h"
#include "base/Log.h"

// The browser fetches and decodes, and hands the picture to the graphics card without a copy here.
struct PictureFile::Reading {
  ~Reading() { webPictureForget(id); }
  int id;
};

static std::string nameOf(const std::string& path) {
  return Files::Path(path).lexically_relative(Files::App() / "resources").string();
}

PictureFile::PictureFile(std::string path, Kind kind) : _path(std::move(path)), _kind(kind) {
  int sides[2];
  webPictureSize(nameOf(_path).c_str(), sides);
  _size = {float(sides[0]), float(sides[1])};
  _isMissing = !sides[0];
  if (!_isMissing) return;
  Log::Error("Missing picture: " + _path);
  _size = {64, 64};
}
PictureFile::~PictureFile() = default;

void PictureFile::preload(bool halved) {
  if (_reading || _isMissing) return;
  _isHalved = halved;
  const int id = webPictureRead(nameOf(_path).c_str(), _kind == Kind::Colours, halved);
  _reading = std::make_shared<Reading>(id);
}

bool PictureFile::ready() {
  preload(_isHalved);
  const int state = _isMissing ? 1 : webPictureState(_reading->id);
  if (state >= 0) return state;
  Log::Warning("No picture for now: " + _path);
  _reading = nullptr;  // a phone that is short of memory may have some later
  return false;
}

void PictureFile::await() {}
Vector PictureFile::size() { return _size; }
Vector PictureFile::sizeTold() const { return _size; }

void PictureFile::upload() {
  if (_isMissing) return ::upload(levelsOf(Picture::MakeMissing()));
  if (!ready()) return;
  const bool areColours = _kind == Kind::Colours;
  webPictureUpload(_reading->id, areColours, areColours ? Halvings + 1 - _isHalved : 1);
  _reading = nullptr;
}

void PictureFile::forget() { _reading = nullptr; }

// Only what comes from elsewhere is ever looked at pixel by pixel.
Picture PictureFile::read() const { return Picture::MakeMissing(); }
