#include "engine/system/Screen.h"

void Screen::Fit(float width, float height, float dotsPerInch, const Rect& safeArea) {
  if (width <= 0 || height <= 0) return;  // minimised
  float scale = width < height ? width / 1080 : height / 1920;
  Scale = scale;
  Width = width / scale;
  Height = height / scale;
  DotsPerInch = dotsPerInch / scale;
  SafeArea = {safeArea.x / scale, safeArea.y / scale, safeArea.width / scale,
              safeArea.height / scale};
}
