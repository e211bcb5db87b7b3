#pragma once
#include "base/Vector.h"

class Node;

class RectExtensions {
 public:
  static void SetPivot(Node* rect, Vector pivot);  // the rectangle stays where it is
  // The anchored position that lies in `to` where the given one lies in `from`.
  static Vector TransformAnchoredPosition(const Node& from, const Node& to,
                                          Vector anchoredPosition);
};
