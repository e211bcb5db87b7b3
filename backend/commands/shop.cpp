// What is bought with the game's own currencies or given away: shop items, top-ups, packs,
// freebies, bonus codes and the rewards for advertisements.
#include <algorithm>

#include "backend/Commands.h"
#include "backend/store/Ledger.h"
#include "backend/store/Samples.h"
#include "base/Currency.h"
#include "base/Json.h"
#include "base/Utf8.h"

namespace backend {
namespace {
List listIn(const Value& cell) { return Json::ReadOrNone(cell.text()).list(); }

int buyItem(Call& call) {
  const TableRow item = call.world.tables.row("shop_items", call.whole("id"));
  const TableRow category = call.world.tables.row("shop_categories", item.whole("category_id"));
  Ledger ledger(call);
  if (item["pricing"] != "OML" || !item.whole("active")) return Refused;
  // Category and item may each set a requirement. The charge stands last, so || stops before it
  // when one is unmet and nothing is paid.
  if (!ledger.meets(category["req_ml"]) || !ledger.meets(item["req_ml"]) ||
      !ledger.charge(item["cost"]))
    return Refused;
  ledger.grant(item["payout"]);
  return Done;
}

int topUp(Call& call) {
  constexpr int most = 100000;
  Ledger ledger(call);
  for (auto [currency, wanted] : call["map"].map()) {
    const Value& price = call.world.tables.rows("currencies")[currency]["top_up_cost"];
    const int amount = wanted.toInt().value_or(0);
    // A wanted amount that is no number was read as 0 and is refused here. So is a currency
    // without a price list, before the charge is tried.
    if (amount < 1 || amount > most || listIn(price).empty() || !ledger.charge(price, amount))
      return Refused;
    ledger.grant(Ledger::Amount("currencies", currency, amount));
  }
  return Done;
}

// --- Packs ---

// Rarity 0 is any.
void drawSpells(Call& call, int64_t rarity, int64_t count) {
  List where;
  if (rarity) where.push_back(List{"rarity", "=", rarity});
  Ledger ledger(call);
  for (int64_t i = 0; i < count; ++i) {
    const int64_t spell = ledger.draw("spells", "weight", where);
    if (!spell) throw std::runtime_error("No spell to draw of rarity " + std::to_string(rarity));
    ledger.grant(Ledger::Amount("spells", spell, 1));
    // Gathers over all draws of the call, a repeated spell once for each. The convert commands
    // look for this list to tell whether anything was drawn.
    call.reply.edit("drops").editList().push_back(spell);
  }
}

// Empties the row before anything is drawn for it, so the same stock cannot be converted twice. A
// negative amount counts as 0 and is left as it stands: -3 gives 0 and stays -3.
int64_t takeAll(Row& row) {
  const int64_t amount = std::max<int64_t>(0, row.whole("amount"));
  if (amount) row.set("amount", 0);
  return amount;
}

// Each entry of drop_data is multiplied by the packs held: with 3 packs, an entry of rarity 2 and
// amount 4 makes 12 draws.
void openPacks(Call& call, Row& packs) {
  const int64_t count = takeAll(packs);
  for (const Value& drop :
       listIn(call.world.tables.row("spell_packs", packs.whole("type"))["drop_data"]))
    drawSpells(call, drop["rarity"].toLong().value_or(0),
               count * drop["amount"].toLong().value_or(0));
}

int convertPack(Call& call) {
  openPacks(call, call.mine("spell_packs", std::to_string(call.whole("spellPackType"))));
  return call.reply.has("drops") ? Done : Refused;
}

int convertCurrencies(Call& call) {
  int64_t rarity = 0;
  // The place in Currency::Spells is the rarity drawn, so its order matters. The first currency
  // has 0 and draws from all rarities.
  for (int currency : Currency::Spells)
    drawSpells(call, rarity++, takeAll(call.rows.purse(player(call.user), currency)));
  return call.reply.has("drops") ? Done : Refused;
}

// The result of convertCurrencies serves for both steps, since it looks for drops that the packs
// may have left in the reply already.
int convertAll(Call& call) {
  for (Row* packs : call.rows.all(player(call.user), "spell_packs")) openPacks(call, *packs);
  return convertCurrencies(call);
}

int buyChance(Call& call) {
  const TableRow chance =
      call.world.tables.row("chance_drop_groups", call.whole("chanceDropGroup"));
  Ledger ledger(call);
  if (chance.empty() || !ledger.charge(chance["cost"])) return Refused;
  call.reply.set("payout", ledger.grant(chance["payout"]));
  return Done;
}

// --- Gifts ---

int claimFreebies(Call& call) {
  Ledger ledger(call);
  int code = Refused;
  for (auto [id, freebie] : call.world.tables.rows("freebies")) {
    Row& mine = call.mine("freebies", id);
    // Strictly more than freq seconds must have passed: with last 1000 and freq 60, 1060 is too
    // early and 1061 is due.
    const bool due = mine.whole("last") < call.now - freebie.whole("freq");
    if (!freebie.whole("active") || !due || !ledger.meets(freebie["req"])) continue;
    // Counted from the claim itself, so missed periods do not add up.
    mine.set("last", call.now);
    ledger.grant(freebie["payout"]);
    code = Done;
  }
  return code;
}

// The codes are no design table, since those go to every client. They are read anew each time, so
// that one can be added while the server runs.
int redeemCode(Call& call) {
  enum { Over = -3, UsedUp = -4, Claimed = -5 };
  const Value codes = Samples::Read("bonusCodes.json");
  const std::string name = Utf8::Upper(Utf8::Trim(call.text("code")));
  const Value& code = codes[name];
  if (!code.isMap()) return Refused;
  Database& database = call.world.database;
  const auto mine =
      database.run("SELECT 1 FROM bonusClaims WHERE code = ? AND user = ?", {name, call.user});
  if (!mine.empty()) return Claimed;
  // Without until a code does not end. The second named still counts, and a value that is no
  // number counts as over, because any number is greater than an empty optional.
  if (!code["until"].isNone() && call.now > code["until"].toLong()) return Over;
  const auto all = database.run("SELECT count(*) FROM bonusClaims WHERE code = ?", {Value(name)});
  // With players at 100, the hundredth player finds 99 claims and passes, the next finds 100.
  if (!code["players"].isNone() && all[0][0].toLong() >= code["players"].toLong()) return UsedUp;
  database.run("INSERT INTO bonusClaims VALUES (?, ?)", {name, call.user});
  call.reply.set("payout", Json::Write(Ledger(call).grant(code["payout"])));
  return Done;
}

// --- Advertisements ---

int64_t viewsToday(const Call& call, const Row& placement) {
  // Whole days since 1970, so the count starts anew at midnight UTC without being reset: 86399
  // gives day 0, 86400 day 1.
  const bool usedToday = placement.whole("last_used") / 86400 == call.now / 86400;
  return usedToday ? placement.whole("used_today") : 0;
}

int adWatched(Call& call) {
  const Tables& tables = call.world.tables;
  const TableRow placement = tables.row("ad_placements", call.whole("placementId"));
  Row& mine = call.mine("ad_placements", std::to_string(call.whole("placementId")));
  int64_t everywhere = 0;
  for (const Row* row : call.rows.all(player(call.user), "ad_placements"))
    everywhere += viewsToday(call, *row);
  const int64_t here = viewsToday(call, mine), most = placement.whole("max_daily");

  Ledger ledger(call);
  if (!placement.whole("active") ||
      call.now < mine.whole("last_used") + placement.whole("cooldown"))
    return Refused;
  // A max_daily of -1 lifts the limit of this placement only; the one over all placements still
  // holds.
  if ((most != -1 && here >= most) || everywhere >= tables.setting("ad_watch_daily_max").toLong())
    return Refused;
  if (!ledger.meets(tables.setting("ads_req_ml")) || !ledger.meets(placement["req_ml"]))
    return Refused;
  // Sets here + 1 instead of adding, which drops yesterday's count: 5 views of yesterday become 1.
  // The count was read earlier because last_used decides it.
  mine.set("used_today", here + 1).set("last_used", call.now);
  ledger.grant(placement["payout"]);
  return Done;
}

const Commands shop{
    {"ShopBuy", {whole("id", 1)}, buyItem},
    {"CurrencyTopUp", {json("map", 400)}, topUp},
    {"SpellPackConvert", {whole("spellPackType", 1)}, convertPack},
    {"SpellConvertAll", {}, convertAll},
    {"SpellCurrencyConvert", {}, convertCurrencies},
    {"ChanceDrop", {whole("chanceDropGroup", 1)}, buyChance},
    {"FreebiesClaim", {}, claimFreebies},
    {"BonusCode", {line("code", 100)}, redeemCode},
    {"VideoAdWatched", {whole("placementId", 1)}, adWatched},
    {"VideoAdReward", {whole("placementId", 1)}, adWatched},
};
}  // namespace
}  // namespace backend
