/*
 * Registers the item's event by name in its class description.
 */
#include "core/lists/MonoChicklet.h"

#include "engine/names/Class.h"

void MonoChicklet::describe(Class<MonoChicklet>& c) {
  c.event("onAddedToTray", &MonoChicklet::onAddedToTray);
}
