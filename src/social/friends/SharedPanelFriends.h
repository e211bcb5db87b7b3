#pragma once

#include <set>

#include "base/Value.h"
#include "main_screen/shell/Panel.h"

class MLDisplay;
class MonoTray;

// The page of the main screen with the player's friends, and the ways to more of them.
class SharedPanelFriends : public Panel {
  DESCRIBED(SharedPanelFriends, Panel)
 public:
  static Ref<SharedPanelFriends> Make();

  void tapReferralInfo();
  void tapFacebookGifts();
  void tapSearch();
  void tapLeaders();

  void onFocus() override;
  void start() override { placeOnScreen(); }
  void frame() override;

 private:
  void gotFriends(const List& networkFriends);
  void friendAdded(const std::string& userId);
  bool isMissing(const std::string& userId) const;
  void showPresence(const Value& data);

  Ref<MonoTray> _friendList;
  Ref<MLDisplay> _referralRewards;
  Ref<Node> _networkGifts;
  std::set<std::string> _friends;   // who is listed
  std::vector<std::string> _polls;  // whose presence is asked for, one part after the other
  size_t _nextPoll = 0;
  double _lastPoll = 0;  // a moment and no timer, since a hidden panel gets no frames
  float _listUpdateFreq = 0;
  bool _updating = false;
};

// The badge with the number of players who would like to be friends.
class FriendRequestCounter : public Component {
  DESCRIBED(FriendRequestCounter, Component)
 public:
  void create() override;

 private:
  void recount();

  Ref<Node> _counter;
};
