/*
 * Passes a data source through an optional interceptor, remembers the result and calls the
 * registered targets with it. Because the result is remembered, a target that registers after a
 * dispatch still gets the data.
 */
#include "data/binding/TieInDispatcher.h"

#include <algorithm>
#include <set>

#include "base/Global.h"
#include "base/Log.h"
#include "data/binding/TieInReceiver.h"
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

static bool hasReceiver(const Node& view) {
  return view.get<TieInReceiver>() ||
         std::ranges::any_of(view.children(), [](const Node* part) { return hasReceiver(*part); });
}

// A receiver on a hidden node hears of the data when it is shown.
static void tellUnseen(const Node& view) {
  static Global<std::set<std::string>> told;
  // An interceptor counts as a user of the data and silences the warning, which otherwise comes
  // once per path.
  if (view.get<IDispatchInterceptor>() || hasReceiver(view)) return;
  if (told->insert(view.path()).second)
    Log::Warning("Nothing shows the data of " + view.path() + ": no TieInReceiver there or below");
}

void TieInDispatcher::dispatch(Held<TieInDataSource> source) {
  // First, for receivers that are created on the way.
  _lastDataSource = intercepted(std::move(source));
  if (_lastDataSource && !targets.any()) tellUnseen(node());
  targets(_lastDataSource);
}

// The remembered source has been through the interceptor already and goes through it again, so
// process must be able to take its own result.
void TieInDispatcher::redispatch() { dispatch(_lastDataSource); }

Subscription TieInDispatcher::registerTarget(Object* owner,
                                             std::function<void(Held<TieInDataSource>)> callback) {
  // After a null source, or before the first one, there is nothing to hand over and the callback
  // only waits.
  if (_lastDataSource) callback(_lastDataSource);
  return targets.add(owner, std::move(callback));
}
