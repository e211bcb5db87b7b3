#pragma once
#include <vector>

#include "base/Global.h"
#include "engine/scene/Node.h"
#include "engine/tween/Tween.h"

class Turn;

// The three buttons below the rack: hint, submit and shuffle. They make room for each other as the
// turns change.
class SharedPlayerUI : public Component {
  DESCRIBED(SharedPlayerUI, Component)
 public:
  static inline Global<bool> AllowSubmit{true};  // for scripted steps

  static Ref<SharedPlayerUI> Make(Action tapInspire, Action tapShuffle, Action tapSubmit);
  void tapInspire() { _tapInspire(); }
  void tapShuffle() { _tapShuffle(); }
  void tapSubmit();

  void start() override;
  void destroyed() override { stopLoops(); }

 private:
  void make(Action tapInspire, Action tapShuffle, Action tapSubmit);
  void startLoops();
  void stopLoops();
  void onPlayersReady();
  void onTurnEnded();
  void preTurn(const Turn& turn);
  void onPostGame();
  void inspireSmall();
  void inspireLarge();
  void inspireOut();
  void onBecomePaid();
  void onBecomeUnpaid();

  Ref<Node> _buttonInspire, _priceText, _priceArea;
  Ref<Node> _inspireArea, _submitArea, _shuffleArea;
  std::vector<Ref<Node>> _sparkleArt;
  Action _tapInspire, _tapShuffle, _tapSubmit;
  Tween _sparkles, _puncher, _seq;
};
