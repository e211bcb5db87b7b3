/*
 * Puts a price on two ways out of an empty stock and carries out the one that is tapped. make
 * works out both prices and binds them, with the two tap actions, through one data source. Each
 * tap checks its price first; if that can't be paid, ResolveML gets the price and the same tap as
 * its follow-up, so all checks run afresh.
 */
#include "spells/dialogs/ModalSpellInventory.h"

#include "core/dialogs/OpenDialog.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Context.h"
#include "data/binding/TieInDispatcher.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "economy/shop/ResolveML.h"
#include "engine/names/Class.h"
#include "engine/ui/Group.h"
#include "match/players/Player.h"
#include "server/commands/Server.h"
#include "spells/casting/SpellManager.h"

void ModalSpellInventory::describe(Class<ModalSpellInventory>& c) {
  c.field("_replaceArea", &ModalSpellInventory::_replaceArea);
}

Ref<ModalSpellInventory> ModalSpellInventory::Make(Spell& spell, Action onResolved) {
  auto dialog = openDialog<ModalSpellInventory>("modal/modalSpellInventory");
  dialog->make(spell, std::move(onResolved));
  return dialog;
}

void ModalSpellInventory::make(Spell& spell, Action onResolved) {
  // Both taps read _spell, so it has to be set before the actions are bound below.
  _spell = spell;
  _onResolved = std::move(onResolved);
  _cost = TypeSelect::Select("rarities", spell.type->getInt("rarity"))->getOML("cost");
  _replaceCost = SettingHelpers::settingOML(Setting::SpellReplaceCost);
  node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(
      Map{{"cost", _cost},
          {"replaceCost", _replaceCost},
          {"buy", Action(later(this, [this] { tapBuy(); }))},
          {"replace", Action(later(this, [this] { tapReplace(); }))}}));
  _replaceArea->show(Context::Get<SpellManager>()->hasSwapOption(*spell.player));
}

void ModalSpellInventory::tapBuy() {
  if (!_cost->canAfford()) {
    ResolveML(_cost, later(this, [this] { tapBuy(); }));
    return;
  }
  // No second tap can send another purchase while the answer is under way.
  node().need<Group>().interactable = false;
  // Also after a refusal: the cast looks at the stock again, and comes back here.
  Server::SpellBuy(_spell->typeId, later(this, [this](const auto&) {
                     // Closed first, since the callback may lead to a new dialog of this kind.
                     close();
                     _onResolved();
                   }));
}

void ModalSpellInventory::tapReplace() {
  // While the shop was open the turn went on.
  if (!_spell->slot || !Context::Get<SpellManager>()->hasSwapOption(*_spell->player))
    return close();
  if (!_replaceCost->canAfford()) {
    ResolveML(_replaceCost, later(this, [this] { tapReplace(); }));
    return;
  }
  Server::SpellReplace();
  // The slot was tested at the top of this call, which is why it can be dereferenced. _onResolved
  // does not run on this path.
  _spell->player->drawFromSwaps(*_spell->slot);
  close();
}
