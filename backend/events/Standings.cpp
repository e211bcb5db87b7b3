#include "backend/events/Standings.h"

#include <algorithm>
#include <cmath>

#include "backend/World.h"
#include "backend/store/Samples.h"
#include "base/Random.h"

namespace backend {
namespace {
// Most play a match or two, a few play all day. They begin with a third, so that no morning is
// empty, and gain by the hour.
int64_t inhabitantScore(int64_t who, const LiveEvent& event, int64_t at) {
  constexpr double fewest = 120, most = 5200;
  Random chance{uint64_t(event.id * 1000 + who)};
  const double byEvening =
      fewest + (most - fewest) * std::pow(chance.real(0, 1), 4) + chance.real(0, 500);
  const double dayPast = double(at - event.start) / double(event.end - event.start);
  return int64_t(byEvening * (1 + 2 * dayPast) / 3);
}

void moveInhabitants(Standings::Kept& kept, const LiveEvent& event) {
  constexpr int64_t hour = 3600;
  const int64_t at =
      std::min(event.start + (World::Now() - event.start + hour - 1) / hour * hour, event.end);
  if (event.type != LiveEvent::Tournament || World::Now() < event.start || kept.inhabitantsAt == at)
    return;
  kept.inhabitantsAt = at;
  for (int64_t who = Samples::FirstInhabitant; who <= Samples::LastInhabitant; ++who)
    kept.ranking->set(who, inhabitantScore(who, event, at));
}

std::shared_ptr<Ranking> read(World& world, int64_t event) {
  std::vector<Ranking::Entry> entries;
  for (const List& row : world.database.run(
           "SELECT score, who FROM eventJoins WHERE event = ? AND score > 0", {event}))
    entries.push_back({*row[0].toLong(), *row[1].toLong()});
  return std::make_shared<Ranking>(std::move(entries));
}
}  // namespace

Standings::Standings(World& world, const LiveEvent& event) : _tables(world.tables) {
  // Today's and this week's, and as many of the past as can be paged through.
  constexpr size_t most = 20;
  Shelf& shelf = world.standings;
  auto kept = std::ranges::find(shelf, event.id, &Kept::event);
  if (kept == shelf.end())
    kept = shelf.insert(kept, {.event = event.id, .ranking = read(world, event.id)});
  std::rotate(shelf.begin(), kept, kept + 1);
  if (shelf.size() > most) shelf.pop_back();
  moveInhabitants(shelf.front(), event);
  _ranking = shelf.front().ranking;
}

void Standings::Follow(World& world, int64_t event, int64_t who) {
  world.database.mirror([&world, event, who] {
    auto kept = std::ranges::find(world.standings, event, &Kept::event);
    if (kept == world.standings.end()) return;
    const auto stored = EventJoin::Find(world, event, who);
    const bool counts = stored && stored->score > 0;
    kept->ranking->set(who, counts ? std::optional(stored->score) : std::nullopt);
  });
}

// A tier for the best tenth is entered by drawing level with the last of the others who is in that
// tenth.
std::vector<Standings::Tier> Standings::tiersFor(int64_t who) const {
  const size_t own = _ranking->placeOf(who).value_or(entries().size());
  const size_t others = entries().size() - (own < entries().size());
  std::vector<std::pair<double, int64_t>> shares;
  for (auto [id, row] : _tables.rows("tiered_rewards"))
    if (row["reward_tier"] == 1)
      shares.emplace_back(row["cohort_max"].toDouble().value_or(1), *row["id"].toLong());
  std::ranges::sort(shares, std::greater());

  std::vector<Tier> tiers;
  for (auto [share, id] : shares) {
    const auto places = size_t(std::max(1.0, share * double(others + 1)));
    const int64_t enterScore =
        tiers.empty() || places > others ? 0 : entries()[places - (places <= own)].score;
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
