/*
 * Lays out child nodes in rows, columns and grids. A change marks its group dirty, puts it in a
 * waiting list and passes upward where the size of the group may matter there. Settle() later
 * empties the list: it climbs from a waiting group through the dirty ones above it and arranges
 * from there downward, first all widths, then all heights. In each pass a group takes the size of
 * its content if it is to fit, then sizes and places its children.
 */
#include "engine/ui/Layout.h"

#include <algorithm>
#include <vector>

#include "base/Log.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Text.h"

static Global<std::vector<Ref<LayoutGroup>>> waiting;

// From one number, or from [left, right, top, bottom].
template <>
struct Convert<LayoutGroup::Padding> {
  static std::string name() { return "Padding"; }
  static std::optional<LayoutGroup::Padding> from(const Value& value) {
    // A lone number is read for each of the four sides. One side that is no number makes the whole
    // padding unreadable.
    auto side = [&](size_t i) { return (value.isList() ? value.at(i) : value).toFloat(); };
    auto left = side(0), right = side(1), top = side(2), bottom = side(3);
    if (!left || !right || !top || !bottom) return {};
    return LayoutGroup::Padding{*left, *right, *top, *bottom};
  }
  static Value to(const LayoutGroup::Padding& p) { return List{p.left, p.right, p.top, p.bottom}; }
};

void LayoutElement::describe(Class<LayoutElement>& c) {
  c.property("size", &LayoutElement::_size, &LayoutElement::setSize);
  c.property("flexible", &LayoutElement::_flexible, &LayoutElement::setFlexible);
  c.property("ignored", &LayoutElement::_ignored, &LayoutElement::setIgnored);
}

void LayoutGroup::describe(Class<LayoutGroup>& c) {
  c.property("padding", &LayoutGroup::_padding, &LayoutGroup::setPadding);
  c.property("spacing", &LayoutGroup::_spacing, &LayoutGroup::setSpacing);
  c.property("alignment", &LayoutGroup::_alignment, &LayoutGroup::setAlignment);
  c.property("fitWidth", &LayoutGroup::_fitWidth, &LayoutGroup::setFitWidth);
  c.property("fitHeight", &LayoutGroup::_fitHeight, &LayoutGroup::setFitHeight);
}

void Line::describe(Class<Line>& c) {
  c.property("controlsWidth", &Line::_controlsWidth, &Line::setControlsWidth);
  c.property("controlsHeight", &Line::_controlsHeight, &Line::setControlsHeight);
  c.property("expands", &Line::_expands, &Line::setExpands);
}

void Row::describe(Class<Row>&) {}
void Column::describe(Class<Column>&) {}

void Grid::describe(Class<Grid>& c) {
  c.property("cell", &Grid::_cell, &Grid::setCell)
      .property("columns", &Grid::_columns, &Grid::setColumns);
  c.property("loneHeight", &Grid::_loneHeight, &Grid::setLoneHeight);
}

void LayoutElement::setSize(Vector size) {
  _size = size;
  Layout::Changed(node());
}
void LayoutElement::setFlexible(Vector weights) {
  _flexible = weights;
  Layout::Changed(node());
}
void LayoutElement::setIgnored(bool ignored) {
  _ignored = ignored;
  Layout::Changed(node());
}

// --- What is laid out when ---

LayoutGroup* LayoutGroup::Above(const Node& node) {
  // Only the direct parent counts: a plain node in between cuts a group off from one further up.
  return node.parent() ? node.parent()->get<LayoutGroup>() : nullptr;
}

void Layout::Changed(const Node& node) {
  if (LayoutGroup* group = LayoutGroup::Above(node)) group->change();
}

// The size of its content changes too, so a group that gives it its size follows.
void LayoutGroup::change() {
  // Sizes given by arrange() can come back here through resized(); a group must not queue itself
  // again for those.
  if (_arranging) return;
  // Dropped even if the group already waits, since it may have been measured in the meantime.
  _content[Width] = _content[Height] = -1;
  if (std::exchange(_dirty, true) && _waits) return;
  wait();
  LayoutGroup* above = Above(node());
  if (above && (above->controls(Width) || above->controls(Height) || _fitWidth || _fitHeight))
    above->change();
}

void LayoutGroup::wait() {
  // The order matters: _waits is not set for a hidden node, so that shown() can still queue it
  // later.
  if (!node().shown() || std::exchange(_waits, true)) return;
  waiting->emplace_back(this);
}

void LayoutGroup::shown() {
  if (_dirty) wait();
}

