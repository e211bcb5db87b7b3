#include "economy/shop/CostDisplayMachine.h"

#include "data/expressions/MLDisplay.h"
#include "economy/purchases/PublishingIAP.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"

class CostDisplayMachine::ParentState : public MonoState {
 protected:
  Ref<CostDisplayMachine> m() const { return machine<CostDisplayMachine>(); }
};

class CostDisplayMachine::StateML : public ParentState {
  void enter(const Map& parameters) override {
    auto cost = std::dynamic_pointer_cast<OstrandML>(parameters["cost"].object());
    cost ? m()->_mlDisplay->show(cost) : m()->_mlDisplay->clear();
  }
};

class CostDisplayMachine::StateIAP : public ParentState {
  void enter(const Map& parameters) override {
    const int iap = parameters["iap"].toInt().value_or(0);
    m()->_iapCost->setText(PublishingIAP::FormattedPrice(iap, PublishingIAP::PriceType::Charged));
  }
};

class CostDisplayMachine::StateAdView : public ParentState {};

void CostDisplayMachine::describe(Class<CostDisplayMachine>& c) {
  c.field("mlDisplay", &CostDisplayMachine::_mlDisplay).field("iapCost", &CostDisplayMachine::_iapCost);
  c.states<StateML, StateIAP, StateAdView>();
}

void CostDisplayMachine::updateCost(Held<OstrandML> cost) { toState<StateML>({{"cost", cost}}); }
void CostDisplayMachine::updateCost(int iap) { toState<StateIAP>({{"iap", iap}}); }
void CostDisplayMachine::updateAdView() { toState<StateAdView>(); }
