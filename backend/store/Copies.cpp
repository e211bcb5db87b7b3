#include "backend/store/Copies.h"

#include <algorithm>
#include <fstream>
#include <limits>
#include <stdexcept>
#include <utility>

#include "backend/World.h"
#include "base/Dates.h"
#include "base/Files.h"
#include "base/Log.h"

namespace backend {
namespace fs = std::filesystem;

namespace {
fs::path folderOf(const fs::path& file) { return file.parent_path() / "copies"; }

std::vector<std::string> copiesOf(const fs::path& file) {  // the oldest first
  std::vector<std::string> names = Files::List(folderOf(file));
  std::erase_if(names, [](const std::string& name) { return !name.ends_with(".db"); });
  return names;
}

bool isSoundCopy(const fs::path& copy) {
  try {
    return Database::IsWhole(copy);
  } catch (const std::exception& e) {
    Log::Warning(e.what());
    return false;
  }
}

// The file with its log of changes, which belongs to nothing else.
void setAside(const fs::path& file, const fs::path& remains) {
  for (auto part : {"", "-wal", "-shm"})
    if (Files::Exists(file.string() + part))
      fs::rename(file.string() + part, remains.string() + part);
}
}  // namespace

// A file that was cut to nothing would open as a new one.
fs::path Copies::Sound(const fs::path& file) {
  const std::vector<std::string> names = copiesOf(file);
  const bool isThere = Files::Exists(file) && fs::file_size(file) > 0;
  // The check reads here and there, for which a disk takes many times as long as from front to end.
  // So all of it comes into memory before.
  std::ifstream(file, std::ios::binary).ignore(std::numeric_limits<std::streamsize>::max());
  if (isThere ? Database::IsWhole(file) : names.empty()) return file;

  fs::path remains = file.string() + ".damaged";
  for (int i = 2; Files::Exists(remains); ++i)
    remains = file.string() + ".damaged" + std::to_string(i);
  setAside(file, remains);
  const auto copy = std::find_if(names.rbegin(), names.rend(), [&](const std::string& name) {
    return isSoundCopy(folderOf(file) / name);
  });
  if (copy != names.rend()) fs::copy_file(folderOf(file) / *copy, file);
  Log::Warning(file.string() + " is damaged or missing. " +
               (copy != names.rend() ? "The copy " + *copy + " takes its place"
                                     : "There is no sound copy, so everything begins anew") +
               "; what was left is in " + remains.string());
  return file;
}

void Copies::goOn() {
  constexpr int pagesAtOnce = 256;  // a megabyte
  const std::string today = Dates::Utc(double(World::Now())).substr(0, 10);
  const fs::path file = _world.database.file(), unfinished = file.string() + ".copy";
  if (_isChecking) return;
  try {
    if (!_copy) {
      if (std::exchange(_day, today) == today) return;
      if (Files::Exists(folderOf(file) / (today + ".db"))) return;
      Files::Remove(unfinished);
      if (fs::space(file.parent_path()).available < 2 * fs::file_size(file))
        throw std::runtime_error("the disk has too little room");
      _copy.emplace(_world.database, unfinished);
    }
    if (!_copy->goOn(pagesAtOnce)) return;
    _copy.reset();
  } catch (const std::exception& e) {
    _copy.reset();  // the next one is tomorrow's
    Files::Remove(unfinished);
    Log::Exception(std::string("No copy of today: ") + e.what());
    return;
  }

  _isChecking = true;
  auto keepIfSound = [=, this] {
    if (isSoundCopy(unfinished)) return keep(unfinished);
    Files::Remove(unfinished);
    Log::Error("Today's copy is damaged, so players.db may be, too");
  };
  _world.aside(keepIfSound, [this] { _isChecking = false; });
}

// The older ones go only now. Those that a wrong clock has dated later count as the oldest, or they
// would stay the newest for ever. It may be today's clock that is wrong, so they go in their turn.
void Copies::keep(const fs::path& copy) const {
  constexpr size_t kept = 3;
  const fs::path folder = folderOf(_world.database.file());
  Files::MakeFolder(folder);
  const std::string today = _day + ".db";
  fs::rename(copy, folder / today);
  for (const std::string& name : copiesOf(_world.database.file()))
    if (name > today) fs::rename(folder / name, folder / ("0" + name));
  const std::vector<std::string> names = copiesOf(_world.database.file());
  for (size_t i = 0; i + kept < names.size(); ++i) Files::Remove(folder / names[i]);
}
}  // namespace backend
