/*
 * Makes the onAddedToTray event known by name through the class description.
 */
#include "core/MonoChicklet.h"

#include "engine/values/Class.h"

void MonoChicklet::describe(Class<MonoChicklet>& c) { c.event("onAddedToTray", &MonoChicklet::onAddedToTray); }
