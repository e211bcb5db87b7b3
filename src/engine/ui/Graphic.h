#pragma once
#include <optional>
#include <string>

#include "base/Vector.h"
#include "engine/scene/Component.h"

// Along the axes of the world. Extents reach from the centre to the sides.
struct Box {
  Vector centre, extents;

  static Box Around(const Matrix& place, Vector low, Vector high);
  Vector low() const { return centre - extents; }
  Vector high() const { return centre + extents; }
  void enclose(const Box& other);
};

// Whatever a node shows. On a canvas the tree alone gives the order, in the world sorting layer and
// order come first.
class Graphic : public Component {
  DESCRIBED(Graphic, Component)
 public:
  bool touchable = false;  // an element takes touches, and its node's components get them
  int order = 0;           // within the sorting layer

  Colour colour() const { return _colour.value_or(ownColour()).withAlpha(_alpha); }
  virtual void setColour(Colour colour);
  float alpha() const { return _alpha; }
  void setAlpha(float alpha) { _alpha = alpha; }
  // What a control shows in place of the colour, which stays as it is; none: the colour again.
  virtual void setStateColour(std::optional<Colour> colour) { _stateColour = colour; }
  Colour shownColour() const { return _stateColour.value_or(colour()); }

  const std::string& sortingLayer() const { return _sortingLayer; }
  void setSortingLayer(std::string name);  // of the theme's ordered list
  int layerPlace() const { return _layerPlace; }

  // What a layout group gives it; width 0: without a limit.
  virtual Vector preferredSize(float width = 0) const;
  virtual Box worldBox() const;  // around what is drawn

 private:
  virtual Colour ownColour() const { return {}; }  // while none is set

  std::optional<Colour> _colour, _stateColour;
  float _alpha = 1;
  std::string _sortingLayer;
  int _layerPlace = 0;
};
