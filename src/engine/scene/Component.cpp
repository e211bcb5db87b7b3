/*
 * Describes the one field of every component, names a component by its node's path, and makes it
 * the owner of the timers it starts.
 */
#include "engine/scene/Component.h"

#include "engine/names/Class.h"
#include "engine/scene/Node.h"

void Component::describe(Class<Component>& c) { c.field("enabled", &Component::enabled); }

std::string Component::whereabouts() const { return " of " + node().path(); }

Timer Component::after(float seconds, std::function<void()> run) {
  return Timer::After(this, seconds, std::move(run));
}
Timer Component::every(float seconds, std::function<void()> run) {
  return Timer::Every(this, seconds, std::move(run));
}
