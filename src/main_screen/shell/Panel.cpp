/*
 * Puts a panel on the UI layer, first among its siblings, so that the bars cover it.
 */
#include "main_screen/shell/Panel.h"

#include "core/canvas/TransformExtensions.h"
#include "engine/names/Class.h"

void Panel::describe(Class<Panel>& c) { c.property("focused", &Panel::focused); }

void Panel::placeOnScreen() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::UI);
  node().toFirst();
}
