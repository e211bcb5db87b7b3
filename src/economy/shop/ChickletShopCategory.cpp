/*
 * Turns a category row into a shelf of items, or removes the node when the row's req_ml is not
 * met. process stores the id and then enters StateTile, which selects the active items by that id
 * and fills the grid.
 */
#include "economy/shop/ChickletShopCategory.h"

#include "core/lists/MonoTray.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"

class ChickletShopCategory::StateTile : public MonoState {
  void enter(const Map&) override {
    const Ref<ChickletShopCategory> m = machine<ChickletShopCategory>();
    const Held<TypeTable> items =
        TypeSelect::Select("shop_items")->where("category_id", "=", m->_categoryId);
    m->_gridTile->fillWith(items->where("active", "=", 1)->sort("sort_order"));
  }
};

void ChickletShopCategory::describe(Class<ChickletShopCategory>& c) {
  c.field("gridTile", &ChickletShopCategory::_gridTile)
      .property("categoryId", &ChickletShopCategory::categoryId);
  c.states<StateTile>();
}

Held<TieInDataSource> ChickletShopCategory::process(Held<TieInDataSource> d) {
  // Set before toState, because StateTile reads it on entering.
  _categoryId = d->type()->id();
  if (d->type()->getOML("req_ml")->canAfford())
    toState<StateTile>();
  else
    destroy(node());
  return d;
}
