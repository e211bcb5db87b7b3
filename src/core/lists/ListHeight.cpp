/*
 * Keeps the parent's width and sets its height to the content's, capped: with _most at 400, 900
 * becomes 400.
 */
#include "core/lists/ListHeight.h"

#include <algorithm>

#include "engine/names/Class.h"
#include "engine/scene/Node.h"

void ListHeight::describe(Class<ListHeight>& c) { c.field("_most", &ListHeight::_most); }

void ListHeight::resized() {
  Node& window = *node().parent();
  window.setSize({window.width(), std::min(node().height(), _most)});
}
