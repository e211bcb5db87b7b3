#include "data/binding/TieInDispatcher.h"

#include "engine/names/Class.h"
#include "engine/scene/Node.h"

void TieInDispatcher::describe(Class<TieInDispatcher>& c) {
  c.event("targets", &TieInDispatcher::targets)
      .operation("redispatch", &TieInDispatcher::redispatch);
}

Held<TieInDataSource> TieInDispatcher::intercepted(Held<TieInDataSource> source) {
  auto* interceptor = node().get<IDispatchInterceptor>();
  return interceptor && source ? interceptor->process(std::move(source)) : source;
}

void TieInDispatcher::dispatch(Held<TieInDataSource> source) {
  // First, for receivers that are created on the way.
  _lastDataSource = intercepted(std::move(source));
  targets(_lastDataSource);
}

void TieInDispatcher::redispatch() { dispatch(_lastDataSource); }

Subscription TieInDispatcher::registerTarget(Object* owner,
                                             std::function<void(Held<TieInDataSource>)> callback) {
  if (_lastDataSource) callback(_lastDataSource);
  return targets.add(owner, std::move(callback));
}
