#pragma once
#include <functional>
#include <vector>

#include "base/Value.h"
#include "data/Forward.h"
#include "data/rows/Held.h"

// Where the player stands among the tiers of a tournament, as the server tells it. Tiers that
// "tiered_rewards" does not know are left out; a reply without a report gives an empty one.
struct TierReport {
  static constexpr int DailyTournament = 2;  // the type of event

  struct Tier {
    Held<TypeRow> row;
    int enterScore, exitScore;
    int needed;      // of the next tier
    float progress;  // through the player's own
    List friends;
  };

  // Of today's tournament.
  static void Ask(bool withFriends, std::function<void(const TierReport&)> callback);
  TierReport() = default;
  explicit TierReport(const Value& report);

  // None when there is none.
  const Tier* mine() const;  // of several, the one that begins at the most points
  const Tier* next() const { return ahead.empty() ? nullptr : &ahead.front(); }
  const Tier* find(int id) const;
  bool isIn(int id) const;

  std::vector<Tier> ahead, in, behind;
  int score = 0;
  bool told = false;  // the server has sent one
};
