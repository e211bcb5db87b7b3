#pragma once
#include <deque>

#include "base/Global.h"
#include "engine/scene/Component.h"
#include "server/socket/SocketManager.h"

// Shows the messages of other players as notices on the main screen, one at a time, and sees to
// what they are about. The first component of this class starts it for the whole run; it also tells
// the player's friends that he is there.
class P2PListener : public Component {
  DESCRIBED(P2PListener, Component)
 public:
  using Message = SocketManager::P2PMessage;

  static void FreezeToasts(bool freeze);          // while frozen, messages wait
  static void PlayNextToast();                    // of those that wait, unless one is shown
  static void PlayToast(const Message& message);  // at once; nothing away from the main screen

  void create() override;

 private:
  static void announce();
  static void catchUp();  // with what was missed, on the main screen

  static inline Global<bool> _Started{false}, _Frozen{false};
  // Letters, requests and words of the club may have come during a match, or while the line was
  // away.
  static inline Global<bool> _Missed{false};
  static inline Global<Ref<Component>> _Shown;
  static inline Global<std::deque<Message>> _Waiting;
  static inline Global<Subscription> _UntilConnected;
};
