#include "engine/scene/Component.h"

#include "engine/scene/Node.h"
#include "engine/values/Class.h"

void Component::describe(Class<Component>& c) { c.field("enabled", &Component::enabled); }

Timer Component::after(float seconds, std::function<void()> run) { return Timer::After(this, seconds, std::move(run)); }
Timer Component::every(float seconds, std::function<void()> run) { return Timer::Every(this, seconds, std::move(run)); }
