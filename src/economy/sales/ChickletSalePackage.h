#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"
#include "economy/sales/SaleBuyer.h"

// One sale as an item of a list; its data carry it under "sale".
class ChickletSalePackage : public MonoChicklet, public IDispatchInterceptor, public SaleBuyer {
  DESCRIBED(ChickletSalePackage, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> d) override;
  void tapBuy() override { SaleBuyer::tapBuy(); }
  void frame() override { showTimeLeft(*_timeLeft); }

 private:
  Ref<Text> _timeLeft;
};
