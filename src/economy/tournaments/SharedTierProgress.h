#pragma once
#include "data/Forward.h"
#include "data/rows/Held.h"
#include "engine/scene/Node.h"

class Group;
class Image;
class ServerRequest;
class SharedItemSwapper;
class Text;
struct TierReport;

// The last panel after a match: the tier that its points have reached or the way to the next, and
// the ways on.
class SharedTierProgress : public Component {
  DESCRIBED(SharedTierProgress, Component)
 public:
  // For the reply to GameAfter; when that names no tier there are only the buttons.
  static Ref<SharedTierProgress> Make(Held<ServerRequest> data, Action againCallback,
                                      Action lobbyCallback, bool showTierProgress);
  void tapPlayAgain();
  void tapLobby();     // perhaps by way of an advertisement
  void returnLobby();  // never

 private:
  void doTierProgress(const TierReport& now, const TierReport& before, int pointsBefore);
  void animateNewTier(const TypeRow& tier);
  void animateProgress();
  void showNextButtons();
  void closeButtons();

  Ref<SharedItemSwapper> _rematchButton;
  Ref<Node> _scoreIcon, _progressArea, _newTierArea;
  Ref<Node> _nextTierFrame, _newTierSpot;  // where the models stand
  Ref<Group> _nextButtons, _newTierGlows;
  Ref<Image> _progressMask, _newTierIcon;
  Ref<Text> _pointsToNext, _newTierName;
  Ref<Node> _currentTierModal;  // the model of the tier to be reached next
  Action _againCallback, _lobbyCallback;
  float _toProgress = 1;
};
