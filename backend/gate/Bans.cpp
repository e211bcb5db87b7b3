#include "backend/gate/Bans.h"

#include "backend/World.h"
#include "base/Json.h"

namespace backend {
std::vector<int64_t> Bans::read() {
  constexpr int64_t forEver = -1;
  std::vector<int64_t> added;
  std::map<int64_t, std::string> notices;
  // Once a second, so not by a look at all players: the condition is that of the index.
  for (const List& row : _database.run(
           R"(SELECT id, json_extract(columns, '$.banned_until'),
                     json_extract(columns, '$.ban_reason')
              FROM rows INDEXED BY bans WHERE object = 'user' AND rowSet = 'personal'
              AND json_extract(columns, '$.banned_until') <> 0)")) {
    const int64_t user = *row[0].toLong(), until = row[1].toLong().value_or(forEver);
    if (until != forEver && until <= World::Now()) continue;
    notices[user] = Json::Write(Map{{"user_banned", until}, {"ban_reason", row[2].text()}});
    if (!_notices.contains(user)) added.push_back(user);
  }
  _notices = std::move(notices);
  return added;
}

const std::string* Bans::notice(int64_t user) const {
  const auto found = _notices.find(user);
  return found == _notices.end() ? nullptr : &found->second;
}
}  // namespace backend
