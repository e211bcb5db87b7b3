#pragma once
#include <string>

#include "base/Global.h"
#include "core/machines/MonoStateMachine.h"
#include "server/socket/SocketManager.h"

class Button;

// Agrees on a rematch with the same button on the opponent's device. When both have asked, the
// player with the lower id makes a room and tells the other. A button that goes without a rematch
// declines.
class SharedRematchButton : public MonoStateMachine {
  DESCRIBED(SharedRematchButton, MonoStateMachine)
 public:
  static inline Global<bool> DeclineFrom2{true};  // the tutorial's first opponent says no at once

  static Ref<SharedRematchButton> Make(const std::string& opponent);
  void make(const std::string& opponent);
  void tapRematch();
  void decline();
  void aiDecline();  // for an opponent that is the computer: nobody is told

  // The computer asks for a rematch, as user 2 or as user 3.
  static void TutorialMode();
  void tutorialMode() { offerLocalMatch(2); }
  void tutorialMode2() { offerLocalMatch(3); }

  void destroyed() override;

 private:
  struct StateIdle : MonoState {};
  struct StateRequesting;                // the player has asked
  struct StateRequested : MonoState {};  // the opponent has
  struct StateRematched : MonoState {};  // both have
  struct StateDeclined;

  void heard(const SocketManager::P2PMessage& message);
  const SocketManager::P2PMessage* heardLately(std::initializer_list<std::string_view> commands,
                                               double seconds) const;
  void send(const std::string& command, Map fields = {}) const;
  bool makesTheRoom() const;
  void rematch();
  void initializeRoom();
  void join(const SocketManager::P2PMessage& start);
  void offerLocalMatch(int computer);

  Ref<Button> _buttonRematch;
  std::string _opponent;
  bool _matched = false;  // the rematch is being loaded
  int _tutorialOpponent = 0;
};
