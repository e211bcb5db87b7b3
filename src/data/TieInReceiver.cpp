/*
 * Connects to a dispatcher at creation and keeps each source it receives, so that tick can fill
 * from the last one again without a new dispatch.
 */
#include "data/TieInReceiver.h"

#include "data/TieInDispatcher.h"
#include "engine/scene/Node.h"
#include "engine/values/Class.h"

void TieInReceiver::describe(Class<TieInReceiver>& c) {
  c.field("dispatcher", &TieInReceiver::_dispatcher);
  c.field("datasourceKey", &TieInReceiver::_datasourceKey).field("refreshRate", &TieInReceiver::_refreshRate);
}

void TieInReceiver::create() {
  if (!_dispatcher) _dispatcher = node().above<TieInDispatcher>();
  // If the dispatcher has sent something already, run is called from inside registerTarget, before
  // _dispatched is assigned.
  if (_dispatcher)
    _dispatched = _dispatcher->registerTarget(this, [this](Held<TieInDataSource> source) { run(std::move(source)); });
}

void TieInReceiver::run(Held<TieInDataSource> source) {
  _initialValue = std::move(source);
  fill(_initialValue);
}

void TieInReceiver::tick() { fill(_initialValue); }
void TieInReceiver::fill(const Value&) {}
