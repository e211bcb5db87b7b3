/*
 * Fills the bar with the player's avatar and turns its buttons into dialogs or jumps to the shop.
 * The settings and the messages open as modals over the current panel, while the three currency
 * buttons go through the navigator, which changes to the shop panel and then to the category.
 */
#include "main_screen/shell/SharedMetaTopBar.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "engine/names/Class.h"
#include "main_screen/avatars/SharedAvatar.h"
#include "main_screen/settings/ModalSettings.h"
#include "main_screen/shell/MainUserInterface.h"
#include "main_screen/shell/SharedMainNavigator.h"
#include "social/inbox/ModalMessages.h"

void SharedMetaTopBar::describe(Class<SharedMetaTopBar>& c) {
  c.field("_avatar", &SharedMetaTopBar::_avatar);
  c.operation("tapHamburger", &SharedMetaTopBar::tapHamburger)
      .operation("tapMessages", &SharedMetaTopBar::tapMessages);
  c.operation("tapCurrency1", &SharedMetaTopBar::tapCurrency1);
  c.operation("tapCurrency2", &SharedMetaTopBar::tapCurrency2);
  c.operation("tapCurrency3", &SharedMetaTopBar::tapCurrency3);
}

Ref<SharedMetaTopBar> SharedMetaTopBar::Make() {
  return FactoryHelpers::create<SharedMetaTopBar>("shared/sharedMetaTopBar");
}

void SharedMetaTopBar::start() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::UI);
  // Set once, with the id of the player at this moment.
  _avatar->make(Game::Me->id());
}

void SharedMetaTopBar::tapHamburger() { ModalSettings::Make(); }
void SharedMetaTopBar::tapMessages() { ModalMessages::Make(); }
// By rows of "shop_categories".
void SharedMetaTopBar::tapCurrency1() { MainUserInterface::Navigator()->toShopCategory(2); }
// The category ids do not follow the order of the buttons: 2, 1 and 4 for coins, gems and hints.
// These taps need the navigator of the current context to exist.
void SharedMetaTopBar::tapCurrency2() { MainUserInterface::Navigator()->toShopCategory(1); }
void SharedMetaTopBar::tapCurrency3() { MainUserInterface::Navigator()->toShopCategory(4); }
