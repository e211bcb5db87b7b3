#pragma once
#include <functional>
#include <memory>
#include <string>

#include "engine/draw/Sprite.h"

class Texture;

// The window, or a picture of the same kind in memory. There is one at a time;
// everything is drawn into it.
class Window {
 public:
  // Width by height. A wider window has a margin on both sides.
  static constexpr float Widest = 0.75f;

  // Offscreen needs neither a screen nor a graphics card. On a screen that is too small the window
  // shrinks and keeps its shape. Throws when there is no screen or no OpenGL ES 3.
  Window(const std::string& title, int width, int height, bool offscreen = false);
  ~Window();

  int width() const;  // in pixels, which dense screens have more of than the window has points
  int height() const;
  int margin() const;           // in pixels, not counted in the width
  static inline Margins Notch;  // in points: what the device keeps for itself at each edge
  bool minimised() const;
  void setIcon(const Texture& icon);
  void setTitle(const std::string& title);
  void standAside(int place);  // 0 is the middle of the screen, the others are beside it by turns
  float density() const;       // pixels per point, for the places of mouse and fingers
  float dotsPerInch() const;
  void resize(int width, int height);
  void show();                               // the finished frame
  std::shared_ptr<Texture> picture() const;  // what has been drawn, before show()

  // Into the whole window: margins are what the scene does not cover.
  std::function<void()> drawsMargins;

 private:
  struct Data;
  std::unique_ptr<Data> _data;
};
