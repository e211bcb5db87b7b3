#pragma once
#include <memory>
#include <string>

class Texture;

// The window, or a picture of the same kind in memory. There is one at a time; everything is drawn into it.
class Window {
 public:
  // Offscreen needs neither a screen nor a graphics card. Throws when there is no OpenGL ES 3.
  Window(const std::string& title, int width, int height, bool offscreen = false);
  ~Window();

  int width() const;  // in pixels, which dense screens have more of than the window has points
  int height() const;
  float density() const;  // pixels per point, for the places of mouse and fingers
  float dotsPerInch() const;
  void resize(int width, int height);
  void show();                               // the finished frame
  std::shared_ptr<Texture> picture() const;  // what has been drawn, before show()

 private:
  friend struct WindowAccess;
  struct Data;
  std::unique_ptr<Data> _data;
};
