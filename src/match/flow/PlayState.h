#pragma once
#include <optional>
#include <string>

#include "base/Global.h"
#include "core/machines/MonoStateMachine.h"
#include "match/players/LocalMultiplayerSettings.h"

class ModalConfirm;

// Opens the play context: connects to the room service, finds the match and starts it.
class PlayState : public MonoStateMachine {
  DESCRIBED(PlayState, MonoStateMachine)
 public:
  // Set before the scene is reloaded into "contextPlay", which takes and clears them.
  // Without any of them the match that the server still has the player in is rejoined, or
  // an opponent is searched.
  static inline Global<std::string> RoomName, ForceRegion;
  static inline Global<std::string> Friend;  // the user to be met in that room
  static inline Global<bool> IsChallenge{false};
  static inline Global<float> SearchedBefore{0};  // seconds, of a search that has lost its rival
  // Nobody here knows whether a match of the player runs: he has left one that may have begun, or
  // plays on another device. The main screen asks the server.
  static inline Global<bool> LeftInDoubt{false};
  static inline Global<std::optional<::LocalMultiplayerSettings>> LocalMultiplayerSettings;

  Event<bool> onRoomJoined;

  bool isChallenge() const { return _isChallenge; }
  const std::string& region() const { return _region; }
  const std::string& roomName() const { return _roomName; }  // of a challenge or rematch, else ""
  const std::string& friendId() const { return _friend; }    // likewise
  // Of the match on this device. Meanwhile the player's row may name that of his other device, or
  // none yet.
  std::string room() const;
  float searchedBefore() const { return _searchedBefore; }
  const std::optional<::LocalMultiplayerSettings>& localMultiplayerSettings() const {
    return _localSettings;
  }
  void switchToLocalMultiplayer(::LocalMultiplayerSettings settings) {
    _localSettings = std::move(settings);
  }

  // For the first match: no spells, no touching the scoreboard, and letters that fit the lesson.
  void tutorialTrigger();

  // Of the match that the server still has the player in; "" or "0" without one.
  static std::string RunningRoom();
  static bool MatchIsRunning();
  static Ref<ModalConfirm> AskToGiveUp(Action giveUp, const std::string& otherwise = "");
  // Another match ends the one that still runs, so this asks first. Answers that question, if any.
  static Ref<ModalConfirm> AskBeforeAnother(Action next);

  // These lead to the main screen, when the player has read why.
  static void Leave(const std::string& message);
  static void LeaveLostMatch();  // the server has lost it
  // The opponent has gone before the first turn: a friend is told so,
  // who was searching searches on.
  void leaveUnstarted(const std::string& message);
  void giveUpMatch();  // instead of rejoining it

  void start() override;

 private:
  class StateSocketConnect;
  class StateSocketConnectFailed;
  class StateSearch;
  class StateMatch;

  bool rejoins() const;
  std::string chooseRegion() const;

  bool _isChallenge = false;
  std::string _region, _roomName, _friend;
  float _searchedBefore = 0;
  std::optional<::LocalMultiplayerSettings> _localSettings;
};
