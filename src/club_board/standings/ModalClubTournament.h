#pragma once
#include "core/dialogs/MonoModal.h"

class MonoTray;
class Text;
class ToggleStateGroup;

// The best clubs of this week, of earlier ones and of all time, and how it all works.
class ModalClubTournament : public MonoModal {
  DESCRIBED(ModalClubTournament, MonoModal)
 public:
  enum class Tab { Alltime, Event, Help };
  class StateLoading;
  class StateAllTime;
  class StateLeaderboard;
  class StateHelp;

  static Ref<ModalClubTournament> Make(Tab startTab);

  void tapLeftClubs() { page(1); }  // one week back
  void tapRightClubs() { page(-1); }

 private:
  void make(Tab startTab);
  void toTab(const std::string& toggle);
  void page(int back);

  Ref<ToggleStateGroup> _toggles;
  Ref<MonoTray> _leaderboard, _leaderboardAllTime;
  Ref<Text> _currentEventText, _clubClearText;
  Ref<Node> _buttonLeftClubs, _buttonRightClubs;
  int _eventOffset = 0;  // so many weeks back
};
