#pragma once
#include <deque>
#include <memory>
#include <vector>

#include "backend/events/Events.h"
#include "backend/events/Ranking.h"

namespace backend {
// Who has how many points in one live event. In the tournament the inhabitants take part too; their
// scores follow from event and clock alone and are stored nowhere.
class Standings {
 public:
  // A row of "tiered_rewards" with the scores that one entrant needs for it.
  struct Tier {
    int64_t id, enterScore, exitScore;
    bool holds(int64_t score) const { return enterScore <= score && score < exitScore; }
  };
  // The rankings of the events that were asked for last. They are read once and then follow each
  // entry that is saved.
  struct Kept {
    int64_t event, inhabitantsAt = -1;  // the scores of the inhabitants are those of this time
    std::shared_ptr<Ranking> ranking;
  };
  using Shelf = std::deque<Kept>;

  Standings(World& world, const LiveEvent& event);
  static void Follow(World& world, int64_t event, int64_t who);  // whose entry has just changed

  // All with points, the best first.
  const std::vector<Ranking::Entry>& entries() const { return _ranking->entries(); }
  int64_t scoreOf(int64_t who) const { return _ranking->scoreOf(who).value_or(0); }
  int64_t rankOf(int64_t score) const { return _ranking->rankOf(score); }
  std::vector<Tier> tiersFor(int64_t who) const;  // the lowest first; it begins at 0
  int64_t tierOf(int64_t who) const;

 private:
  const Tables& _tables;
  std::shared_ptr<const Ranking> _ranking;
};
}  // namespace backend
