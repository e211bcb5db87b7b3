#pragma once

#include "core/dialogs/MonoModal.h"
#include "core/machines/MonoStateMachine.h"
#include "core/root/User.h"
#include "data/Forward.h"
#include "data/rows/OstrandRow.h"

class Button;
class GameMuteButton;
class Image;
class MonoTray;
class Text;

// All about one player, the own figures beside his, and what can be done with him.
class ModalPlayerCard : public MonoModal {
  DESCRIBED(ModalPlayerCard, MonoModal)
 public:
  // isFacebook: the id is that of the social network, and the server finds the player.
  static Ref<ModalPlayerCard> Make(const std::string& userId, bool isFacebook);
  static Ref<ModalPlayerCard> Make(const User& who, bool isFacebook);
  static void Challenge(Held<User> who, bool inLobby);

  void askForTile(const OstrandRow& tile);
  void onAvatarCreated(Node* avatar);

  void tapFriendRequest();
  void tapWave();
  void tapMessage();
  void tapGift();
  void tapChallenge() { Challenge(_who, _inLobby); }
  void tapCallOnline();
  void tapViewAlliance();
  void tapInviteClub();
  void tapUnfriend();
  void doBlock();
  void tapUnblock();
  void tapCancelRequest();
  void tapEditName();
  void tapEditAvatar();

 private:
  struct StateLoading : MonoState {};
  struct StateLoaded : MonoState {};
  // Of the relation's machine.
  struct StateMe : MonoState {};
  struct StateNotFriends : MonoState {};
  struct StatePending : MonoState {};
  struct StateFriends : MonoState {};
  struct StateBlocked : MonoState {};

  bool isMe() const;
  // Of the device's store, where it says when he can be waved at again.
  std::string waveKey() const;
  void show(Held<User> who, const Value& event);
  void dispatch();
  void showEvent(const Value& event);
  void showPossessions();
  void showStats();
  void determineButtons();
  void sizeButtons();
  template <class Command>
  void endRelation(const char* question);  // with a place for his name

  Ref<MonoStateMachine> _friendMachine;
  Ref<Text> _text, _scoreValue, _rankValue, _tierValue;
  Ref<Image> _tierIcon;
  Ref<MonoTray> _statsTray, _trophyGrid, _letterTileGrid;
  Ref<Node> _onlineBall, _offlineBall, _them, _eventArea, _trophiesArea, _letterTileArea;
  Ref<Node> _buttonChallenge, _buttonWaveObj, _buttonInviteClub, _buttonEditName;
  Ref<Node> _buttonGift, _buttonUnfriend, _buttonBlock;
  Ref<Button> _buttonCallOnline, _buttonWave, _buttonEditAvatar;
  Ref<GameMuteButton> _buttonMute;
  Held<User> _who;
  // _inGame: he is the opponent in this match.
  bool _online = false, _inLobby = false, _inGame = false;
};
