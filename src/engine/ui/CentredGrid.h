#pragma once
#include "engine/ui/Layout.h"

// A grid with a set number of columns whose last row, when it is short, stands in the middle.
class CentredGrid : public Grid {
  DESCRIBED(CentredGrid, Grid)
 protected:
  void place(Axis axis) override;
};
