#include "engine/system/Screen.h"

void Screen::Fit(int width, int height, float dotsPerInch, Insets insets) {
  if (width <= 0 || height <= 0) return;  // minimised
  float scale = width < height ? float(width) / 1080 : float(height) / 1920;
  Scale = scale;
  Width = float(width) / scale;
  Height = float(height) / scale;
  DotsPerInch = dotsPerInch / scale;
  SafeArea = Rect{0, 0, Width, Height}.grown(-insets.left / scale, -insets.bottom / scale, -insets.right / scale,
                                             -insets.top / scale);
}
