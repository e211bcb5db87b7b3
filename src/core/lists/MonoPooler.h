#pragma once
#include <deque>
#include <string>

#include "engine/scene/Node.h"

class MonoPoolable;

// Views that come and go often are parked instead of destroyed, below a hidden node that outlives
// scene reloads.
class MonoPooler {
 public:
  // A parked view of that template, the one parked first, or else a new one. It has no parent.
  static Ref<Node> Get(const std::string& path);
  // Ignores what did not come from the pool and what is parked already.
  static void Return(const Ref<Node>& view);
  // What is parked of that template.
  static std::deque<Ref<MonoPoolable>>& Pool(const std::string& path);
  static Node& PoolContainer();
};
