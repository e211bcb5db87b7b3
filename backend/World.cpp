#include "backend/World.h"

#include "backend/Samples.h"
#include "base/Clock.h"
#include "base/Files.h"

namespace backend {
World::World(const std::string& address)
    : database(Files::Data() / "players.db"),
      downloads(address),
      tables(address),
      objects(Samples::Read("objects.json").map()) {
  Samples::MakePeople(*this);
  Samples::MakeClubs(*this);
}

int64_t World::Now() { return int64_t(Clock::App().utc); }

void World::log(int64_t user, std::string_view kind, std::string_view text) {
  constexpr int64_t most = 100000;
  constexpr size_t longest = 50000;
  database.run("INSERT INTO log (time, user, kind, text) VALUES (?, ?, ?, ?)",
               {Now(), user, kind.substr(0, 100), text.substr(0, longest)});
  database.run("DELETE FROM log WHERE id <= last_insert_rowid() - ?", {most});
}
}  // namespace backend
