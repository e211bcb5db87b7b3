#include "backend/World.h"

#include <chrono>

#include "backend/Samples.h"
#include "engine/system/Files.h"

namespace backend {
World::World(const std::string& address)
    : database(Files::Data() / "players.db"),
      downloads(address),
      tables(address),
      objects(Samples::Read("objects.json").map()) {
  Samples::MakePeople(*this);
}

int64_t World::Now() {
  return std::chrono::duration_cast<std::chrono::seconds>(std::chrono::system_clock::now().time_since_epoch()).count();
}

void World::log(int64_t user, std::string_view kind, std::string_view text) {
  constexpr int64_t most = 100000;
  database.run("INSERT INTO log (time, user, kind, text) VALUES (?, ?, ?, ?)", {Now(), user, kind, text});
  database.run("DELETE FROM log WHERE id <= last_insert_rowid() - ?", {most});
}
}  // namespace backend
