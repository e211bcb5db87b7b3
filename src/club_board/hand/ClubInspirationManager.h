#pragma once
#include "core/machines/MonoStateMachine.h"
#include "engine/tween/Tween.h"

class Button;
class MLDisplay;

// The lamp beside the hand: lists the words that its letters make. Paid once, it stays lit until a
// word is played.
class ClubInspirationManager : public MonoStateMachine {
  DESCRIBED(ClubInspirationManager, MonoStateMachine)
 public:
  class StateBought;
  class StateBuyable;

  void tapInspire();
  void openInspire();

  void start() override;

 private:
  void determineState();
  void buy();
  void animateBuy();

  Ref<Button> _buttonInspire;
  Ref<Node> _priceText, _priceArea;
  Ref<MLDisplay> _price;
  std::vector<Ref<Node>> _sparkleArt;
  Tween _puncher;
};
