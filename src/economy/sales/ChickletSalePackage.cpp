/*
 * Fills a list item with the data of one sale and leaves its buy tap and clock to SaleBuyer.
 */
#include "economy/sales/ChickletSalePackage.h"

#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"

void ChickletSalePackage::describe(Class<ChickletSalePackage>& c) {
  c.field("timeLeft", &ChickletSalePackage::_timeLeft)
      .operation("tapBuy", &ChickletSalePackage::tapBuy);
}

Held<TieInDataSource> ChickletSalePackage::process(Held<TieInDataSource> d) {
  // Has to be set first, because discountText() and priceText() read _sale.
  _sale = std::dynamic_pointer_cast<SalePackages::Sale>(d->getObject("sale").object());
  Held<TieInDataSource> source = _sale->dataSource();
  source->set("name", TypeSelect::Select("sale_package_themes", _sale->theme())->getString("name"));
  source->set("discount", discountText()).set("price", priceText());
  return source;
}
