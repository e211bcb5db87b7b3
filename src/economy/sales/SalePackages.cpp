/*
 * Keeps the sales offered to the current player, fetches them again when they are old, and chooses
 * which to show. create() starts the first fetch, and getPackages() either answers at once or
 * queues its callback until afterFetch() has merged the reply. Reading goes through
 * salePackages(), which first drops what can no longer be offered, so even a getter can change the
 * list. addSale() and removeSale() keep NextEnding in step with Sales, so changes to single sales
 * should go through them.
 */
#include "economy/sales/SalePackages.h"

#include <algorithm>

#include "base/Clock.h"
#include "base/Sorted.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Context.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeRow.h"
#include "engine/names/Class.h"
#include "server/commands/ServerBase.h"
#include "server/transport/ServerTime.h"

static constexpr int secondsBetweenFetches = 300;

void SalePackages::describe(Class<SalePackages>&) {}

// --- Fetching ---

// What one player was offered is nothing to the next.
void SalePackages::create() {
  // Another player's list and fetch time are dropped together; LastCheck at 0 makes the list count
  // as old, so a fetch follows.
  if (FetchedFor.get().lock() != *Game::Me) {
    Sales->clear();
    NextEnding = Held<Sale>();
    LastCheck = 0;
    FetchedFor = *Game::Me;
  }
  if (!Game::Me || !isOld()) return doneWaiting();
  fetch();
}

bool SalePackages::isOld() { return ServerTime::Now() - LastCheck > secondsBetweenFetches; }

void SalePackages::fetch() {
  // Set before the request, so that calls of getPackages() queue up until the reply.
  _waitingForPackages = true;
  ServerBase::SalePackagesGet(
      later(this, [this](const Held<ServerRequest>& reply) { afterFetch(*reply); }));
}

void SalePackages::afterFetch(const ServerRequest& reply) {
  salePackages();  // an offer that is over makes room for its next round
  for (const Value& definition : reply.field("sales").list()) {
    auto sale = std::make_shared<Sale>(definition.map());
    // A sale that is still held keeps its object, which matters because Sale::dataSource() finds
    // its place by address.
    if (!Find(sale->id())) addSale(sale);
  }
  if (reply.code() == 1) LastCheck = ServerTime::Now();  // else the next screen asks again
  doneWaiting();
}

void SalePackages::doneWaiting() {
  _waitingForPackages = false;
  if (_waitCallbacks.empty()) return;
  const SaleList sales = salePackages();
  // The queue is emptied before the callbacks run, so one that calls getPackages() again can queue
  // anew without disturbing this loop.
  for (const auto& callback : std::exchange(_waitCallbacks, {})) callback(sales);
}

void SalePackages::getPackages(std::function<void(const SaleList&)> callback) {
  // The screen may have been left open overnight.
  const bool anyOver = std::ranges::any_of(Sales.get(), &Sale::expired);
  // A sale that is over calls for a fetch even within the 300 seconds. The flag is tested again
  // below because fetch() sets it.
  if (!_waitingForPackages && (anyOver || isOld())) fetch();
  if (_waitingForPackages)
    _waitCallbacks.push_back(std::move(callback));
  else
    callback(salePackages());
}

// --- What is held ---

Held<SalePackages::Sale> SalePackages::Find(int id) {
  for (const Held<Sale>& sale : *Sales)
    if (sale->id() == id) return sale;
  return {};
}

// A sale without an end never qualifies, and with nothing to compare to, any sale that ends does.
static bool endsSooner(const SalePackages::Sale& sale, const Held<SalePackages::Sale>& than) {
  return sale.ends() && (!than || sale.endTime() < than->endTime());
}

void SalePackages::addSale(Held<Sale> sale) {
  if (Held<Sale> former = Find(sale->id())) removeSale(*former);
  if (sale->alreadyStarted() && endsSooner(*sale, NextEnding)) NextEnding = sale;
  Sales->push_back(sale);
  onSaleAdded(*sale);
}

// The next to end has to be found anew when it was this one.
void SalePackages::removeSale(const Sale& sale) {
  const bool wasNext = NextEnding.get().get() == &sale;
  std::erase_if(*Sales, [gone = &sale](const Held<Sale>& held) { return held.get() == gone; });
  if (!wasNext) return;
  NextEnding = Held<Sale>();
  for (const Held<Sale>& held : *Sales)
    if (endsSooner(*held, NextEnding)) NextEnding = held;
}

