#pragma once
#include "backend/events/Ranking.h"
#include "backend/store/Rows.h"

namespace backend {
class Database;

// The best of all time, kept in step with the rows.
class Leaders {
 public:
  explicit Leaders(Database& database);
  void follow(const Owner& owner);  // one of whose rows has just been saved

  const Ranking& players() const { return _players; }  // by their trophies
  const Ranking& clubs() const { return _clubs; }  // by first places, then by second ones and so on

 private:
  Database& _database;
  Ranking _players, _clubs;
};
}  // namespace backend
