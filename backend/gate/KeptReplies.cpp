#include "backend/gate/KeptReplies.h"

#include <algorithm>
#include <set>

#include "backend/World.h"
#include "base/Digest.h"
#include "base/Json.h"

namespace backend {
namespace {
// Of all his devices together: one may ask again after an evening that he has played on another.
// A large reply takes the place of many.
constexpr int64_t MostOfOnePlayer = 300, MostBytesOfOnePlayer = 1 << 20;
constexpr int64_t MostBytes = 32 << 20, UsualReply = 64 << 10;
}  // namespace

KeptReplies::KeptReplies(Database& database) : _database(database) {
  for (const List& his : _database.run("SELECT user, count(*), coalesce(sum(size), 0), max(rowid) "
                                       "FROM lastReplies GROUP BY user"))
    _bytes +=
        (_shares[*his[0].toLong()] = {*his[1].toLong(), *his[2].toLong(), *his[3].toLong()}).bytes;
}

void KeptReplies::keep(int64_t user, std::string_view requestId, const std::string& reply) {
  if (!user || requestId.empty()) return;
  // When a line comes back, the app asks for much at once. Packed, that is no more than usual.
  constexpr int fast = 1;  // all others wait for it
  const std::string kept = std::ssize(reply) > UsualReply ? Digest::Gzip(reply, fast) : reply;
  const int64_t size = std::ssize(kept);
  _database.run("INSERT INTO lastReplies (user, request, time, reply, size) VALUES (?, ?, ?, ?, ?)",
                {user, requestId, World::Now(), kept, size});
  keepLatest(user, std::clamp<int64_t>(MostBytesOfOnePlayer / size, 1, MostOfOnePlayer));
  // Together they have so much room. Who has most loses the older half of his, or one guest could
  // make the others' go. A usual one does not count while it is his only one: it may be on its way.
  // When nobody has more than that, what is large and old goes.
  auto spare = [newest = _shares[user].latest](const auto& entry) {
    const auto [count, bytes, latest] = entry.second;
    return std::pair(bytes - std::min(bytes / count, UsualReply), bytes * (newest - latest));
  };
  while (_bytes > MostBytes) {
    const auto& [most, his] = *std::ranges::max_element(_shares, {}, spare);
    keepLatest(most, his.count / 2);
  }
}

void KeptReplies::keepLatest(int64_t user, int64_t most) {
  _database.run(R"(DELETE FROM lastReplies WHERE rowid IN
                   (SELECT rowid FROM lastReplies WHERE user = ?
                    ORDER BY rowid DESC LIMIT -1 OFFSET ?))",
                {user, most});
  _database.mirror([this, user] { recount(user); });
}

void KeptReplies::recount(int64_t user) {
  const List stored = _database.run(
      "SELECT count(*), coalesce(sum(size), 0), max(rowid) FROM lastReplies WHERE user = ?",
      {user})[0];
  const Share now{*stored[0].toLong(), *stored[1].toLong(), stored[2].toLong().value_or(0)};
  _bytes += now.bytes - std::exchange(_shares[user], now).bytes;
  if (!now.count) _shares.erase(user);
}

void KeptReplies::forgetOld() {
  constexpr int64_t patience = 86400;  // of a player whose app goes on asking
  std::set<int64_t> users;
  for (const List& gone : _database.run("DELETE FROM lastReplies WHERE time < ? RETURNING user",
                                        {World::Now() - patience}))
    users.insert(*gone[0].toLong());
  for (const int64_t user : users) recount(user);
}

Map KeptReplies::find(int64_t user, std::string_view requestId) const {
  const auto found = _database.run("SELECT reply FROM lastReplies WHERE user = ? AND request = ?",
                                   {user, requestId});
  if (found.empty()) return {};
  const std::string kept(found[0][0].text());
  return Json::Read(Digest::FromGzip(kept).value_or(kept)).value().map();
}
}  // namespace backend
