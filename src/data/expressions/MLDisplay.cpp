/*
 * Turns a cost or payout expression into child items of the node, one for each cell token it is to
 * show. show() takes the tokens of the expression, folds power-ups into currencies if the setting
 * asks for it, and hands the tokens to add(), which makes an item from the template and gives it
 * the token. The list _chicklets ties the rest together: clear() destroys what is in it and aToB()
 * sends it flying.
 */
#include "data/expressions/MLDisplay.h"

#include "base/Log.h"
#include "core/helpers/ConversionHelpers.h"
#include "core/helpers/SettingHelpers.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/scene/Template.h"

void MLDisplay::describe(Class<MLDisplay>& c) {
  c.field("_chickletTemplate", &MLDisplay::_chickletTemplate).operation("clear", &MLDisplay::clear);
}

// The generic currency that a cell counts towards, "" for any other cell, none for what is not to
// be seen. Currencies 6, 7 and 8 stand for power-ups of rarity 1, 2 and 3.
static std::optional<std::string> genericCurrency(const OstrandMLLeafCell& cell) {
  std::string key = cell.rowKey();
  if (cell.rowSet() == "currencies") return key == "6" || key == "7" || key == "8" ? key : "";
  if (cell.rowSet() != "power_ups") return "";
  auto row = TypeSelect::Select("power_ups", key);
  // Without a design row the rarity is 0, so the power-up is left out like one whose rarity lies
  // outside 1 to 3.
  int rarity = row ? row->getInt("rarity") : 0;
  return rarity >= 1 && rarity <= 3 ? std::optional(std::to_string(rarity + 5)) : std::nullopt;
}

// Adds up the cells of generic currencies by key and merges the other cells in as they are. A
// power-up of rarity 2 with target 3 and a cell of currency 7 with target 5 end as one cell of
// currency 7 with target 8.
static Held<OstrandML> withGenericCurrencies(const std::vector<Held<OstrandML>>& tokens) {
  Held<OstrandML> folded = OstrandML::Make("[]");
  std::map<std::string, int> sums;
  for (const auto& token : tokens) {
    auto* cell = dynamic_cast<const OstrandMLLeafCell*>(token.get());
    auto currency = cell ? genericCurrency(*cell) : std::nullopt;
    if (!currency) continue;
    if (currency->empty())
      folded->merge(*token);
    else
      sums[*currency] += ConversionHelpers::ToInt32(token->target());
  }
  for (const auto& [currency, sum] : sums)
    if (sum > 0)
      folded->merge(*OstrandML::Make(List{Map{{"type", "cell"},
                                              {"rowSet", "currencies"},
                                              {"rowKey", currency},
                                              {"column", "amount"},
                                              {"operator", ">="},
                                              {"target", sum}}}));
  return folded;
}

void MLDisplay::show(Held<OstrandML> payout, bool clearChildren) {
  if (clearChildren) clear();
  std::vector<Held<OstrandML>> tokens = payout->tokens();
  // A token has no tokens of its own, so one that is passed alone becomes the list.
  if (std::dynamic_pointer_cast<OstrandMLLeaf>(payout)) tokens = {payout};
  if (SettingHelpers::settingInt("use_generic_powerups") == 1)
    tokens = withGenericCurrencies(tokens)->tokens();
  for (const auto& token : tokens) add(std::static_pointer_cast<OstrandMLLeaf>(token));
}

void MLDisplay::add(Held<OstrandMLLeaf> token) {
  if (token->data()["type"].text() != "cell") return;
  if (!_chickletTemplate)
    return Log::Error("No item template for the costs and payouts of " + node().path());
  Node* item = _chickletTemplate->make(&node());
  if (auto* chicklet = item->get<IMLDisplayChicklet>()) chicklet->setToken(std::move(token));
  _chicklets.push_back(item);
}

void MLDisplay::clear() {
  for (const auto& item : _chicklets) destroy(item);
  _chicklets.clear();
}

void MLDisplay::aToB(std::function<void()> callback, float duration, float increment) {
  std::vector<IMLDisplayChicklet*> items;
  for (const auto& item : _chicklets)
    if (auto* chicklet = item ? item->get<IMLDisplayChicklet>() : nullptr)
      items.push_back(chicklet);
  if (items.empty() && callback) callback();
  // The last item alone gets the callback, so that it is not handed out once per item.
  for (auto* item : items)
    item->atob(item == items.back() ? callback : nullptr, duration, increment);
}

void MLDisplay::removeChicklet(Node& item) {
  std::erase_if(_chicklets, [&](const auto& known) { return known == &item; });
}