void Layout::Settle() {
  Canvas::FitAll();
  for (int round = 0; !waiting->empty(); ++round) {
    if (round == 100) return Log::Error("Layout comes to no end");
    // The list is emptied first, so that groups queued while these are arranged go to the next
    // round.
    for (const Ref<LayoutGroup>& group : std::exchange(*waiting, {})) {
      if (!group) continue;
      group->_waits = false;
      if (!group->_dirty || !group->node().shown() || group->node().dying()) continue;
      LayoutGroup* top = group.get();
      // A parent gives its children their sizes, so it goes first. When a dirty row lies in a
      // dirty column, the column arranges both, and the one that comes later in the list is clean
      // and passed over.
      while (LayoutGroup* above = LayoutGroup::Above(top->node())) {
        if (!above->_dirty) break;
        top = above;
      }
      top->arrange(LayoutGroup::Width);
      top->arrange(LayoutGroup::Height);
    }
  }
}

// The node first, since its children fill the size that it gets.
void LayoutGroup::arrange(Axis axis) {
  _arranging = true;
  if (fits(axis)) give(node(), axis, content(axis));
  place(axis);
  // After place(), which may have resized a child group and so made it dirty.
  for (Node* child : node().children()) {
    LayoutGroup* group = child->ownShown() && !child->dying() ? child->get<LayoutGroup>() : nullptr;
    if (group && group->_dirty) group->arrange(axis);
  }
  _arranging = false;
  // The group stays dirty after the widths, or the height pass of its parent would not go down
  // into it.
  if (axis == Width) return;
  _dirty = false;
  ++Layout::Count;
}

// --- Sizes ---

void LayoutGroup::give(Node& node, Axis axis, float size) {
  Vector wanted{node.width(), node.height()};
  float& part = axis == Width ? wanted.x : wanted.y;
  if (part == size) return;
  part = size;
  node.setSize(wanted);
}

float LayoutGroup::room(Axis axis) const {
  return axis == Width ? node().width() - _padding.left - _padding.right
                       : node().height() - _padding.top - _padding.bottom;
}

float LayoutGroup::share(Axis axis) const {
  Vector share = shareOf(_alignment);
  // Turned round for heights, because put() counts down from the upper edge.
  return axis == Width ? share.x : 1 - share.y;
}

float LayoutGroup::content(Axis axis) const {
  if (_content[axis] < 0)
    _content[axis] = measure(axis) + (axis == Width ? _padding.left + _padding.right
                                                    : _padding.top + _padding.bottom);
  return _content[axis];
}

LayoutGroup::Item LayoutGroup::itemOf(Node& child, Axis axis, bool controlled) {
  auto along = [axis](Vector v) { return axis == Width ? v.x : v.y; };
  Item item{&child, along({child.width(), child.height()}), 0, false};
  const auto* group = child.get<LayoutGroup>();
  if (!controlled) {
    // This group is arranged after its parent and its node may still have the old size, so the
    // size it is going to take is counted.
    if (group && group->fits(axis)) item.size = group->content(axis);
    return item;
  }
  // The first that applies gives the size: a LayoutElement, a group, a graphic, 0 where there is a
  // weight, else the present size. Each axis is chosen alone: a LayoutElement of {120, -1} fixes
  // the width and leaves the height to the others.
  const auto* said = child.get<LayoutElement>();
  if (said) item.weight = along(said->flexible());
  if (said && along(said->size()) >= 0) {
    item.size = along(said->size());
  } else if (group) {
    item.size = group->content(axis);
  } else if (const auto* graphic = child.get<Graphic>()) {
    item.size = along(graphic->preferredSize(axis == Width ? 0 : child.width()));
    item.shrinks = axis == Width && graphic->info().is(Text::Info());
  } else if (item.weight > 0) {
    item.size = 0;
  }
  return item;
}

std::vector<LayoutGroup::Item> LayoutGroup::items(Axis axis) const {
  std::vector<Item> items;
  items.reserve(node().count());
  for (Node* child : node().children()) {
    if (!child->ownShown() || child->dying() || !child->isElement()) continue;
    const auto* said = child->get<LayoutElement>();
    const auto* group = child->get<LayoutGroup>();
    // One that is empty takes no gap either.
    const bool empty = group && !said && group->fits(axis) && group->items(axis).empty();
    if (!empty && (!said || !said->ignored()))
      items.push_back(itemOf(*child, axis, controls(axis)));
  }
  return items;
}

void LayoutGroup::put(Node& child, Axis axis, float from) const {
  // The pivot stands at the position, so a child needs its size before it is put. With a left edge
  // at -100, padding 10, from 20 and the pivot in the middle of a width of 40, x is -100 + 10 + 20
  // + 20 = -50.
  Vector place = child.position();
  Rect around = node().rect();
  if (axis == Width)
    place.x = around.x + _padding.left + from + child.pivot().x * child.width();
  else
    place.y = around.top() - _padding.top - from - (1 - child.pivot().y) * child.height();
  if (place != child.position()) child.setPosition(place);
}

