#pragma once
#include <filesystem>

#include "backend/Database.h"
#include "backend/Downloads.h"
#include "backend/Keys.h"
#include "backend/Profanity.h"
#include "backend/Tables.h"

namespace backend {
struct Folders {
  std::filesystem::path data;     // of this server: players, keys, uploads, log
  std::filesystem::path samples;  // backend/data: design tables, pictures, who exists from the start
  std::filesystem::path words;    // word lists of the game
};

// What every command works with.
struct World {
  World(const Folders& folders, const std::string& address);

  static int64_t Now();  // Unix seconds
  // Keeps what clients report about themselves; the oldest entries go when there are too many.
  void log(int64_t user, std::string_view kind, std::string_view text);

  Folders folders;
  Keys keys;
  Database database;
  Downloads downloads;
  Tables tables;
  Profanity profanity;
  Map objects;  // object type -> row set -> its key columns
};
}  // namespace backend
