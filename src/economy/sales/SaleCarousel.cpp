#include "economy/sales/SaleCarousel.h"

#include "base/Clock.h"
#include "core/lists/MonoTray.h"
#include "core/root/Context.h"
#include "economy/sales/ChickletSelectedIcon.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "engine/ui/Text.h"

static constexpr float secondsPerSale = 6, secondsBetweenItems = 0.0025f;

bool SaleCarousel::takeSales(const char* dotsKnowItAs) {
  Ref<SalePackages> packages = Context::Get<SalePackages>();
  _sales = packages ? packages->activeSalePackagesSorted() : SalePackages::SaleList();
  _turns.cancel();
  _dots->clear();
  _icons.clear();
  if (_sales.empty()) return false;
  for (int i = 0; i < int(_sales.size()); ++i) {
    auto source = std::make_shared<TieInDataSource>(Map{{dotsKnowItAs, &view()}, {"index", i}});
    _icons.push_back(_dots->addDefaultChicklet(source)->get<ChickletSelectedIcon>());
  }
  _index = 0;
  _sale = _sales.front();
  populate();
  _turns = view().every(secondsPerSale, [this] { cycle(); });
  return true;
}

// The player who has picked a dot or asked about an item is left in peace.
void SaleCarousel::cycle() {
  if (!_cycling || !watched() || _sales.size() < 2) return;
  _turnedAt = Clock::App().now;
  applySelect((_index + 1) % int(_sales.size()));
}

// A finger that is on its way when the sale turns means the one before.
void SaleCarousel::tapBuy() {
  constexpr double untilNoticed = 0.8;
  if (Clock::App().now > _turnedAt + untilNoticed) SaleBuyer::tapBuy();
}

void SaleCarousel::select(int index) {
  _cycling = false;
  applySelect(index);
}

void SaleCarousel::applySelect(int index) {
  if (index == _index) return;
  _index = index;
  _sale = _sales.at(size_t(index));
  populate();
}

void SaleCarousel::selectDot() {
  for (size_t i = 0; i < _icons.size(); ++i) _icons[i]->setSelected(int(i) == _index);
}

void SaleCarousel::showSale() {
  _payout->show(_sale->payout());
  _priceDisplay->setText(priceText());
  if (!_discountPrice) return;
  _discountPrice->setText(discountText());
  _discountPrice->node().parent()->show(_sale->discount() > 0);
}

// The first sale comes with the view. Nothing can be bought while it still shows the one before.
void SaleCarousel::populate() {
  selectDot();
  if (_payout->chicklets().empty()) return showSale();
  view().node().need<Group>().interactable = false;
  Sequence leaving;
  float delay = 0;
  for (const Ref<Node>& item : _payout->chicklets()) {
    leaving.insert(delay, Tween::Scale(item, 0, 0.05f));
    delay += secondsBetweenItems;
  }
  fadeTexts(leaving, 0);
  leaving.then(later(&view(), [this] { swapContent(); }));
}

// In the moment between leaving and coming, when nothing is seen.
void SaleCarousel::swapContent() {
  showSale();
  Sequence coming;
  float delay = 0;
  for (const Ref<Node>& item : _payout->chicklets()) {
    item->setScale(0);
    coming.insert(delay, Tween::Scale(item, 1, 0.05f));
    delay += secondsBetweenItems;
  }
  fadeTexts(coming, 1);
  view().node().need<Group>().interactable = true;
}

void SaleCarousel::fadeTexts(Sequence& steps, float alpha) const {
  for (const Ref<Text>& text : {_discountPrice, _offText, _priceDisplay})
    if (text) steps.insert(0, Tween::Fade(text, alpha, 0.1f));
}
