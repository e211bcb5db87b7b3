// The player's stock of spells: one row for each type.
#include "backend/Commands.h"
#include "backend/Ledger.h"

namespace backend {
namespace {
Row& stock(Call& call) { return call.mine("spells", std::to_string(call.whole("spellType"))); }

int consumeSpell(Call& call) {
  if (stock(call).whole("amount") <= 0) return Refused;
  stock(call).add("amount", -1);
  Ledger(call).count("spells");
  return Done;
}

int buySpell(Call& call) {
  const Tables& tables = call.world.tables;
  const Map& type = tables.row("spells", call.whole("spellType"));
  const Map& rarity = tables.row("rarities", type["rarity"].toLong().value_or(0));
  Ledger ledger(call);
  if (rarity.empty() || !ledger.charge(rarity["cost"])) return Refused;
  ledger.grant(Ledger::Amount("spells", call["spellType"], 1));
  return Done;
}

// Which card was dealt in its place concerns the match alone.
int replaceSpell(Call& call) {
  return Ledger(call).charge(call.world.tables.setting("spell_replace_cost")) ? Done : Refused;
}

const Commands spells{
    {"SpellOffered", {json("spells", 100)}, [](Call&) -> int { return Done; }},
    {"SpellConsume", {whole("spellType", 1)}, consumeSpell},
    {"SpellBuy", {whole("spellType", 1)}, buySpell},
    {"SpellReplace", {}, replaceSpell},
};
}  // namespace
}  // namespace backend