Held<SalePackages::Sale> SalePackages::nextEnding() {
  // The local pointer keeps the sale alive while removeSale() takes it off the list.
  if (Held<Sale> next = NextEnding.get(); next && next->expired()) removeSale(*next);
  return NextEnding.get();
}

SalePackages::SaleList SalePackages::salePackages() {
  // Loops over a copy, because removeSale() erases from Sales itself.
  for (const Held<Sale>& sale : SaleList(*Sales))
    if (sale->boughtOut() || sale->expired() || !sale->visibleReq()->canAfford()) removeSale(*sale);
  return *Sales;
}

SalePackages::SaleList SalePackages::activeSalePackages() {
  SaleList sales = salePackages();
  std::erase_if(sales, [](const Held<Sale>& sale) { return !sale->alreadyStarted(); });
  return sales;
}

// Lower priority goes first, then the sooner end; BestFirst() puts the higher priority first.
// Equal sales give 1 both ways, which the test for < 0 reads as neither going first.
int SalePackages::saleSorter(const Sale& x, const Sale& y) {
  if (x.priority() != y.priority()) return x.priority() < y.priority() ? -1 : 1;
  return x.endTime() < y.endTime() ? -1 : 1;
}

SalePackages::SaleList SalePackages::activeSalePackagesSorted() {
  return sorted(activeSalePackages(),
                [](const auto& x, const auto& y) { return saleSorter(*x, *y) < 0; });
}

bool SalePackages::hasRecoverablePackage() {
  // Looks for a sale product that was bought more often than it was used.
  for (const OstrandRow& product : Game::Me->getRowSet("iaps"))
    if (product.getInt("uses") < product.getInt("buys") && product.getInt("sale_package") == 1)
      return true;
  return false;
}

// --- Choosing what to show, and when ---

// Each rule is a setting, and one that is 0 does not count.
bool SalePackages::CanDisplaySalePackages(bool postGame) {
  auto setting = [](const char* name) { return SettingHelpers::settingInt(name); };
  const Held<OstrandRow> personal = Game::Me->personal();
  const int64_t now = ServerTime::Now();
  // The rule on games applies only after a match. The first such call finds FirstGame false, sets
  // it and passes; later ones compare sales_games_played.
  const int wait = setting("sales_minimum_wait"), games = setting("sales_minimum_games");
  const int daily = setting("sales_maximum_daily");
  if (wait > 0 && now < personal->getLong("sales_last_seen") + wait) return false;
  // The first match of a run is let through.
  if (games > 0 && postGame && std::exchange(*FirstGame, true) &&
      personal->getInt("sales_games_played") < games)
    return false;
  // Once the reset time has come, a full count no longer blocks.
  if (daily > 0 && personal->getInt("sales_seen_today") >= daily &&
      now < personal->getLong("sales_daily_reset"))
    return false;
  if (auto needed = SettingHelpers::settingOML("sales_display_reqml");
      needed && !needed->canAfford())
    return false;
  if (Clock::App().real < setting("sales_session_delay")) return false;
  // Reached only when every rule has passed. As a yes issues this command, ask only when a sale is
  // about to be shown.
  ServerBase::SalesOpen{postGame};
  return true;
}

SalePackages::SaleList SalePackages::BestFirst() {
  return sorted(
      Context::Get<SalePackages>()->activeSalePackages(), [](const auto& x, const auto& y) {
        // Discount decides only between equal priorities: priority 5 at 10 percent comes before
        // priority 4 at 80.
        return std::pair(x->priority(), x->discount()) > std::pair(y->priority(), y->discount());
      });
}

Held<SalePackages::Sale> SalePackages::SortForFeatureSale() {
  const SaleList sales = BestFirst();
  return sales.empty() ? nullptr : sales[0];
}

// The second best. A single offer serves when it is cheap.
Held<SalePackages::Sale> SalePackages::SortForAnchorSale() {
  const SaleList sales = BestFirst();
  if (sales.size() >= 2) return sales[1];
  // The limit is in dollars; a sale for currencies has price 0 and so passes as cheap.
  return !sales.empty() && sales[0]->price() <= 10 ? sales[0] : nullptr;
}
