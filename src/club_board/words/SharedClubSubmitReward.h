#pragma once
#include "data/Forward.h"
#include "data/rows/Held.h"
#include "engine/scene/Node.h"

class Group;
class MLDisplay;
class PolishingTextTween;
class ServerRequest;

// Celebrates an accepted word: its payout, its points with their bonuses, and their flight into the
// club's total. At its end the board takes touches again.
class SharedClubSubmitReward : public Component {
  DESCRIBED(SharedClubSubmitReward, Component)
 public:
  // `pause` lets the reply change the rows; it is called once the payout has reached its counters.
  static Ref<SharedClubSubmitReward> Make(const ServerRequest& request, Vector position,
                                          Held<OstrandML> payout, Action pause, Action callback);

 private:
  void make(Vector position, Held<OstrandML> payout);
  void belongToBoard();
  void showPayout();
  void showPoints();
  void nextLengthBonus();
  void firstPlayBonus();
  void burst(int index, Action then);
  void slidePanelOut();
  void flyToTotal();
  void done();
  float told(const char* field) const { return _reply[field].toFloat().value_or(0); }

  Ref<Node> _content, _popupArea, _popupIcon, _pointsArea, _pointsIcon, _mlArea;
  Ref<MLDisplay> _mlDisplay;
  Ref<PolishingTextTween> _popupText;
  Ref<Group> _presence;
  Map _reply;
  Action _pause, _callback;
  int _bonusIndex = 0;
  float _tempPoints = 0;
};
