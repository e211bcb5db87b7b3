#pragma once
#include "base/Value.h"

namespace backend {
struct Call;

// The daily tournament of the signed-in player. While none runs, points are lost and reports are
// empty.
namespace Tournament {
void AddPoints(Call& call, int64_t points);
Map TierReport(Call& call);
// "points", "rank" and "tier" of any player; empty without points.
Map CardOf(Call& call, int64_t user);

// Ranks the player in each tournament that has ended since, and sends its prize as a message: once.
// Belongs into every command from which a client learns of its messages or of a new day.
void Settle(Call& call);
}  // namespace Tournament
}  // namespace backend
