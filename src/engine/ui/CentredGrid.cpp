/*
 * Lets Grid place everything, then moves the items of an incomplete last row to the middle; a full
 * row leaves a remainder of 0 and nothing to move.
 */
#include "engine/ui/CentredGrid.h"

#include <span>

#include "engine/names/Class.h"

void CentredGrid::describe(Class<CentredGrid>&) {}

void CentredGrid::place(Axis axis) {
  Grid::place(axis);
  if (axis != Width || columns() <= 0) return;
  const std::vector<Item> children = items(axis);
  const auto lastRow = std::span(children).last(children.size() % size_t(columns()));
  const float step = cell().x + spacing().x;
  // Two items have one gap, so one spacing is given back: room 500, cell 100 and spacing 20 start
  // at (500 - 240 + 20) / 2 = 140.
  float from = (room(axis) - float(lastRow.size()) * step + spacing().x) / 2;
  for (const Item& item : lastRow) {
    put(*item.node, axis, from);
    from += step;
  }
}
