#pragma once
#include "backend/Database.h"
#include "backend/Downloads.h"
#include "backend/Keys.h"
#include "backend/Leaders.h"
#include "backend/Pace.h"
#include "backend/Profanity.h"
#include "backend/Standings.h"
#include "backend/Tables.h"
#include "base/Event.h"

namespace backend {
// What every command works with.
struct World {
  explicit World(const std::string& address);  // where clients reach this server

  static int64_t Now();  // Unix seconds; the server reads the clock before it calls anybody
  // Keeps what clients report about themselves; the oldest entries go when there are too many.
  void log(int64_t user, std::string_view kind, std::string_view text);

  Keys keys;
  Database database;
  Downloads downloads;
  Tables tables;
  Profanity profanity;
  Map objects;  // object type -> row set -> its key columns

  Leaders leaders{database};
  Standings::Shelf standings;
  Patience patience;

  Event<int64_t> leftClub;  // a player, by his own will or not
};
}  // namespace backend
