#pragma once
#include <filesystem>
#include <optional>
#include <string>

#include "backend/Database.h"

namespace backend {
// The daily copies of a database file, in the folder `copies` beside it. Each is made a little at a time, so that
// nobody waits for it.
class Copies {
 public:
  // Gives the file back. If it is damaged, the newest sound copy takes its place before.
  static std::filesystem::path Sound(const std::filesystem::path& file);

  explicit Copies(Database& database) : _database(database) {}
  void goOn();  // with today's; to be called every second

 private:
  Database& _database;
  std::string _day;  // "2024-01-31"
  std::optional<DatabaseCopy> _copy;
};
}  // namespace backend
