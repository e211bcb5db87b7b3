#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

// The app store's purchases for real money.
class Store {
 public:
  struct Product {
    std::string id;       // the game's own
    std::string storeId;  // that of the store; one that the store does not know is never available
    bool available = false;
    std::string priceText = "", currency = "";  // "4,99 €", "EUR"
    double price = 0;
    std::string receipt = "", transaction = "";  // of the last purchase
  };
  // A pending purchase comes again at the next start.
  enum class Handling { Done, Pending };
  // No real refusal: the purchase may still come, some other time.
  static constexpr const char* Deferred = "Deferred";
  struct Listener {
    std::function<void()> ready;
    std::function<void(const std::string& reason)> failed;  // the store stays closed for this run
    // At any time, also without a call of buy().
    std::function<Handling(const Product& bought)> bought;
    std::function<void(const std::string& id, const std::string& reason)> refused;
  };

  static std::shared_ptr<Store> Local();
  virtual ~Store() = default;

  // The store fills in what the products lack.
  virtual void start(std::vector<Product> products, Listener listener) = 0;
  virtual std::optional<Product> product(const std::string& id) = 0;
  virtual void buy(const std::string& id) = 0;  // answered by bought or refused
  // A pending purchase does not come again.
  virtual void confirm(const std::string& transaction) = 0;
  // What was bought before comes through bought first.
  virtual void restore(std::function<void(bool)> answer) = 0;
};
