/*
 * Holds the finished JSON notice of each user who is banned now, so that notice() can answer
 * without the database. read() builds the whole set anew and returns the users who were not in the
 * one before.
 */
#include "backend/Bans.h"

#include "backend/World.h"
#include "base/Json.h"

namespace backend {
std::vector<int64_t> Bans::read() {
  constexpr int64_t forEver = -1;
  std::vector<int64_t> added;
  // Bans that have ended or were lifted vanish because nothing puts them back.
  const auto before = std::exchange(_notices, {});
  // The condition is that of the index "bans".
  for (const List& row : _database.run(
           R"(SELECT id, json_extract(columns, '$.banned_until'),
                     json_extract(columns, '$.ban_reason')
              FROM rows WHERE object = 'user' AND rowSet = 'personal'
              AND json_extract(columns, '$.banned_until') <> 0)")) {
    const int64_t user = *row[0].toLong(), until = row[1].toLong().value_or(forEver);
    if (until != forEver && until <= World::Now()) continue;
    _notices[user] = Json::Write(Map{{"user_banned", until}, {"ban_reason", row[2].text()}});
    if (!before.contains(user)) added.push_back(user);
  }
  return added;
}

// The pointer holds until the next read(), which drops the old notices.
const std::string* Bans::notice(int64_t user) const {
  const auto found = _notices.find(user);
  return found == _notices.end() ? nullptr : &found->second;
}
}  // namespace backend
