/*
 * Copies the database once a day in small steps and puts the newest sound copy in place of a
 * database that is damaged or gone. goOn() starts, continues or finishes a copy, depending on
 * whether _copy is set. The copy grows under another name beside the database and is moved into
 * the folder only when it is whole, so Sound() does not meet half a copy there.
 */
#include "backend/Copies.h"

#include <algorithm>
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

// A file that was cut to nothing opens as a new one, so there must be somebody in it.
bool isSound(const fs::path& file) {
  try {
    Database database(file);
    return database.run("PRAGMA quick_check(1)")[0][0] == "ok" && !database.run("SELECT 1 FROM rows LIMIT 1").empty();
  } catch (const std::exception&) {
    return false;
  }
}
}  // namespace

fs::path Copies::Sound(const fs::path& file) {
  const std::vector<std::string> names = copiesOf(file);
  // A missing file is no damage as long as there are no copies: then it is the first start.
  if (Files::Exists(file) ? isSound(file) : names.empty()) return file;
  fs::path remains = file.string() + ".damaged";
  for (int i = 2; Files::Exists(remains); ++i) remains = file.string() + ".damaged" + std::to_string(i);
  // SQLite's side files have to go along, or it could apply the old log to the copy that takes the
  // file's place.
  for (auto part : {"", "-wal", "-shm"})
    if (Files::Exists(file.string() + part)) fs::rename(file.string() + part, remains.string() + part);
  const auto copy =
      std::find_if(names.rbegin(), names.rend(), [&](const auto& name) { return isSound(folderOf(file) / name); });
  if (copy != names.rend()) fs::copy_file(folderOf(file) / *copy, file);
  Log::Warning(file.string() + " is damaged or missing. " +
               (copy != names.rend() ? "The copy of " + copy->substr(0, 10) + " takes its place"
                                     : "There is no sound copy, so everything begins anew") +
               "; what was left is in " + remains.string());
  return file;
}

void Copies::goOn() {
  constexpr int pagesAtOnce = 256;  // a megabyte
  constexpr size_t kept = 3;
  const std::string today = Dates::Utc(double(World::Now())).substr(0, 10);
  const fs::path folder = folderOf(_database.file()), unfinished = _database.file().string() + ".copy";
  try {
    if (!_copy) {
      // _day is set even if the copy fails later, so a day gets one attempt. After a restart _day
      // is empty, and the finished file tells that today is done.
      if (std::exchange(_day, today) == today || Files::Exists(folder / (today + ".db"))) return;
      Files::Remove(unfinished);
      _copy.emplace(_database, unfinished);
    }
    if (!_copy->goOn(pagesAtOnce)) return;
    _copy.reset();
    Files::MakeFolder(folder);
    // _day is the day on which the copy began, also when it ends after midnight.
    fs::rename(unfinished, folder / (_day + ".db"));
    const std::vector<std::string> names = copiesOf(_database.file());
    // Of five names the first two go. Adding on the left avoids a size_t below zero when there are
    // fewer than three.
    for (size_t i = 0; i + kept < names.size(); ++i) Files::Remove(folder / names[i]);
  } catch (const std::exception& e) {
    _copy.reset();  // the next one is tomorrow's
    Log::Exception(std::string("No copy of today: ") + e.what());
  }
}
}  // namespace backend
