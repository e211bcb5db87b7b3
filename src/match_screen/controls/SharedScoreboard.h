#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "core/machines/MonoStateMachine.h"
#include "engine/tween/Tween.h"

class Image;
class Particles;
class PolishingTextTween;
class SharedEmote;
class SharedEmotes;
class Text;
struct Sprite;

// The strip at the top of a match: on the left the player on this device, on the right the
// opponent.
class SharedScoreboard : public MonoStateMachine {
  DESCRIBED(SharedScoreboard, MonoStateMachine)
 public:
  class SideController;
  class StateNoOnesTurn;
  class StateControlledTurn;
  class StateUncontrolledTurn;

  static Ref<SharedScoreboard> Make();

  // Flies in the avatars that the introduction has left as "myAv" and "theirAv".
  void onEndOfPreGameAnimation(std::function<void()> callback);
  void reconnectSetup();  // in place of that, when there was no introduction
  void clearTrophies();

  void animateScores();  // the totals count up to what the players have earned
  void setTimeLeftPercent(float share);
  void opponentSurrendered();

  // Both are dropped while the opponent is muted, and for a player who has no emotes yet.
  void opponentEmote(int id);
  void injectChat(const std::string& message);
  void emotesToTop();   // so that they can be used above the results
  void removeEmotes();  // or they would lie above whatever follows the results

  void tapEmotes();
  void tapSettings();

  void start() override;

 private:
  void make();
  void playersReady();
  void showAbsence();
  Sequence flyIn(const std::string& name, Ref<Node> container);
  void setUpEmotes();
  std::vector<Node*> emoteViews() const;
  bool opponentIsHeard() const;

  Ref<Image> _timeLeftBar;
  std::shared_ptr<Sprite> _enoughTime, _littleTime;  // its fill
  Ref<PolishingTextTween> _pendingPoints, _leftPoints, _rightPoints;
  Ref<Text> _playerPlaying, _leftName, _rightName;
  Ref<Image> _leftGlowBox, _rightGlowBox;
  Ref<Particles> _leftGlow, _rightGlow;
  Ref<Node> _leftAvatarContainer, _rightAvatarContainer;
  std::vector<Ref<Node>> _leftRounds, _rightRounds;
  Ref<Node> _awaySign, _surrenderFlag, _leftEmotePosition, _rightEmotePosition;
  Ref<Node> _emoteButton, _settingsButton;

  std::shared_ptr<SideController> _leftSide, _rightSide;
  Tween _refill;  // of the time bar
  Ref<SharedEmotes> _emotes;
  Ref<SharedEmote> _emoteLeft, _emoteRight;
};

class SharedScoreboard::StateNoOnesTurn : public MonoState {};
class SharedScoreboard::StateControlledTurn : public MonoState {};
class SharedScoreboard::StateUncontrolledTurn : public MonoState {};
