#pragma once
#include "engine/scene/Component.h"
#include "server/socket/SocketManager.h"

// On a context in which the player can be challenged. Who looks at his results, or has yet to read
// why a match has ended, is asked on the next screen.
class ChallengeObserver : public Component {
  DESCRIBED(ChallengeObserver, Component)
 public:
  bool matchHasEnded = false;  // without results

  void start() override;

 private:
  using Message = SocketManager::P2PMessage;

  void answer(const Message& challenge) const;

  static inline Global<std::vector<Message>> _Unanswered;
};
