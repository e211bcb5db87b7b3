#pragma once
#include <functional>

// Tells the server under which names the player is known to the social network, the web portal and
// the push service. Its constructor sends it, and nobody needs to keep the object.
class PublishingEngineKeyTracker {
 public:
  explicit PublishingEngineKeyTracker(std::function<void()> callback = {});
};
