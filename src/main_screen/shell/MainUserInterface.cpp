/*
 * Makes the top bar and the navigator, and destroys the nodes of both when it is destroyed itself.
 */
#include "main_screen/shell/MainUserInterface.h"

#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "main_screen/shell/SharedMainNavigator.h"
#include "main_screen/shell/SharedMetaTopBar.h"

void MainUserInterface::describe(Class<MainUserInterface>& c) {
  c.property("nav", &MainUserInterface::nav);
}

Ref<SharedMainNavigator> MainUserInterface::Navigator() {
  auto interface = Context::Get<MainUserInterface>();
  return interface ? interface->_nav : nullptr;
}

void MainUserInterface::create() {
  _top = SharedMetaTopBar::Make();
  // Make() already opens the first panel, so Navigator() still gives none while that panel is
  // being made.
  _nav = SharedMainNavigator::Make();
}

void MainUserInterface::destroyed() {
  if (_top) destroy(_top->node());
  if (_nav) destroy(_nav->node());
}
