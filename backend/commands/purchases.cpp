// What is bought for money, and the offers. A product of a sale comes in two steps: its receipt
// raises "buys" in the player's "iaps", its delivery raises "uses".
#include "backend/Commands.h"
#include "backend/store/Ledger.h"
#include "base/Digest.h"
#include "base/Json.h"

namespace backend {
namespace {
// --- Receipts ---

// "" for what cannot be believed. This server knows no real store, only the receipts of the local
// one.
std::string transactionOf(Call& call) {
  std::string payload = call.text("payload");
  if (!payload.starts_with('{'))  // a web portal's or the social network's answer comes as Base64
    payload = Digest::FromBase64(payload).value_or("");
  const Value receipt = Json::ReadOrNone(payload);
  const bool believed =
      receipt["Store"] == "fake" && call.world.tables.setting("accept_fake_receipts").toLong() > 0;
  return believed ? std::string(receipt["TransactionID"].text()) : "";
}

Row& productOf(Call& call, const Value& id) { return call.mine("iaps", id.toText().value_or("")); }

int processReceipt(Call& call) {
  constexpr int UsedBefore = -2;
  const TableRow type = call.world.tables.row("iaps", call.whole("typeId"));
  const std::string transaction = transactionOf(call);
  if (type.empty() || transaction.empty() || transaction.size() > 200) return Refused;
  Database& database = call.world.database;
  if (!database.run("SELECT 1 FROM receipts WHERE id = ?", {Value(transaction)}).empty())
    return UsedBefore;
  if (!call.keepsPace("purchase", 100, 600)) return Refused;  // each is known for ever
  database.run("INSERT INTO receipts VALUES (?, ?, ?, ?)",
               {transaction, call.user, call["typeId"], call.now});

  Row& product = productOf(call, call["typeId"]).add("buys", 1);
  if (type.whole("sale_package")) return Done;
  for (auto [id, item] : call.world.tables.rows("shop_items")) {
    if (item["pricing"] != "IAP" || item["cost"].toLong() != call.whole("typeId")) continue;
    product.add("uses", 1);
    Ledger(call).grant(item["payout"]);
    break;
  }
  return Done;
}

// Whoever has it already gets nothing more, and what another player has redeemed stays his.
int restoreReceipt(Call& call) {
  if (call.world.tables.row("iaps", call.whole("typeId"))["product_type"] != "NonConsumable")
    return Refused;
  if (transactionOf(call).empty()) return Refused;
  return productOf(call, call["typeId"]).whole("buys") > 0 ? Done : processReceipt(call);
}

// --- Offers ---

// One with a period begins anew with each, and can then be bought again.
struct Offer {
  Offer(const Call& call, const TableRow& row)
      : row(row), start(row.whole("start_time")), end(row.whole("end_time")) {
    const int64_t period = row.whole("period");
    if (period > 0 && call.now >= start) {
      start += (call.now - start) / period * period;
      end = end == -1 ? start + period : std::min(end, start + period);
    }
    isOver = end != -1 && call.now >= end;
  }

