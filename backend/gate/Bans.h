#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace backend {
class Database;

// Whom the server shuts out. Whoever runs it writes that into the player's "personal" row, while it
// runs: so it is read there again whenever somebody else than the server has written.
class Bans {
 public:
  explicit Bans(Database& database) : _database(database) { read(); }
  std::vector<int64_t> read();  // those that are new; to be called every second or so

  // The reply that he gets to whatever he sends; none when he is welcome.
  const std::string* notice(int64_t user) const;

 private:
  struct Ban {
    int64_t until;
    std::string notice;
  };

  Database& _database;
  int64_t _version = -1;         // of the file, when they were read
  std::map<int64_t, Ban> _bans;  // by player
};
}  // namespace backend
