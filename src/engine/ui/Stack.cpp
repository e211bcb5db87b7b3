/*
 * Both draw nothing themselves: they change the painter's state for their node and what lies
 * below.
 */
#include "engine/ui/Stack.h"

#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/ui/Painter.h"

void Stack::describe(Class<Stack>&) {}
void OneSided::describe(Class<OneSided>&) {}

void Stack::draw(Painter& painter) { painter.stack(*this); }

void OneSided::draw(Painter& painter) {
  // Seen exactly edge on, with z at 0, it counts as turned away.
  if (node().forward().z <= 0) painter.skip();
}
