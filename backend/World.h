#pragma once
#include <functional>
#include <optional>

#include "backend/events/Leaders.h"
#include "backend/events/Standings.h"
#include "backend/gate/Bans.h"
#include "backend/gate/KeptReplies.h"
#include "backend/gate/Keys.h"
#include "backend/gate/Pace.h"
#include "backend/people/Profanity.h"
#include "backend/rooms/MatchRecord.h"
#include "backend/store/Database.h"
#include "backend/store/Tables.h"
#include "backend/wire/Downloads.h"
#include "base/Columns.h"
#include "base/Event.h"

namespace backend {
// What every command works with.
struct World {
  explicit World(const std::string& address);  // where clients reach this server

  static int64_t Now();  // Unix seconds; the server reads the clock before it calls anybody
  // All that players wait for is measured by this clock, and so are the turns on their devices. So
  // it follows a correction of the machine's little by little, and no turn ends early.
  static void ReadClock();
  void correctTimes();  // those outside the rows: what lies ahead counts as now
  // Keeps what clients report about themselves; the oldest entries go when there are too many.
  void log(int64_t user, std::string_view kind, std::string_view text);

  Keys keys;
  Database database;
  Downloads downloads;
  Tables tables;
  Profanity profanity;
  Map objects;      // object type -> row set -> its key columns
  Columns columns;  // of all these rows

  Bans bans{database};
  KeptReplies replies{database};
  Leaders leaders{database};
  Standings::Shelf standings;
  Patience patience;

  // What the rooms know of a player's match, by the name of its room; none when there was no such
  // match.
  std::function<std::optional<MatchRecord>(int64_t user, std::string_view room)> match =
      [](auto&&...) { return std::optional<MatchRecord>(); };
  // Tells the other player of that match, if it still runs, that this one has given up. False when
  // its room has gone.
  std::function<bool(int64_t user, std::string_view room)> surrender = [](auto&&...) {
    return false;
  };

  Event<int64_t> leftClub;  // a player, by his own will or not

  // Does something that waits for the disk, and then the rest. The server has threads for the
  // first, so that nobody waits with it.
  std::function<void(Action, Action)> aside = [](const Action& work, const Action& then) {
    work();
    then();
  };
};
}  // namespace backend
