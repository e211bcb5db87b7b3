#pragma once
#include "base/Vector.h"
#include "engine/draw/Alignment.h"
#include "engine/scene/Component.h"

// Lays out what has changed since the last time. The app calls it before components start and
// before a frame is drawn.
class Layout {
 public:
  static void Settle();
  // Its content has another size: the group above lays out again.
  static void Changed(const Node& node);
  static inline int Count = 0;  // groups laid out so far, for tests and benches
};

// What a layout group gives its node, in place of the size of its content.
class LayoutElement : public Component {
  DESCRIBED(LayoutElement, Component)
 public:
  Vector size() const { return _size; }
  void setSize(Vector size);  // below 0: that of the content
  Vector flexible() const { return _flexible; }
  void setFlexible(Vector weights);  // its shares of the room that is left over
  bool ignored() const { return _ignored; }
  void setIgnored(bool ignored);  // keeps its place and takes no room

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
    bool operator==(const Padding&) const = default;
  };

  const Padding& padding() const { return _padding; }
  void setPadding(Padding padding) { set(_padding, padding); }
  Vector spacing() const { return _spacing; }
  void setSpacing(Vector spacing) { set(_spacing, spacing); }  // a row takes x, a column y
  Alignment alignment() const { return _alignment; }
  void setAlignment(Alignment alignment) { set(_alignment, alignment); }
  void setFitWidth(bool fits) { set(_fitWidth, fits); }  // the node takes the size of its content
  void setFitHeight(bool fits) { set(_fitHeight, fits); }

  void change();  // lays out again
  void resized() override { change(); }
  void childrenChanged() override { change(); }
  void shown() override;

 protected:
  friend class Layout;
  // Widths are settled in a whole tree before heights, since a text is as high
  // as its width lets it.
  enum Axis { Width, Height };
  struct Item {
    Node* node;
    float size, weight;
    bool shrinks;  // a text can do with less width
  };

  virtual bool controls(Axis axis) const = 0;
  virtual float measure(Axis axis) const = 0;  // of all children
  virtual void place(Axis axis) = 0;

  std::vector<Item> items(Axis axis) const;  // the children that count
  float room(Axis axis) const;               // inside the padding
  float share(Axis axis) const;              // of the free room that lies before the content
  // From the left or the upper edge, inside the padding.
  void put(Node& child, Axis axis, float from) const;
  static void give(Node& node, Axis axis, float size);
  template <class T>
  void set(T& field, T value) {
    if (field == value) return;
    field = std::move(value);
    change();
  }

  Padding _padding;
  Vector _spacing;
  Alignment _alignment = Alignment::UpperLeft;

 private:
  static LayoutGroup* Above(const Node& node);  // the one that places the node
  static Item itemOf(Node& child, Axis axis, bool controlled);
  bool fits(Axis axis) const { return axis == Width ? _fitWidth : _fitHeight; }
  float content(Axis axis) const;  // with padding
  void arrange(Axis axis);         // here and below, as far as something has changed
  void wait();

  bool _fitWidth = false, _fitHeight = false;
  bool _dirty = true, _waits = false, _arranging = false;
  mutable float _content[2] = {-1, -1};  // below 0: to be measured
};

// Children one after the other.
class Line : public LayoutGroup {
  DESCRIBED(Line, LayoutGroup)
 public:
  // Controlled children get their preferred size, and along the line their share of the rest.
  void setControlsWidth(bool controls) { set(_controlsWidth, controls); }
  void setControlsHeight(bool controls) { set(_controlsHeight, controls); }
  // Every child has a weight of at least 1.
  void setExpands(bool expands) { set(_expands, expands); }

 protected:
  explicit Line(Axis along) : _along(along) {}
  bool controls(Axis axis) const override {
    return axis == Width ? _controlsWidth : _controlsHeight;
  }
  float measure(Axis axis) const override;
  void place(Axis axis) override;

 private:
  float gap() const { return _along == Width ? _spacing.x : _spacing.y; }

  Axis _along;
  bool _controlsWidth = false, _controlsHeight = false, _expands = false;
};

class Row : public Line {  // from left to right
  DESCRIBED(Row, Line)
 public:
  Row() : Line(Width) {}
};

class Column : public Line {  // from top to bottom
  DESCRIBED(Column, Line)
 public:
  Column() : Line(Height) {}
};

// Equal cells in rows, filled from the top left.
class Grid : public LayoutGroup {
  DESCRIBED(Grid, LayoutGroup)
 public:
  Vector cell() const { return _cell; }
  void setCell(Vector size) { set(_cell, size); }
  int columns() const { return _columns; }
  void setColumns(int columns) { set(_columns, columns); }  // 0: as many as fit
  // The items of a short last row share all of its width, and one that is alone there is so high;
  // 0: they do not.
  void setLoneHeight(float height) { set(_loneHeight, height); }

 protected:
  bool controls(Axis) const override { return false; }
  float measure(Axis axis) const override;
  void place(Axis axis) override;

 private:
  int columnsFor(size_t count) const;
  int lastRow(int count) const;  // how many stand there when they share it, else 0

  Vector _cell{100, 100};
  int _columns = 0;
  float _loneHeight = 0;
};
