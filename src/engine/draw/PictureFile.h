#pragma once
#include <memory>
#include <string>

#include "base/Vector.h"
#include "engine/draw/Picture.h"

// A picture that ships with the game, on its way from its file to the graphics card.
class PictureFile {
 public:
  // Distances: a grey picture, of which one byte per pixel is kept.
  enum class Kind { Colours, Distances };

  PictureFile(std::string path, Kind kind);
  ~PictureFile();

  void preload(bool halved);  // begins to read: all of it, or only its smaller copies
  bool isHalved() const { return _isHalved; }
  bool ready();  // begins to read, too; true once it can be uploaded
  void await();
  Vector size();  // waits when nothing else tells it
  Vector sizeTold() const;  // as its head has it, which nobody has to wait for
  bool isMissing() const { return _isMissing; }
  // As the whole content of the texture that is bound. Reads again when it has to.
  void upload();
  void forget();         // what was prepared for that
  Picture read() const;  // all of it, now

 private:
  struct Reading;
  std::string _path;
  Kind _kind;
  Vector _size;
  bool _isMissing = false, _isHalved = false;
  std::shared_ptr<Reading> _reading;
};
