#pragma once
#include "core/machines/MonoStateMachine.h"

class MonoTray;

// The member with the most points in this event; a tap unfolds those who follow.
class ClubLeaderMachine : public MonoStateMachine {
  DESCRIBED(ClubLeaderMachine, MonoStateMachine)
 public:
  class StateVacant : public MonoState {};
  class StateMembers : public MonoState {};

  void init();  // follows the player's present club
  void tapLeader();

 private:
  void refresh();

  Ref<MonoTray> _membersTray;
  Ref<Node> _membersArea, _avatarObj;
  std::vector<float> _heights;  // of the unfolded area, by the number of those who follow
  Subscription _scored, _joined;
};
