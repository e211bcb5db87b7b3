/*
 * Picks up to three starting spell types for a player who is locally controlled, from forced types
 * first and then from his own stock, and draws a computer's at random by weight. Types forced on
 * the computer bypass all of that, even the ban on spells. The forced lists are static, so they
 * are filled before the call that uses them up.
 */
#include "spells/casting/SpellManager.h"

#include <algorithm>

#include "core/helpers/RandomHelpers.h"
#include "core/root/Context.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "match/players/LocalPlayerManager.h"
#include "tutorial/guides/SharedTutorialSpellDrag.h"

namespace {
constexpr size_t startingSpells = 3;
using OwnedSpells = std::vector<Held<OstrandRow>>;

OwnedSpells shuffledStock(const Player& player) {
  // Sorting first gives the shuffle a fixed starting order, whatever order the rows came in.
  OwnedSpells rows = player.who()->getRowSet("spells").where("amount", ">", 0)->sort("id");
  RandomHelpers::Shuffle(rows);
  return rows;
}

// Favourites, filled up with others.
OwnedSpells preferredStock(const Player& player) {
  OwnedSpells rows = shuffledStock(player);
  // With five rows and one favourite, the favourite moves to the front, the cut to three keeps it
  // with two others, and the second shuffle hides which one was preferred.
  std::stable_partition(rows.begin(), rows.end(),
                        [](const auto& row) { return row->getBool("favourite"); });
  rows.resize(std::min(rows.size(), startingSpells));
  RandomHelpers::Shuffle(rows);
  return rows;
}

std::vector<int> drawForComputer() {
  std::vector<int> types;
  auto left = TypeSelect::Select("spells")->where("active", "=", 1);
  while (types.size() < startingSpells) {
    auto row = left->weightedRandom("weight");
    if (!row) break;
    types.push_back(row->id());
    // Taking the drawn row out prevents duplicates; when none is left the player gets fewer than
    // three.
    left = left->where("id", "!=", row->id());
  }
  return types;
}
}  // namespace

void SpellManager::describe(Class<SpellManager>& c) {
  c.global("ForceSelection", &SpellManager::ForceSelection)
      .global("ForceAISpell", &SpellManager::ForceAISpell);
  c.operation("disableSpells", &SpellManager::disableSpells);
  c.operation("tutorialGrantSpell", &SpellManager::tutorialGrantSpell);
  c.operation("tutorialSpellCasted", &SpellManager::tutorialSpellCasted);
  c.operation("tutorialSpellDrag", &SpellManager::tutorialSpellDrag);
}

std::vector<int> SpellManager::selectStartingSpells(const Player& player) {
  if (!player.isLocallyControlled() && *_ForcedAISpells)
    return *std::exchange(*_ForcedAISpells, std::nullopt);
  if (!spellsAllowed) return {};
  if (!player.isLocallyControlled()) return drawForComputer();

  std::vector<int> types;
  // Forced types beyond the third stay queued for the next call. One forced type still leaves room
  // for two, and three stock rows of different types suffice even if one repeats it.
  for (; !ForcedSelections->empty() && types.size() < startingSpells; ForcedSelections->pop_front())
    types.push_back(ForcedSelections->front());
  for (const auto& row : preferredStock(player)) {
    int type = row->getInt("type");
    if (types.size() < startingSpells && std::ranges::find(types, type) == types.end())
      types.push_back(type);
  }
  return types;
}

Held<OstrandRow> SpellManager::swapOption(const Player& player) const {
  for (const auto& row : shuffledStock(player)) {
    if (std::ranges::find(player.spells(), row->getInt("type"), &Spell::typeId) ==
        player.spells().end())
      return row;
  }
  return nullptr;
}

void SpellManager::ForceSelection(int typeId) { ForcedSelections->push_back(typeId); }

void SpellManager::ForceAISpell(int typeId) {
  auto& types = *_ForcedAISpells;
  // An unset list means nothing is forced, so it is created on the first call.
  if (!types) types.emplace();
  types->push_back(typeId);
}

void SpellManager::tutorialGrantSpell(int typeId) {
  Context::Get<LocalPlayerManager>()->lowerPlayer().spellToSlot(typeId, nullptr, true,
                                                                Spell::DrawReason::Tutorial);
}

void SpellManager::tutorialSpellDrag(int slotId) { SharedTutorialSpellDrag::Make(slotId); }
