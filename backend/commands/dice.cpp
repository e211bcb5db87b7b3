/*
 * Pays for one dice game after each match: the count of plays is noted with the player, so a
 * second claim is refused until it grows. Every prize within the points is granted, not just the
 * highest.
 */
#include "backend/Commands.h"
#include "backend/store/Ledger.h"

namespace backend {
namespace {
// One dice game follows each match.
int claimDicePrizes(Call& call) {
  Ledger ledger(call);
  Row& personal = call.mine("personal");
  if (personal.whole("dice_after_play") >= ledger.stat("plays")) return Refused;
  personal.set("dice_after_play", ledger.stat("plays"));
  List payout;
  for (auto [id, prize] : call.world.tables.rows("bonus_game_prizes"))
    if (prize["points"].toLong() <= call.whole("points"))
      for (Value& token : ledger.grant(prize["payout"])) payout.push_back(std::move(token));
  call.reply.set("payout", payout);
  return payout.empty() ? Refused : Done;
}

const Commands dice{
    {"GameMinigameReward", {whole("points", 1, 1000)}, claimDicePrizes},
};
}  // namespace
}  // namespace backend
