/*
 * Hands a view back to the pooler and, when it leaves the pool again, raises poolAge before the
 * listeners hear of it.
 */
#include "core/lists/MonoPoolable.h"

#include "core/lists/MonoPooler.h"
#include "engine/names/Class.h"

void MonoPoolable::describe(Class<MonoPoolable>& c) {
  c.field("source", &MonoPoolable::source).operation("returnToPool", &MonoPoolable::returnToPool);
  c.event("onPoolEnter", &MonoPoolable::onPoolEnter).event("onPoolExit", &MonoPoolable::onPoolExit);
}

void MonoPoolable::returnToPool() { MonoPooler::Return(&node()); }

void MonoPoolable::didExitPool() {
  ++poolAge;
  onPoolExit();
}
