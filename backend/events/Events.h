#pragma once
#include <optional>
#include <vector>

#include "base/Value.h"

namespace backend {
class Tables;
struct Call;
struct World;

// One run of a line of "event_schedule". It follows from the clock alone, so events begin and end
// whether a server runs or not. Its id tells the line and the number of the run.
struct LiveEvent {
  enum Type { Puzzle = 1, Tournament = 2, ClubBoard = 3 };  // rows of "events"

  static std::vector<LiveEvent> Running(const Tables& tables, int64_t now);
  static std::optional<LiveEvent> Current(const Tables& tables, int64_t type, int64_t now);
  // Over, running or to come.
  static std::optional<LiveEvent> Find(const Tables& tables, int64_t id);

  int64_t previousId() const;
  int64_t nextId() const;
  bool runsAt(int64_t now) const { return start <= now && now <= end; }
  Map asDictionary() const;  // as clients read it

  int64_t id, type, subtype, schedule, theme;
  int64_t start, end, joinCutoff;  // Unix seconds; the end still belongs to it
};

// The entry of a player in an event; of a club, where clubs take part. Kept in the table
// eventJoins, which may also be asked directly for standings.
struct EventJoin {
  static std::optional<EventJoin> Find(World& world, int64_t event, int64_t who);
  static EventJoin Enter(World& world, int64_t event, int64_t who);  // finds or makes it
  static void AddPoints(World& world, int64_t event, int64_t who, int64_t points);
  // Who takes part for the signed-in player: the player or their club; 0 without a club.
  static int64_t Entrant(Call& call, const LiveEvent& event);

  void save(World& world) const;
  Map asDictionary() const;  // as clients read it

  int64_t event, who;
  int64_t score = 0, league = 1, room = 0;
  bool settled = false;  // its prize has been worked out
};
}  // namespace backend
