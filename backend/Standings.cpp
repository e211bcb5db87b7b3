#include "backend/Standings.h"

#include <algorithm>
#include <cmath>

#include "backend/Samples.h"
#include "backend/World.h"
#include "base/Random.h"

namespace backend {
namespace {
// Most play a match or two, a few play all day. They begin with a third, so that no morning is empty, and gain by the
// hour.
int64_t inhabitantScore(int64_t who, const LiveEvent& event, int64_t now) {
  constexpr double fewest = 120, most = 5200, hour = 3600;
  Random chance{uint64_t(event.id * 1000 + who)};
  const double byEvening = fewest + (most - fewest) * std::pow(chance.real(0, 1), 4) + chance.real(0, 500);
  const double ofTheDay = std::ceil(double(now - event.start) / hour) * hour / double(event.end - event.start);
  return int64_t(byEvening * (1 + 2 * std::min(ofTheDay, 1.0)) / 3);
}
}  // namespace

Standings::Standings(World& world, const LiveEvent& event) : _tables(world.tables) {
  for (const List& row :
       world.database.run("SELECT who, score FROM eventJoins WHERE event = ? AND score > 0", {event.id}))
    _entries.push_back({*row[0].toLong(), *row[1].toLong()});
  if (event.type == LiveEvent::Tournament && event.start <= World::Now()) {
    for (int64_t who = Samples::FirstInhabitant; who <= Samples::LastInhabitant; ++who)
      _entries.push_back({who, inhabitantScore(who, event, World::Now())});
  }
  std::ranges::sort(_entries, std::greater(), [](const Entry& entry) { return std::pair(entry.score, entry.who); });
}

int64_t Standings::scoreOf(int64_t who) const {
  auto found = std::ranges::find(_entries, who, &Entry::who);
  return found == _entries.end() ? 0 : found->score;
}

int64_t Standings::rankOf(int64_t score) const {
  return 1 + (std::ranges::lower_bound(_entries, score, std::greater(), &Entry::score) - _entries.begin());
}

// A tier for the best tenth is entered by drawing level with the last of the others who is in that tenth.
std::vector<Standings::Tier> Standings::tiersFor(int64_t who) const {
  std::vector<Entry> others = _entries;
  std::erase_if(others, [who](const Entry& entry) { return entry.who == who; });
  std::vector<std::pair<double, int64_t>> shares;
  for (auto [id, row] : _tables.rows("tiered_rewards"))
    if (row["reward_tier"] == 1) shares.emplace_back(row["cohort_max"].toDouble().value_or(1), *row["id"].toLong());
  std::ranges::sort(shares, std::greater());

  std::vector<Tier> tiers;
  for (auto [share, id] : shares) {
    const auto places = size_t(std::max(1.0, share * double(others.size() + 1)));
    const int64_t enterScore = tiers.empty() || places > others.size() ? 0 : others[places - 1].score;
    if (!tiers.empty()) tiers.back().exitScore = enterScore;
    tiers.push_back({id, enterScore, INT32_MAX});
  }
  return tiers;
}

int64_t Standings::tierOf(int64_t who) const {
  for (const Tier& tier : tiersFor(who))
    if (tier.holds(scoreOf(who))) return tier.id;
  return 0;
}
}  // namespace backend
