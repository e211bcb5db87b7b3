#pragma once
#include "engine/scene/Component.h"
#include "server/socket/SocketManager.h"

// On a context in which the player can be challenged. He is asked at once, whatever is open; who
// looks at his results is asked afterwards, unless that takes longer than anybody waits.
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
