#pragma once
#include <vector>

#include "base/Vector.h"

class Node;

// What of the interface lies on the screen.
class Interface {
 public:
  // All that take touches there, the one drawn last first.
  static std::vector<Node*> Under(Vector point);
  // One lies under the mouse or any finger, the frame in which it lifts included.
  static bool Covered();
  static bool Covered(int finger);  // the same of one alone
};
