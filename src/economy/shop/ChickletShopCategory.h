#pragma once
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"

class MonoTray;

// One shelf of the shop: a row of "shop_categories" with its items.
class ChickletShopCategory : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletShopCategory, MonoChicklet)
 public:
  class StateTile;

  Held<TieInDataSource> process(Held<TieInDataSource> d) override;
  int categoryId() const { return _categoryId; }

 private:
  Ref<MonoTray> _gridTile;
  int _categoryId = 0;
};
