#include "backend/World.h"

#include <algorithm>
#include <cmath>

#include "backend/gate/Accounts.h"
#include "backend/people/Spelling.h"
#include "backend/store/Copies.h"
#include "backend/store/Samples.h"
#include "base/Clock.h"
#include "base/Files.h"

namespace backend {
// The search for players is younger than the first of them, and clubs were once told apart by each
// of their characters.
static void indexOldNames(World& world) {
  Transaction transaction(world.database);
  for (const List& club : world.database.run("SELECT id, name FROM clubs WHERE name LIKE '% %'"))
    world.database.run("UPDATE OR IGNORE clubs SET name = ? WHERE id = ?",
                       {Spelling::Likeness(club[1].text()), club[0]});
  Rows rows(world);
  for (const List& found : world.database.run(
           R"(SELECT id FROM rows WHERE object = 'user' AND rowSet = 'users'
              AND NOT EXISTS (SELECT 1 FROM playerNames WHERE user = rows.id))")) {
    Row& user = rows.row(player(*found[0].toLong()), "users");
    user.set("name", user["name"]);
  }
  rows.save();
  transaction.keep();
}

World::World(const std::string& address)
    : database(Copies::Sound(Files::Data() / "players.db")),
      downloads(address),
      tables(address),
      objects(Samples::Read("objects.json").map()),
      columns(Samples::Read("rows.json").map()) {
  Accounts::HideIdentities(database);
  Samples::MakePeople(*this);
  Samples::MakeClubs(*this);
  indexOldNames(*this);
}

int64_t World::Now() { return int64_t(Clock::App().utc); }

void World::ReadClock() {
  // So wrong is only a clock that was never set, or has slept.
  constexpr double rate = 0.05, nonsense = 7200;
  Clock& clock = Clock::App();
  const double utc = clock.utc, real = clock.real;
  clock.readSystem();
  const double passed = clock.real - real, correction = clock.utc - utc - passed;
  if (std::abs(correction) < nonsense)
    clock.utc = utc + passed + std::clamp(correction, -rate * passed, rate * passed);
}

void World::correctTimes() {
  for (std::string table : {"giftsAccepted", "giftsSent", "tickets", "matches", "leftRooms"})
    database.run("UPDATE " + table + " SET time = ? WHERE time > ?", {Now(), Now()});
}

// Anybody can write here, so the log is bounded by its size: an entry's id tells how many bytes
// were written up to it.
void World::log(int64_t user, std::string_view kind, std::string_view text) {
  constexpr int64_t bytesKept = 32 << 20;
  constexpr size_t longest = 50000, overhead = 200;  // of an entry; this much holds its kind too
  text = text.substr(0, longest);
  database.run(
      "INSERT INTO log (id, time, user, kind, text) SELECT coalesce(max(id), 0) + ?, ?, ?, ?, ? "
      "FROM log",
      {text.size() + overhead, Now(), user, kind.substr(0, 100), text});
  database.run("DELETE FROM log WHERE id <= last_insert_rowid() - ?", {bytesKept});
}
}  // namespace backend
