#pragma once
#include "core/machines/MonoStateMachine.h"

class MLDisplay;
class Text;

// A price in one of three looks: currencies, real money, an advertisement. Its template is
// "parts/buttonCost".
class CostDisplayMachine : public MonoStateMachine {
  DESCRIBED(CostDisplayMachine, MonoStateMachine)
 public:
  class ParentState;
  class StateML;
  class StateIAP;
  class StateAdView;

  void updateCost(Held<OstrandML> cost);
  void updateCost(int iap);  // a row of table "iaps"
  void updateAdView();

 private:
  Ref<MLDisplay> _mlDisplay;
  Ref<Text> _iapCost;
};