// --- Rows and columns ---

float Line::measure(Axis axis) const {
  float sum = 0, most = 0;
  auto children = items(axis);
  for (const Item& item : children) {
    sum += item.size;
    most = std::max(most, item.size);
  }
  // The count is unsigned, so without the 1 it would wrap for no children. Three items of 50 with
  // a gap of 10 need 170.
  return axis == _along ? sum + gap() * float(std::max<size_t>(children.size(), 1) - 1) : most;
}

// Along the line children share what is left over by their weights, and texts give way where it is
// too little. Across it each takes its own size, or all.
void Line::place(Axis axis) {
  auto children = items(axis);
  const float whole = room(axis);
  if (_expands && controls(axis))
    for (Item& item : children) item.weight = std::max(item.weight, 1.0f);

  if (axis != _along) {
    for (Item& item : children) {
      if (controls(axis)) item.size = item.weight > 0 ? whole : std::min(item.size, whole);
      give(*item.node, axis, item.size);
      put(*item.node, axis, (whole - item.size) * share(axis));
    }
    return;
  }

  float used = gap() * float(std::max<size_t>(children.size(), 1) - 1), weights = 0, texts = 0;
  for (const Item& item : children) {
    used += item.size;
    weights += item.weight;
    if (item.shrinks) texts += item.size;
  }
  // In a room of 300 with a gap of 10, sizes 50 and 100 with weights 1 and 3 leave 140 over and
  // become 85 and 205. Where room is lacking, texts lose in proportion to their widths, and none
  // goes below 0.
  float rest = whole - used;
  for (Item& item : children) {
    if (!controls(axis)) break;
    if (rest > 0 && weights > 0) item.size += rest * item.weight / weights;
    if (rest < 0 && item.shrinks) item.size = std::max(0.0f, item.size + rest * item.size / texts);
  }
  // Weights have used up the rest, and a line that is too long starts at the near edge. Children
  // that are not controlled have no weight, so the alignment places them.
  float at = weights > 0 || rest < 0 ? 0 : rest * share(axis);
  for (const Item& item : children) {
    give(*item.node, axis, item.size);
    put(*item.node, axis, at);
    at += item.size + gap();
  }
}

// --- Grids ---

int Grid::columnsFor(size_t count) const {
  const float step = std::max(1.0f, _cell.x + _spacing.x);  // cells may lie on one another
  // No spacing follows the last column, so one is added to the room: 320 holds three cells of 100
  // with spacing 10, as 330 / 110 = 3. The 0.01 keeps a rounding error from losing a column.
  int fitting = int((room(Width) + _spacing.x + 0.01f) / step);
  return std::clamp(_columns > 0 ? _columns : fitting, 1, std::max(1, int(count)));
}

int Grid::lastRow(int count) const {
  return _loneHeight > 0 ? count % columnsFor(size_t(count)) : 0;
}

float Grid::measure(Axis axis) const {
  const int count = int(items(axis).size());
  if (!count) return 0;
  int columns = columnsFor(size_t(count)), rows = (count + columns - 1) / columns;
  if (axis == Width) return float(columns) * (_cell.x + _spacing.x) - _spacing.x;
  const float lone = lastRow(count) == 1 ? _loneHeight - _cell.y : 0;
  // 7 cells of 100 in 3 columns, with spacing 10 and a lone height of 150, make 3 * 110 - 10 + 50
  // = 370.
  return float(rows) * (_cell.y + _spacing.y) - _spacing.y + lone;
}

void Grid::place(Axis axis) {
  auto children = items(axis);
  int columns = columnsFor(children.size());
  float cell = axis == Width ? _cell.x : _cell.y,
        step = cell + (axis == Width ? _spacing.x : _spacing.y);
  float start = (room(axis) - measure(axis)) * share(axis);
  const int count = int(children.size()), sharing = lastRow(count);
  for (int i = 0; i < count; ++i) {
    const bool shares = i >= count - sharing;
    float size = cell, stride = step;
    if (shares && axis == Width) {
      // 5 items in 3 columns of 100 with spacing 10 are 320 wide, so the last two get a stride of
      // 330 / 2 = 165 and a size of 155, and end flush with the rows above.
      stride = (measure(Width) + _spacing.x) / float(sharing);
      size = stride - _spacing.x;
    }
    if (shares && axis == Height && sharing == 1) size = _loneHeight;
    give(*children[size_t(i)].node, axis, size);
    put(*children[size_t(i)].node, axis,
        start + stride * float(axis == Width ? i % columns : i / columns));
  }
}
