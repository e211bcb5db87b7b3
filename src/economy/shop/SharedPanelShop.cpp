#include "economy/shop/SharedPanelShop.h"

#include "core/assets/FactoryHelpers.h"
#include "core/lists/MonoTray.h"
#include "economy/shop/ChickletShopCategory.h"
#include "engine/names/Class.h"
#include "engine/ui/Group.h"
#include "main_screen/shell/MainState.h"
#include "presentation/scenery/SharedMainBackground.h"

void SharedPanelShop::describe(Class<SharedPanelShop>& c) {
  c.field("tray", &SharedPanelShop::_tray).field("container", &SharedPanelShop::_container);
  c.operation("toCategory", &SharedPanelShop::toCategory);
}

Ref<SharedPanelShop> SharedPanelShop::Make(int) {
  return FactoryHelpers::create<SharedPanelShop>("shared/sharedPanelShop");
}

void SharedPanelShop::create() {
  Panel::create();
  placeOnScreen();
}

void SharedPanelShop::onFocus() {
  Panel::onFocus();
  if (Ref<SharedMainBackground> background = MainState::Background()) background->toRegular();
}

void SharedPanelShop::toCategory(int categoryId) {
  // The shelves have their places by then.
  after(0.1f, [this, categoryId] { scrollToCategory(categoryId); });
}

// As far as the list reaches; the heading stands below the edge at which the list fades. A tap on
// the way would buy what flies by.
void SharedPanelShop::scrollToCategory(int categoryId) {
  constexpr float edge = 76;
  for (ChickletShopCategory* shelf : _tray->node().allBelow<ChickletShopCategory>()) {
    if (shelf->categoryId() != categoryId) continue;
    const float shelfTop = -_container->toLocal(shelf->node().corners()[1]).y;
    const float end = std::max(0.0f, _container->height() - _container->parent()->height());
    _scrollAnim.stop();
    auto& goods = _container->need<Group>();
    goods.touchable = false;
    _scrollAnim = Tween::AnchoredY(_container, std::clamp(shelfTop - edge, 0.0f, end), 1)
                      .then(later(&goods, [&goods] { goods.touchable = true; }));
  }
}
