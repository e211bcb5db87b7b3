/*
 * Brings a player to the main screen with every freebie marked as taken at noon, and gives tests
 * short ways through the shop, the reveal of items and the message box. A portal is set before the
 * app starts. What a purchase did can be read on both sides, in the backend's tables and in the
 * app's own rows.
 */
#include "support/Shopping.h"

#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "economy/shop/ChickletShopItem.h"
#include "engine/system/Device.h"
#include "engine/ui/Scroll.h"
#include "services/WebPage.h"

Shopping::Shopping(const std::string& portal) {
  if (!portal.empty()) visit(portal);
  start();
  for (TypeRow& freebie : TypeSelect::Select("freebies"))
    give("freebies", freebie.getString("id"), {{"last", Noon}});
  enter();
  run(1);
}

void Shopping::visit(const std::string& portal) {
  Device::Platform = Device::Kind::Browser;
  WebPage::OpenedAt = portal;
  answer("Sign in");
}

void Shopping::openShop() {
  touch("buttonShop");
  await("sharedPanelShop");
  run(1.2f);
}

std::string Shopping::item(int id) {
  const auto items = Scene::All<ChickletShopItem>();
  // Backwards, for the last view found counts as the topmost.
  for (auto item = items.rbegin(); item != items.rend(); ++item) {
    Node& view = (*item)->node();
    if ((*item)->lastDataSource()->type()->id() != id) continue;
    // A name of its own keeps the returned path from leading to another item's view.
    view.name = "item" + std::to_string(id);
    if (Scroll* list = view.above<Scroll>()) {
      Node& content = *list->node().find("content");
      // A centre at -1000 moves the content to 200; one at -500 leaves it at 0.
      content.setAnchored({0, std::max(0.0f, -content.toLocal(view.centre()).y - 800)});
    }
    return view.path();
  }
  throw std::runtime_error("Item " + std::to_string(id) + " is not for sale");
}

void Shopping::claim() {
  touch("modalItemsReceived/StateSkippable/skip");
  touch("modalItemsReceived/StateDone/claim");
}

int64_t Shopping::onServer(std::string_view set, std::string_view key, std::string_view column) {
  return backend.row(me(), set, key)[column].toLong().value_or(0);
}

int64_t Shopping::inApp(std::string_view set, std::string_view key, std::string_view column) {
  Held<OstrandRow> row = Game::Me->getRowSet(set).get(key);
  return row ? row->getLong(column) : 0;
}

std::string Shopping::message() {
  await("modalMessage");
  std::string said = text("modalMessage/body/body");
  touch("modalMessage/buttons/okay");
  return said;
}
