#pragma once
#include "data/binding/TieInDataSource.h"
#include "engine/scene/Component.h"

// A component beside the dispatcher that sees each source before the receivers do, and says what
// they get.
class IDispatchInterceptor {
 public:
  virtual ~IDispatchInterceptor() = default;
  virtual Held<TieInDataSource> process(Held<TieInDataSource> source) = 0;
};

// Hands a view's data to everything in the view that is bound to it.
class TieInDispatcher : public Component {
  DESCRIBED(TieInDispatcher, Component)
 public:
  Event<Held<TieInDataSource>> targets;

  void dispatch(Held<TieInDataSource> source);
  void redispatch();  // the last source again
  // The callback also gets the last source, at once.
  Subscription registerTarget(Object* owner, std::function<void(Held<TieInDataSource>)> callback);
  const Held<TieInDataSource>& lastDataSource() const { return _lastDataSource; }

 private:
  Held<TieInDataSource> intercepted(Held<TieInDataSource> source);
  Held<TieInDataSource> _lastDataSource;
};
