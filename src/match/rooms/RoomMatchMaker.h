#pragma once
#include <functional>
#include <string>

#include "core/machines/MonoStateMachine.h"
#include "services/rooms/RoomClient.h"

class SharedMatchSearch;

// Gets this device into the right room and prepares the match there. foundMatch runs when the
// players are loaded, a rejoined match is replayed and the match screen stands.
class RoomMatchMaker : public MonoStateMachine {
  DESCRIBED(RoomMatchMaker, MonoStateMachine)
 public:
  static RoomOptions DefaultRoomOptions();
  static RoomOptions SkillRoomOptions(int league);

  // Somebody of a league as near as can be; the computer when nobody comes in time.
  void search(Action foundMatch, Action cancelled);
  // A challenge or a rematch: the friend is on his way to that room, or has thought better of it.
  void joinRoom(const std::string& name, Action foundMatch, Action cancelled);
  // The match that is running in that room. The overlay says so from the first announcement on, and
  // cancelling then means to give the match up.
  void announceReturn();
  void reconnect(const std::string& name, std::function<void(bool)> afterReconnect);
  // Both players are on this device, as the PlayState's settings tell.
  void localMultiplayer(Action foundMatch, Action cancelled);
  void cancelSearch();
  void leave();  // before the first turn, when nobody loses by it

  void create() override;
  void start() override;

 private:
  class ParentState;
  class Idle;
  class Cancelled;
  class Search;
  class JoinPrivate;
  class JoinExisting;
  class LocalMultiplayer;
  class WaitForFill;
  class WaitForFriend;
  class PostSearch;
  class MatchMade;

  bool begin(Action foundMatch, Action cancelled);  // false when the player has cancelled already
  float searched() const;                           // seconds, also before it lost a rival
  void cancel();
  void sayFarewell() const;
  void askToGiveUp();
  void fillFailure();  // leaves the room and searches anew
  void giveUp();       // there is no room to be had

  Ref<SharedMatchSearch> _art;
  Action _foundMatch, _cancelCallback;
  bool _returns = false;
  double _searchingSince = 0;  // Clock::real
};
