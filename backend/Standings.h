#pragma once
#include <vector>

#include "backend/Events.h"

namespace backend {
// Who has how many points in one live event. In the tournament the inhabitants take part too; their scores follow from
// event and clock alone and are stored nowhere.
class Standings {
 public:
  struct Entry {
    int64_t who, score;
  };
  // A row of "tiered_rewards" with the scores that one entrant needs for it.
  struct Tier {
    int64_t id, enterScore, exitScore;
    bool holds(int64_t score) const { return enterScore <= score && score < exitScore; }
  };

  Standings(World& world, const LiveEvent& event);

  const std::vector<Entry>& entries() const { return _entries; }  // all with points, the best first
  int64_t scoreOf(int64_t who) const;
  int64_t rankOf(int64_t score) const;            // equal scores share one
  std::vector<Tier> tiersFor(int64_t who) const;  // the lowest first; it begins at 0
  int64_t tierOf(int64_t who) const;

 private:
  const Tables& _tables;
  std::vector<Entry> _entries;
};
}  // namespace backend
