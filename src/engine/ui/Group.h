#pragma once
#include "base/Vector.h"
#include "engine/scene/Component.h"

// Fades, freezes or lets touches through for its node and everything below.
class Group : public Component {
  DESCRIBED(Group, Component)
 public:
  float alpha = 1;           // multiplies down the tree
  bool interactable = true;  // false: the controls below take touches and do nothing
  bool touchable = true;     // false: touches pass through everything below
  bool ignoreAbove = false;  // as if no group were above
  // Is drawn so far from its place, which neither layout nor touches know of.
  Vector shift;

  // What all groups on a node and above it come to.
  struct Effect {
    float alpha = 1;
    bool interactable = true, touchable = true;
    Vector shift = {};  // by the groups of the node itself, in its space
  };
  static Effect On(const Node& node);
  // For who walks down the tree and knows the rest.
  static Effect On(const Node& node, Effect above);
};

// What lies outside its node's rectangle is neither drawn nor touched.
class Crop : public Component {
  DESCRIBED(Crop, Component)
 public:
  // Beside a Scroll: over so many reference units its content fades out where more of it lies
  // beyond the edge.
  float softTop = 0, softBottom = 0, softSides = 0;

  void draw(Painter& painter) override;
};
