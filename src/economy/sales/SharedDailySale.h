/*
 * A carousel view that answers the hooks of SaleCarousel with its own scene nodes. make fills it
 * and can be called again on the same view.
 */
#pragma once
#include "economy/sales/SaleCarousel.h"

// The offers of the day, turned by two arrows.
class SharedDailySale : public Component, public SaleCarousel {
  DESCRIBED(SharedDailySale, Component)
 public:
  static Ref<SharedDailySale> Make();
  void make();

  void tapBuy() override { SaleCarousel::tapBuy(); }
  void tapLeft() { turn(-1); }
  void tapRight() { turn(1); }
  void frame() override { showTimeLeft(*_timeText); }

 private:
  void turn(int by);
  void populate() override;
  void present(const SalePackages::Sale& bought, Action done) override;
  // Takes the offers afresh, so that the arrows fit what is left.
  void offerIsGone() override { make(); }

  Ref<Text> _worth, _discountPercent, _navigationText;
  Ref<Node> _leftButton, _rightButton;
};
