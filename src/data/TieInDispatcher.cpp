/*
 * Passes data sources on to its targets, after an interceptor on the same node, if there is one,
 * may have put another in their place. What was sent last is kept, for redispatch and for targets
 * that come later.
 */
#include "data/TieInDispatcher.h"

#include "engine/scene/Node.h"
#include "engine/values/Class.h"

void TieInDispatcher::describe(Class<TieInDispatcher>& c) {
  c.event("targets", &TieInDispatcher::targets).operation("redispatch", &TieInDispatcher::redispatch);
}

Held<TieInDataSource> TieInDispatcher::intercepted(Held<TieInDataSource> source) {
  auto* interceptor = node().get<IDispatchInterceptor>();
  return interceptor ? interceptor->process(std::move(source)) : source;
}

void TieInDispatcher::dispatch(Held<TieInDataSource> source) {
  source = intercepted(std::move(source));
  targets(source);
  _lastDataSource = source;
}

void TieInDispatcher::redispatch() {
  // The kept source has been through the interceptor once and goes through it again, so the
  // interceptor can react to what has changed since.
  _lastDataSource = intercepted(_lastDataSource);
  targets(_lastDataSource);
}

Subscription TieInDispatcher::registerTarget(Object* owner, std::function<void(Held<TieInDataSource>)> callback) {
  if (_lastDataSource) callback(_lastDataSource);
  return targets.add(owner, std::move(callback));
}
