#pragma once
#include "economy/sales/SaleCarousel.h"

// The offers of the day at the head of the shop. Without any it takes no room.
class SharedDailySaleShop : public Component, public SaleCarousel {
  DESCRIBED(SharedDailySaleShop, Component)
 public:
  class StateLoading;
  class StateReady : public MonoStateMachine::MonoState {};

  static Ref<SharedDailySaleShop> Make();

  void tapBuy() override { SaleCarousel::tapBuy(); }
  void start() override;
  void frame() override;

 private:
  void populateSales();
  void populate() override;
  bool watched() const override;
  void present(const SalePackages::Sale& bought, Action done) override;
  void offerIsGone() override;

  Ref<MonoStateMachine> _stateMachine;
};
