/*
 * Answers what a sale costs, gives and saves, and turns it into data for the views. The answers
 * are worked out at each call from the server's definition, the tables, the server time and the
 * player's rows, so they can change while a view is open. dataSource() gathers them for a
 * template, and buy() passes only the id on to SalePackages.
 */
#include <cmath>

#include "base/Numbers.h"
#include "core/helpers/FormatHelpers.h"
#include "core/root/Context.h"
#include "core/root/User.h"
#include "data/binding/TieInDataSource.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "data/texts/LocalizationLoader.h"
#include "economy/purchases/PublishingIAP.h"
#include "economy/sales/SalePackages.h"
#include "server/transport/ServerTime.h"

// A sale without an end gives -1, but one that is over can give that too, so ask ends() to tell
// them apart.
int64_t SalePackages::Sale::timeLeft() const { return ends() ? endTime() - ServerTime::Now() : -1; }
bool SalePackages::Sale::alreadyStarted() const { return ServerTime::Now() >= startTime(); }

// A max_buys of -1 sets no limit, and no row means nothing bought yet. With a limit of 2, the
// second buy makes this true.
bool SalePackages::Sale::boughtOut() const {
  Held<OstrandRow> mine = Game::Me->getRowSet("sale_packages").get(id());
  return mine && whole("max_buys") != -1 && mine->getInt("buys") >= whole("max_buys");
}

Held<OstrandML> SalePackages::Sale::cost() const { return OstrandML::Make(definition["cost"]); }
Held<OstrandML> SalePackages::Sale::payout() const { return OstrandML::Make(definition["payout"]); }
Held<OstrandML> SalePackages::Sale::visibleReq() const {
  return OstrandML::Make(definition["visible_req"]);
}

// In dollars: what its content would cost in the shop.
static float worthOf(const SalePackages::Sale& sale) {
  return sale.definition["value"].toFloat().value_or(0);
}

float SalePackages::Sale::price() const {
  return forMoney() ? TypeSelect::Select("iaps", costId())->getFloat("price_usd") : 0;
}

// Whole percent, rounded down: a worth of 20 at a price of 4.99 gives 75. Without a worth, or for
// a price in currencies, it is 0, which also avoids dividing by zero. A price above the worth
// gives a negative number.
float SalePackages::Sale::discount() const {
  return forMoney() && worthOf(*this) > 0 ? std::floor((1 - price() / worthOf(*this)) * 100) : 0;
}

std::string SalePackages::Sale::iapPrice() const {
  return PublishingIAP::FormattedPrice(costId(), PublishingIAP::PriceType::Charged);
}

// Always ends on 99 cents, as prices do.
std::string SalePackages::Sale::value() const {
  return localized("${0}",
                   {Numbers::Pointed(Numbers::Fixed(std::floor(worthOf(*this)) + 0.99, 2))});
}

// What the server says of it, then the look of its theme, then what only the device knows.
Held<TieInDataSource> SalePackages::Sale::dataSource() const {
  auto source = std::make_shared<TieInDataSource>(definition);
  if (Held<TypeRow> look = TypeSelect::Select("sale_package_themes", theme())) {
    // Columns that the server has sent win over those of the theme.
    for (auto [column, cell] : look->columns())
      if (!definition.has(column)) source->set(column, cell);
    source->set("theme", look);
  }
  const SaleList all = Context::Get<SalePackages>()->salePackages();
  auto place =
      std::ranges::find_if(all, [this](const Held<Sale>& sale) { return sale.get() == this; });
  // Its place among all that are on offer, from 1; 0 when it is over by now.
  source->set("sale_index", place == all.end() ? 0 : int(place - all.begin()) + 1)
      .set("sale_count", int(all.size()));
  source->set("time_left", ends() ? FormatHelpers::TimeToHuman(timeLeft(), 2) : "--");
  // The columns below need a store product, so a sale for currencies goes without them.
  if (!forMoney()) return source;
  source->set("iap_cost", iapPrice())
      .set("iap_cost_before", PublishingIAP::LocalizedValue(costId(), worthOf(*this)));
  source->set("discount_percent",
              LocalizationLoader::GetLocalized("Source.SALE_DISCOUNT", {Value(discount())}));
  return source;
}

void SalePackages::Sale::buy(IBuySalePackageDelegate& caller) const {
  Context::Get<SalePackages>()->buy(id(), caller);
}
