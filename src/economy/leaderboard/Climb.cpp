/*
 * Builds the rows for an animated climb from a partial list of scores. The player's own entry is
 * dropped and replaced by two, one for each score; sorting places them, ranks are repaired, and
 * neighbouring ones are merged.
 */
#include "economy/leaderboard/Climb.h"

#include <algorithm>
#include <tuple>

#include "base/Sorted.h"

namespace {
struct Standing {
  Map data;
  double points;
  int rank;
  enum { Other, Old, New } whose;
};

// Behind the row that was two, those that it had pushed down move up again.
void closeGap(std::vector<Standing>& entries, size_t place) {
  // With ranks 5 and 6 for the player, followed by 7, 8 and 10, the 6 goes, 7 and 8 become 6 and
  // 7, and 10 stays because a gap preceded it.
  int expected = entries[place + 1].rank + 1;
  entries.erase(entries.begin() + std::ptrdiff_t(place) + 1);
  for (size_t i = place + 1; i < entries.size() && entries[i].rank == expected; ++i, ++expected)
    --entries[i].rank;
}
}  // namespace

Climb::Climb(const List& scores, float myPreviousScore, float myNewScore,
             const std::string& myUserId, const std::string& myName) {
  std::vector<Standing> entries;
  for (const Value& score : scores) {
    if (score["objectid"].toText() == myUserId) continue;
    entries.push_back({score.map(), score["delta"].toDouble().value_or(0),
                       score["rank"].toInt().value_or(0), Standing::Other});
  }
  const Map me{{"name", myName}, {"userid", myUserId}};
  entries.push_back({me, myNewScore, -1, Standing::New});
  entries.push_back({me, myPreviousScore, -1, Standing::Old});
  // Rank breaks ties, so the player's -1 comes before others with equal points.
  entries = sorted(std::move(entries), [](const Standing& a, const Standing& b) {
    return std::tuple(-a.points, a.rank) < std::tuple(-b.points, b.rank);
  });

  // Ranks may have gaps, since the reply is a part of the list, but never fall.
  int rank = 0;
  // Ranks 4, -1, 7 become 4, 5, 7: the player takes the next free rank.
  for (Standing& entry : entries) rank = entry.rank = std::max(entry.rank, rank + 1);
  oldPlace = size_t(std::ranges::find(entries, Standing::Old, &Standing::whose) - entries.begin());
  newPlace = size_t(std::ranges::find(entries, Standing::New, &Standing::whose) - entries.begin());
  // Nobody lies between the two rows.
  if (std::max(oldPlace, newPlace) - std::min(oldPlace, newPlace) < 2) {
    oldPlace = newPlace = std::min(oldPlace, newPlace);
    closeGap(entries, oldPlace);
    // The single row starts from the old score, so that the animation can count up to the new one.
    entries[oldPlace].points = myPreviousScore;
  }
  myOldRank = entries[oldPlace].rank;
  myNewRank = entries[newPlace].rank;

  for (Standing& entry : entries) {
    entry.data.set("rank", entry.rank);
    entry.data.set("delta", entry.points);
    entry.data.set("me", entry.whose != Standing::Other);
    rows.push_back(std::move(entry.data));
  }
}
