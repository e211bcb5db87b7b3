#pragma once
#include "base/Vector.h"

// Where content lies inside its rectangle.
enum class Alignment {
  UpperLeft,
  Upper,
  UpperRight,
  Left,
  Centre,
  Right,
  LowerLeft,
  Lower,
  LowerRight
};

// As shares of the free room: (0, 0) is the lower left, (1, 1) the upper right.
inline Vector shareOf(Alignment alignment) {
  return {float(int(alignment) % 3) / 2, 1 - float(int(alignment) / 3) / 2};
}
