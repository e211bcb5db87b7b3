/*
 * Connects a node with its pool: returnToPool sends it back, and didExitPool announces that it has
 * left.
 */
#include "core/MonoPoolable.h"

#include "core/MonoPooler.h"
#include "engine/values/Class.h"

void MonoPoolable::describe(Class<MonoPoolable>& c) {
  c.field("source", &MonoPoolable::source).operation("returnToPool", &MonoPoolable::returnToPool);
  c.event("onPoolEnter", &MonoPoolable::onPoolEnter).event("onPoolExit", &MonoPoolable::onPoolExit);
}

void MonoPoolable::returnToPool() { MonoPooler::Return(&node()); }

void MonoPoolable::didExitPool() {
  // Counted before the event, so that listeners already see the age of the new use.
  ++poolAge;
  onPoolExit();
}
