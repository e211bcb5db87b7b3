#pragma once
#include "economy/rewards/ChickletMLToken.h"
#include "economy/sales/SaleBuyer.h"

class ChickletSelectedIcon;
class MonoTray;
class Sequence;

// Shows the active sales one at a time, with a dot for each, and turns to the next until the player
// takes an interest. Mixed into a component.
class SaleCarousel : public SaleBuyer, public IShop {
 public:
  void select(int index);  // by a dot
  void tokenWasTapped() override { _cycling = false; }
  void tapBuy() override;

 protected:
  // False when there are none. The dots find their carousel under that name.
  bool takeSales(const char* dotsKnowItAs);
  void applySelect(int index);
  void selectDot();
  virtual void populate();
  virtual bool watched() const { return true; }  // else it skips its turns

  Ref<MLDisplay> _payout;
  Ref<Text> _priceDisplay, _discountPrice, _offText, _timeText;
  Ref<MonoTray> _dots;
  SalePackages::SaleList _sales;
  int _index = 0;
  bool _cycling = true;

 private:
  Component& view() { return dynamic_cast<Component&>(*this); }
  void cycle();
  void showSale();
  void swapContent();
  void fadeTexts(Sequence& steps, float alpha) const;

  std::vector<Ref<ChickletSelectedIcon>> _icons;
  Timer _turns;
  double _turnedAt = -1;  // by itself
};
