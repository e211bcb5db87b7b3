/*
 * Builds a counter for one currency from a template: the currency's table row gives the picture
 * and the name that flights aim at, and an expression tells the text which amount to show.
 */
#include "economy/rewards/SharedCurrencyDisplay.h"

#include "base/Json.h"
#include "core/assets/FactoryHelpers.h"
#include "core/assets/ImageHelpers.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/ui/Image.h"
#include "presentation/counters/PolishingTextTween.h"

void SharedCurrencyDisplay::describe(Class<SharedCurrencyDisplay>& c) {
  c.field("_image", &SharedCurrencyDisplay::_image).field("_text", &SharedCurrencyDisplay::_text);
  c.operation("make", &SharedCurrencyDisplay::make).global("Make", &SharedCurrencyDisplay::Make);
}

Ref<SharedCurrencyDisplay> SharedCurrencyDisplay::Make(int currencyId) {
  auto view = FactoryHelpers::create<SharedCurrencyDisplay>("shared/sharedCurrencyDisplay");
  view->make(currencyId);
  return view;
}

// Only the part of the receiver path before the first slash becomes the node's name; without a
// slash the whole path does, and an empty one leaves the name alone.
void SharedCurrencyDisplay::make(int currencyId) {
  // For currency 7 this asks whether the amount in row "7" of currencies is at least 1.
  const Value amount{Map{{"type", "cell"},
                         {"rowSet", "currencies"},
                         {"rowKey", std::to_string(currencyId)},
                         {"column", "amount"},
                         {"operator", ">="},
                         {"target", "1"}}};
  _text->setMLSource(Json::Write(List{amount}));
  Held<TypeRow> currency = TypeSelect::Select("currencies", currencyId);
  ImageHelpers::SetContent(*_image, currency->getString("sprite"));
  // What flies to "dustReceiver/icon" lands on the image.
  if (std::string receiver = currency->getString("atob_receiver"); !receiver.empty())
    node().name = receiver.substr(0, receiver.find('/'));
}
