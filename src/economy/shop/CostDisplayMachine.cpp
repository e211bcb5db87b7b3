/*
 * Shows a price by entering the state for its kind and handing that state the value. The switch
 * comes first, as toState returns the state whose with method writes the field; an advertisement
 * has no value to write.
 */
#include "economy/shop/CostDisplayMachine.h"

#include "data/expressions/MLDisplay.h"
#include "economy/purchases/PublishingIAP.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"

class CostDisplayMachine::ParentState : public MonoState {
 protected:
  // The bound fields belong to the machine, so the states reach them through it.
  Ref<CostDisplayMachine> m() const { return machine<CostDisplayMachine>(); }
};

class CostDisplayMachine::StateML : public ParentState {
 public:
  void with(const Held<OstrandML>& cost) {
    // A null cost empties the display, so that no earlier price stays.
    if (cost)
      m()->_mlDisplay->show(cost);
    else
      m()->_mlDisplay->clear();
  }
};

class CostDisplayMachine::StateIAP : public ParentState {
 public:
  void with(int iap) {
    m()->_iapCost->setText(PublishingIAP::FormattedPrice(iap, PublishingIAP::PriceType::Charged));
  }
};

class CostDisplayMachine::StateAdView : public ParentState {};

void CostDisplayMachine::describe(Class<CostDisplayMachine>& c) {
  c.field("mlDisplay", &CostDisplayMachine::_mlDisplay)
      .field("iapCost", &CostDisplayMachine::_iapCost);
  c.states<StateML, StateIAP, StateAdView>();
}

void CostDisplayMachine::updateCost(Held<OstrandML> cost) { toState<StateML>()->with(cost); }
void CostDisplayMachine::updateCost(int iap) { toState<StateIAP>()->with(iap); }
void CostDisplayMachine::updateAdView() { toState<StateAdView>(); }
