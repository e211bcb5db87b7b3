#include "core/lists/HolderUpdate.h"

#include "engine/names/Class.h"
#include "engine/system/Screen.h"

// In pixels: a list that ends at the screen's edge ends on the screen.
static constexpr float ahead = 100;

void MonoTray::HolderUpdate::describe(Class<HolderUpdate>&) {}

void MonoTray::HolderUpdate::create() { node().makeElement(); }

void MonoTray::HolderUpdate::frame() {
  Rect screen{0, 0, Screen::Width, Screen::Height};
  if (callback && screen.grown(ahead, ahead, ahead, ahead).contains(node().toScreen())) callback();
}
