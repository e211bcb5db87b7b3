#pragma once
#include "engine/draw/Alignment.h"
#include "engine/draw/Vector.h"
#include "engine/scene/Component.h"

// Lays out what has changed since the last time; the app calls it before components start and before a frame is drawn.
class Layout {
 public:
  static void Settle();
  static void Changed(const Node& node);  // its content has another size: the group above it lays out again
  static inline int Count = 0;            // groups laid out so far, for tests and benches
};

// What a layout group gives its node, in place of the size of its content. Below 0: not said.
class LayoutElement : public Component {
  DESCRIBED(LayoutElement, Component)
 public:
  float width() const { return _size.x; }
  float height() const { return _size.y; }
  void setWidth(float width);
  void setHeight(float height);
  Vector flexible() const { return _flexible; }
  void setFlexible(Vector weights);  // its shares of the room that is left, across the group of all room
  bool ignored() const { return _ignored; }
  void setIgnored(bool ignored);     // keeps its place and takes no room

 private:
  Vector _size{-1, -1}, _flexible;
  bool _ignored = false;
};

// Places the shown children of its node. The scale of a child does not count.
class LayoutGroup : public Component {
  DESCRIBED(LayoutGroup, Component)
 public:
  struct Padding {
    float left = 0, right = 0, top = 0, bottom = 0;
  };

  const Padding& padding() const { return _padding; }
  void setPadding(Padding padding);
  Vector spacing() const { return _spacing; }
  void setSpacing(Vector spacing);  // a row takes x, a column y
  Alignment alignment() const { return _alignment; }
  void setAlignment(Alignment alignment);
  void setFitWidth(bool fits);      // the node takes the size of its content
  void setFitHeight(bool fits);

  void changed();  // lays out again
  void resized() override;
  void childrenChanged() override;
  void shown() override;

  // For Layout, one axis after the other: 0 is the width, 1 the height.
  float content(int axis) const;  // what all children need, with padding
  void arrange(int axis);

 protected:
  friend class Layout;
  virtual float measure(int axis) const = 0;
  virtual void place(int axis) = 0;
  std::vector<Node*> placed() const;  // the children that count

  Padding _padding;
  Vector _spacing;
  Alignment _alignment = Alignment::UpperLeft;
  bool _fits[2] = {};

 private:
  mutable float _content[2] = {-1, -1};  // below 0: to be measured
  bool _dirty = false, _arranging = false;
};

// Children one after the other.
class Line : public LayoutGroup {
  DESCRIBED(Line, LayoutGroup)
 public:
  void setControlsWidth(bool controls);  // children get their preferred size, or their share of the rest
  void setControlsHeight(bool controls);
  void setExpands(bool expands);         // every child has a weight of at least 1

 protected:
  explicit Line(int along) : _along(along) {}
  float measure(int axis) const override;
  void place(int axis) override;

 private:
  int _along;
  bool _controls[2] = {};
  bool _expands = false;
};

class Row : public Line {  // from left to right
  DESCRIBED(Row, Line)
 public:
  Row() : Line(0) {}
};

class Column : public Line {  // from top to bottom
  DESCRIBED(Column, Line)
 public:
  Column() : Line(1) {}
};

// Rows of equal cells, filled from the top left.
class Grid : public LayoutGroup {
  DESCRIBED(Grid, LayoutGroup)
 public:
  Vector cell() const { return _cell; }
  void setCell(Vector size);
  int columns() const { return _columns; }
  void setColumns(int columns);  // 0: as many as fit

 protected:
  float measure(int axis) const override;
  void place(int axis) override;

 private:
  Vector _cell{100, 100};
  int _columns = 0;
};
