#include "backend/gate/Bans.h"

#include "backend/World.h"
#include "base/Json.h"

namespace backend {
namespace {
constexpr int64_t ForEver = -1;

bool isOver(int64_t until) { return until != ForEver && until <= World::Now(); }
}  // namespace

std::vector<int64_t> Bans::read() {
  // It changes when anybody but this server has written.
  const int64_t version = *_database.run("PRAGMA data_version")[0][0].toLong();
  if (version == _version) return {};
  std::vector<int64_t> added;
  std::map<int64_t, Ban> bans;
  // Not by a look at all players: the condition is that of the index.
  for (const List& row : _database.run(
           R"(SELECT id, json_extract(columns, '$.banned_until'),
                     json_extract(columns, '$.ban_reason')
              FROM rows INDEXED BY bans WHERE object = 'user' AND rowSet = 'personal'
              AND json_extract(columns, '$.banned_until') <> 0)")) {
    const int64_t user = *row[0].toLong(), until = row[1].toLong().value_or(ForEver);
    bans[user] = {until, Json::Write(Map{{"user_banned", until}, {"ban_reason", row[2].text()}})};
    if (!isOver(until) && !notice(user)) added.push_back(user);
  }
  _bans = std::move(bans);
  _version = version;
  return added;
}

const std::string* Bans::notice(int64_t user) const {
  const auto found = _bans.find(user);
  return found == _bans.end() || isOver(found->second.until) ? nullptr : &found->second.notice;
}
}  // namespace backend
