#pragma once
#include <filesystem>
#include <optional>
#include <string>

#include "backend/store/Database.h"

namespace backend {
struct World;

// The daily copies of the database, in the folder `copies` beside it. Each is made a little at a
// time, so that nobody waits for it, and counts only once it has been read from end to end.
class Copies {
 public:
  // Gives the file back. If it is damaged, the newest sound copy takes its place before.
  static std::filesystem::path Sound(const std::filesystem::path& file);

  explicit Copies(World& world) : _world(world) {}
  void goOn();  // with today's; to be called every second

 private:
  void keep(const std::filesystem::path& copy) const;

  World& _world;
  std::string _day;  // "2024-01-31"
  std::optional<DatabaseCopy> _copy;
  bool _isChecking = false;
};
}  // namespace backend
