/*
 * Keeps a pretend shop whose purchases go through two stored lists, one of what still has to be
 * delivered and one of all that was sold. A sale is written to both lists first and handed to the
 * listener afterwards. It leaves the waiting list once the listener answers Done or confirm() is
 * called with its transaction. Whatever still waits is offered again by the next start(), which
 * has to come first because it brings the products and the listener.
 */
#include "services/Store.h"

#include <algorithm>

#include "base/Json.h"
#include "base/Numbers.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/scene/App.h"
#include "engine/system/LocalStore.h"
#include "services/local/Question.h"
#include "services/local/Receipt.h"

namespace {

// Sells everything at the prices of table "iaps". What was bought, and what still waits to be
// delivered, is kept.
class LocalShop : public Store, public std::enable_shared_from_this<LocalShop> {
 public:
  void start(std::vector<Product> products, Listener listener) override {
    _products = std::move(products);
    _listener = std::move(listener);
    // The listener hears nothing from within start() itself: ready() comes a frame later, and the
    // waiting purchases follow it. The captured pointer keeps the shop alive until then.
    nextFrame([me = shared_from_this()] {
      me->_listener.ready();
      // The loop runs over a list read once, so deliver() may confirm a purchase and rewrite the
      // stored list meanwhile.
      for (const Value& purchase : me->kept(waiting)) me->deliver(purchase);
    });
  }

  std::optional<Product> product(const std::string& id) override {
    const Product* known = find(id);
    return known ? std::optional(*known) : std::nullopt;
  }

  // The buttons capture the id and not the product, which is looked up again when the purchase is
  // delivered.
  void buy(const std::string& id) override {
    const Product* product = find(id);
    if (!product || !product->available) return refuse(id, "ProductUnavailable");
    auto me = shared_from_this();
    Question::Ask(localized("Buy this for {0}?\nThis store only pretends: no real money moves.",
                            {product->priceText}),
                  {{"Buy", [=] { me->deliver(me->sell(id)); }},
                   {"Cancel", [=] { me->refuse(id, "UserCancelled"); }},
                   {"My card is refused", [=] { me->refuse(id, "PaymentDeclined"); }, true},
                   {"Pay, and get it at the next start",
                    [=] {
                      // The purchase is stored but not delivered, so it stays in the waiting list
                      // and the next start() brings it.
                      me->sell(id);
                      me->refuse(id, Deferred);
                    },
                    true}});
  }

  // Rewrites the waiting list without this transaction. An unknown transaction changes nothing,
  // and the list of all sales is left alone, so restore() still finds the purchase.
  void confirm(const std::string& transaction) override {
    List left;
    for (const Value& purchase : kept(waiting))
      if (purchase["transaction"] != transaction) left.push_back(purchase);
    keep(waiting, left);
  }

  void restore(std::function<void(bool)> answer) override {
    auto me = shared_from_this();
    Question::Ask(localized("Restore what you have bought?"),
                  {{"Restore",
                    [=] {
                      // Goes through all sales, also those confirmed long ago, and each arrives
                      // with its first transaction and receipt. The answer follows after the last
                      // of them.
                      for (const Value& purchase : me->kept(bought)) me->deliver(purchase);
                      answer(true);
                    }},
                   {"The store does not answer", [=] { answer(false); }, true}});
  }

 private:
  static constexpr const char *waiting = "store.waiting", *bought = "store.bought";
  static List kept(const char* key) { return Json::ReadOrNone(LocalStore::Text(key)).list(); }
  static void keep(const char* key, const List& purchases) {
    LocalStore::Set(key, Json::Write(purchases));
  }

  static void price(Product& product) {
    auto table = TypeSelect::Select("iaps");
    auto row = table ? table->row(product.id) : nullptr;
    // A product with a row but no storeId gets its price and still cannot be bought.
    product.available = row && !product.storeId.empty();
    if (!row) return;
    product.price = row->getFloat("price_usd");
    product.priceText = localized("${0}", {Numbers::Pointed(Numbers::Fixed(product.price, 2))});
    product.currency = "USD";
  }

  // Its price is written as the player reads it now.
  Product* find(const std::string& id) {
    auto product = std::ranges::find(_products, id, &Product::id);
    if (product == _products.end()) return nullptr;
    price(*product);
    return &*product;
  }

  void refuse(const std::string& id, const std::string& reason) {
    nextFrame([me = shared_from_this(), id, reason] { me->_listener.refused(id, reason); });
  }

  // The purchase is kept before anybody hears of it, so that it survives whatever happens then.
  Map sell(const std::string& id) {
    // One receipt serves both entries, so the transaction always matches the receipt text stored
    // beside it.
    const Map receipt = localReceipt();
    Map purchase{
        {"id", id}, {"transaction", receipt["TransactionID"]}, {"receipt", Json::Write(receipt)}};
    for (const char* key : {waiting, bought}) {
      List all = kept(key);
      all.push_back(purchase);
      keep(key, all);
    }
    return purchase;
  }

  // A purchase whose product is not among those given to start() is passed over and goes on
  // waiting.
  void deliver(const Value& purchase) {
    Product* product = find(std::string(purchase["id"].text()));
    if (!product) return;
    product->transaction = purchase["transaction"].text();
    product->receipt = purchase["receipt"].text();
    if (_listener.bought(*product) == Handling::Done) confirm(product->transaction);
  }

  std::vector<Product> _products;
  Listener _listener;
};

}  // namespace

std::shared_ptr<Store> Store::Local() { return std::make_shared<LocalShop>(); }