  TableRow row;  // of "sale_packages"
  int64_t start, end;
  bool isOver;
};

Row& boughtOf(Call& call, const Offer& offer) {
  Row& mine = call.mine("sale_packages", offer.row["id"].toText().value_or(""));
  if (mine.whole("buys") && mine.whole("buy_time") < offer.start) mine.set("buys", 0);
  return mine;
}

int listSales(Call& call) {
  List sales;
  for (auto [id, row] : call.world.tables.rows("sale_packages")) {
    const Offer offer(call, row);
    boughtOf(call, offer);
    if (offer.isOver) continue;
    Map sale = row.map();
    sale.set("start_time", offer.start);
    sale.set("end_time", offer.end);
    sales.push_back(std::move(sale));
  }
  call.rows.showAll(player(call.user), "sale_packages");  // another device may have bought some
  call.reply.set("sales", std::move(sales));
  return Done;
}

int deliverSale(Call& call, const Offer& offer) {
  Row& mine = boughtOf(call, offer).add("buys", 1).set("buy_time", call.now);
  if (offer.row.whole("claim_count") > 1)
    mine.set("claims", 1)
        .set("total_claims", offer.row["claim_count"])
        .set("claim_frequency", offer.row["claim_frequency"]);
  call.reply.set("payout", Json::Write(Ledger(call).grant(offer.row["payout"])));
  return Done;
}

// By an offer or an item of the shop.
bool usePaidProduct(Call& call, const TableRow& goods) {
  if (goods["pricing"] != "IAP") return false;
  Row& product = productOf(call, goods["cost"]);
  if (product.whole("uses") >= product.whole("buys")) return false;
  product.add("uses", 1);
  return true;
}

// What has been paid for is delivered even when the offer has ended meanwhile.
int buySale(Call& call) {
  const TableRow sale = call.world.tables.row("sale_packages", call.whole("salePackageId"));
  if (sale.empty()) return Refused;
  const Offer offer(call, sale);
  if (sale["pricing"] == "IAP")
    return usePaidProduct(call, sale) ? deliverSale(call, offer) : Refused;
  const int64_t most = sale.whole("max_buys");
  if (call.now < offer.start || offer.isOver) return Refused;
  if (most != -1 && boughtOf(call, offer).whole("buys") >= most) return Refused;
  Ledger ledger(call);
  if (!ledger.meets(sale["visible_req"]) || !ledger.charge(sale["cost"])) return Refused;
  return deliverSale(call, offer);
}

int recoverSale(Call& call) {
  for (auto [id, sale] : call.world.tables.rows("sale_packages"))
    if (usePaidProduct(call, sale)) return deliverSale(call, Offer(call, sale));
  return Refused;
}

// An item of the shop whose receipt came without its goods.
int redeemItem(Call& call) {
  const TableRow item = call.world.tables.row("shop_items", call.whole("shopId"));
  if (!usePaidProduct(call, item)) return Refused;
  call.reply.set("payout", Json::Write(Ledger(call).grant(item["payout"])));
  return Done;
}

int claimInstalment(Call& call) {
  Row& mine = call.mine("sale_packages", std::to_string(call.whole("salePackageId")));
  const int64_t due = mine.whole("buy_time") + mine.whole("claims") * mine.whole("claim_frequency");
  if (mine.whole("claims") >= mine.whole("total_claims") || call.now < due) return Refused;
  mine.add("claims", 1);
  const TableRow sale = call.world.tables.row("sale_packages", call.whole("salePackageId"));
  call.reply.set("paid", Json::Write(Ledger(call).grant(sale["payout"])));
  return Done;
}

int noteSalesSeen(Call& call) {
  Row& personal = call.mine("personal");
  if (call.now >= personal.whole("sales_daily_reset"))
    personal.set("sales_seen_today", 0).set("sales_daily_reset", (call.now / 86400 + 1) * 86400);
  personal.add("sales_seen_today", 1).set("sales_last_seen", call.now).set("sales_games_played", 0);
  return Done;
}

const Commands purchases{
    {"IAPProcess", {text("payload", 20000), whole("typeId", 1)}, processReceipt},
    {"IAPRestore", {text("payload", 20000), whole("typeId", 1)}, restoreReceipt},
    {"ShopIAPRedeem", {whole("shopId", 1)}, redeemItem},
    {"SalePackagesGet", {}, listSales},
    {"SalePackageBuy", {whole("salePackageId", 1)}, buySale},
    {"SalePackagesRecover", {}, recoverSale},
    {"SalePackageClaim", {whole("salePackageId", 1)}, claimInstalment},
    {"SalesOpen", {flag("afterGame")}, noteSalesSeen},
};
}  // namespace
}  // namespace backend
