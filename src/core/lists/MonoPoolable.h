#pragma once
#include "engine/scene/Component.h"

// Marks a view of the pool and tells it when it is parked and taken out again.
class MonoPoolable : public Component {
  DESCRIBED(MonoPoolable, Component)
 public:
  std::string source;  // the path of its template
  int language = 0;    // that its fixed texts are in
  int poolAge = 0;     // how often it was taken out for reuse
  Event<> onPoolEnter, onPoolExit;

  void returnToPool();
  void didEnterPool() { onPoolEnter(); }
  void didExitPool();
};
