// What PublishingIAP says that things cost.
#include <cmath>

#include "base/Numbers.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "economy/purchases/PublishingIAP.h"
#include "server/start/Config.h"

// That platform has a currency of its own, ten to the dollar.
static bool paysInKreds() {
  return Config::DistributionPlatform() == PublishingEngine::DistributionPlatform::Kongregate;
}
// The typeId must be that of a row in "iaps".
static float dollars(int typeId, const char* column) {
  return TypeSelect::Select("iaps", typeId)->getFloat(column);
}

static std::string inDollars(float amount) {
  return localized("${0}", {Numbers::Pointed(Numbers::Shortest(amount))}) + " USD";
}

std::string PublishingIAP::FormattedPrice(int typeId, PriceType priceType) {
  const float amount = dollars(typeId, priceType == PriceType::Charged ? "price_usd" : "value_usd");
  // Rounded up to whole Kreds: 4.99 dollars are 49.9, shown as 50.
  if (paysInKreds()) return Numbers::Fixed(std::ceil(amount * 10)) + " Kreds";
  if (auto product = ForSale(typeId)) return product->priceText + " " + product->currency;
  return inDollars(amount);
}

// Written like the store's own price, with another number in it.
std::string PublishingIAP::LocalizedValue(int typeId, float valueUSD) {
  if (paysInKreds()) return std::to_string(int(valueUSD) * 10) + " Kreds";
  auto product = ForSale(typeId);
  constexpr const char* digits = "0123456789";
  const size_t first = product ? product->priceText.find_first_of(digits) : std::string::npos;
  // Without a product for sale, or with a price text that has no digit, there is no pattern to
  // follow, so dollars are written.
  if (first == std::string::npos) return inDollars(valueUSD);
  std::string text = product->priceText;
  const size_t last = text.find_last_of(digits);
  // Before the cents, where a currency has some.
  const char mark = last >= first + 3 ? text[last - 2] : '0';
  // In "4,49 €" the third character from the last digit is a comma, so there are cents; in "1,200"
  // it is a 2, so there are none.
  const bool hasCents = mark == '.' || mark == ',';
  // The store's price over the dollar price gives the rate: 4.49 / 4.99 * 9.98 is 8.98, which then
  // becomes "8,98 €".
  std::string value =
      Numbers::Fixed(product->price / dollars(typeId, "price_usd") * valueUSD, hasCents ? 2 : 0);
  if (hasCents) value[value.size() - 3] = mark;
  return text.replace(first, last + 1 - first, value) + " " + product->currency;
}

// A price of 4.99 for a value of 9.99 gives 50. The value is the divisor and must not be zero.
int PublishingIAP::DiscountPercent(int typeId) {
  return int(
      std::nearbyint((1 - dollars(typeId, "price_usd") / dollars(typeId, "value_usd")) * 100));
}

// In dollars when the store offers no such product, and the caller is not told which currency it
// got.
float PublishingIAP::LocalCurrencyPrice(int typeId) {
  auto product = ForSale(typeId);
  return product ? float(product->price) : dollars(typeId, "price_usd");
}
