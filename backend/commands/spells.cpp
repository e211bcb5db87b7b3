// The player's stock of spells: one row for each type.
#include "backend/Commands.h"
#include "backend/store/Ledger.h"

namespace backend {
namespace {
Row& stock(Call& call) { return call.mine("spells", std::to_string(call.whole("spellType"))); }

int consumeSpell(Call& call) {
  if (stock(call).whole("amount") <= 0) return Refused;
  stock(call).add("amount", -1);
  // Counts use alone; sellSpell lowers the same amount without it.
  Ledger(call).count("spells");
  return Done;
}

// Cost and payout of a spell hang on its rarity, so this takes two lookups: from the type to its
// row, from there to the row in rarities.
TableRow rarityOf(Call& call) {
  const Tables& tables = call.world.tables;
  return tables.row("rarities", tables.row("spells", call.whole("spellType")).whole("rarity"));
}

int buySpell(Call& call) {
  const TableRow rarity = rarityOf(call);
  Ledger ledger(call);
  // A type that leads to no rarity row is refused before the charge is tried.
  if (rarity.empty() || !ledger.charge(rarity["cost"])) return Refused;
  ledger.grant(Ledger::Amount("spells", call["spellType"], 1));
  return Done;
}

int sellSpell(Call& call) {
  if (stock(call).whole("amount") <= 0) return Refused;
  stock(call).add("amount", -1);
  Ledger(call).grant(rarityOf(call)["payout"]);
  return Done;
}

// Sets a mark of a spell, for which another column of its row must be above 0.
int markSpell(Call& call, std::string_view needs, std::string_view mark, int value) {
  if (stock(call).whole(needs) <= 0) return Refused;
  stock(call).set(mark, value);
  return Done;
}

int favourSpell(Call& call) {
  // Starts at minus the spell's own mark, which the loop adds back, so marking a favourite again
  // is not refused at the limit. With a maximum of 5 and 5 marked, one of these finds 4 others and
  // passes, a sixth finds 5.
  int64_t others = -stock(call).whole("favourite");
  for (const Row* spell : call.rows.all(player(call.user), "spells"))
    others += spell->whole("favourite");
  if (others >= call.world.tables.setting("favourite_spells_max").toLong()) return Refused;
  return markSpell(call, "unlocked", "favourite", 1);
}

// Takes the price alone; the hint itself is not made here.
int buyHint(Call& call) {
  return Ledger(call).charge(call.world.tables.setting("hint_cost")) ? Done : Refused;
}

// Which card was dealt in its place concerns the match alone.
int replaceSpell(Call& call) {
  return Ledger(call).charge(call.world.tables.setting("spell_replace_cost")) ? Done : Refused;
}

// The marks build on one another: unlocked needs an amount above 0, seen and favourite need
// unlocked. SpellOffered is accepted and changes nothing.
const Commands spells{
    {"SpellOffered", {json("spells", 100)}, [](Call&) -> int { return Done; }},
    {"SpellConsume", {whole("spellType", 1)}, consumeSpell},
    {"SpellBuy", {whole("spellType", 1)}, buySpell},
    {"SpellSell", {whole("spellType", 1)}, sellSpell},
    {"SpellUnlocked",
     {whole("spellType", 1)},
     [](Call& call) { return markSpell(call, "amount", "unlocked", 1); }},
    {"LobbySpellSeen",
     {whole("spellType", 1)},
     [](Call& call) { return markSpell(call, "unlocked", "seen", 1); }},
    {"SpellFavourite", {whole("spellType", 1)}, favourSpell},
    {"SpellUnfavourite",
     {whole("spellType", 1)},
     [](Call& call) { return markSpell(call, "unlocked", "favourite", 0); }},
    {"GameInspire", {}, buyHint},
    {"SpellReplace", {}, replaceSpell},
};
}  // namespace
}  // namespace backend
