#include "backend/gate/Accounts.h"

#include <algorithm>

#include "backend/World.h"
#include "backend/store/Rows.h"
#include "backend/store/Samples.h"
#include "base/Json.h"

namespace backend {
namespace {
constexpr int64_t FirstPlayer = 1000;  // below are computer players and people of the tutorials
constexpr int64_t Nobody = 0, Impostor = -1;
constexpr int64_t SessionLife = 30 * 86400, SessionsKept = 20;  // of each player
constexpr int64_t IdentitiesKept = 50;                          // of each player on each platform
// Of all his devices together: one may ask again after an evening that he has played on another.
// A large reply takes the place of many.
constexpr int64_t RepliesKept = 300, ReplyBytesKept = 1 << 20;
constexpr int64_t AllReplyBytesKept = 32 << 20, UsualReply = 64 << 10;
constexpr std::string_view Platforms[] = {"Facebook",   "GameCenter", "GooglePlayGameServices",
                                          "Kongregate", "Apple",      "DeviceID"};

bool isIdentity(std::string_view platform, const Value& member) {
  if (!std::ranges::count(Platforms, platform)) return false;
  auto sound = [](std::string_view text) { return !text.empty() && text.size() <= 4096; };
  return member["isLoggedIn"].toLong() == 1 && sound(member["userId"].text()) &&
         sound(member["authKey"].text());
}
}  // namespace

Accounts::Accounts(World& world) : _world(world) {
  for (const List& his : _world.database.run(
           "SELECT user, count(*), coalesce(sum(size), 0) FROM lastReplies GROUP BY user"))
    _bytesKept += (_kept[*his[0].toLong()] = {*his[1].toLong(), *his[2].toLong()}).bytes;
}

// What is overwritten must not stay in the file either, or in the copies of it.
void Accounts::HideIdentities(Database& database) {
  if (database.run("SELECT 1 FROM pragma_table_info('accounts') WHERE name = 'foreignId'").empty())
    return;
  database.run("PRAGMA secure_delete = ON");
  Transaction transaction(database);
  for (const List& row : database.run("SELECT rowid, foreignId FROM accounts"))
    database.run("UPDATE OR REPLACE accounts SET foreignId = ? WHERE rowid = ?",
                 {Secret::Hash(row[1].text()), row[0]});
  database.run("ALTER TABLE accounts RENAME COLUMN foreignId TO identity");
  transaction.keep();
}

Map Accounts::signIn(const Map& credentials, const std::function<bool()>& mayMakePlayer) {
  int64_t user = Nobody;
  bool fresh = false;
  for (auto [platform, identity] : credentials) {
    int64_t found = owner(platform, identity);
    if (user == Nobody && found > 0) user = found;
    fresh = fresh || (found == Nobody && isIdentity(platform, identity));
  }
  if (user == Nobody && (!fresh || !mayMakePlayer())) return {};
  if (user == Nobody) user = makePlayer();

  Map platforms;
  for (auto [platform, identity] : credentials) {
    if (!isIdentity(platform, identity)) continue;
    _world.database.run("INSERT OR IGNORE INTO accounts VALUES (?, ?, ?, ?)",
                        {platform, Secret::Hash(identity["userId"].text()),
                         Secret::Hash(identity["authKey"].text()), user});
    // Some browsers are another device each time.
    _world.database.run(R"(DELETE FROM accounts WHERE rowid IN
                           (SELECT rowid FROM accounts WHERE user = ? AND platform = ?
                            ORDER BY rowid DESC LIMIT -1 OFFSET ?))",
                        {user, platform, IdentitiesKept});
    platforms.set(platform,
                  Map{{"foreignId", identity["userId"]},
                      {"foreignAuth", identity["authKey"]},
                      {"state", owner(platform, identity) == user ? "connected" : "cross"}});
  }
  return {{"userId", user}, {"auth", openSession(user)}, {"platforms", std::move(platforms)}};
}

// The player behind an identity, Nobody as long as it has none, Impostor when the proof is wrong.
// No platform can be asked from here, so the right proof is the one that came when the identity was
// first seen.
int64_t Accounts::owner(std::string_view platform, const Value& identity) {
  if (!isIdentity(platform, identity)) return Nobody;
  auto found =
      _world.database.run("SELECT user, proof FROM accounts WHERE platform = ? AND identity = ?",
                          {platform, Secret::Hash(identity["userId"].text())});
  if (found.empty()) return Nobody;
  const bool proven = found[0][1].text() == Secret::Hash(identity["authKey"].text());
  return proven ? *found[0][0].toLong() : Impostor;
}

int64_t Accounts::makePlayer() {
  const Value last = _world.database.run("SELECT max(id) FROM rows WHERE object = 'user'")[0][0];
  const int64_t user = std::max(last.toLong().value_or(0) + 1, FirstPlayer);
  Samples::MakePlayer(_world, user);
  return user;
}

std::string Accounts::openSession(int64_t user) {
  std::string token = Secret::Make(32);
  _world.database.run("DELETE FROM sessions WHERE used < ?", {World::Now() - SessionLife});
  _world.database.run("INSERT INTO sessions (token, user, used) VALUES (?, ?, ?)",
                      {Secret::Hash(token), user, World::Now()});
  _world.database.run(R"(DELETE FROM sessions WHERE rowid IN
                         (SELECT rowid FROM sessions WHERE user = ?
                          ORDER BY used DESC, rowid DESC LIMIT -1 OFFSET ?))",
                      {user, SessionsKept});
  return token;
}

int64_t Accounts::user(std::string_view token) {
  if (token.empty()) return 0;
  auto found =
      _world.database.run("SELECT user, used FROM sessions WHERE token = ?", {Secret::Hash(token)});
  if (found.empty()) return 0;
  if (found[0][1].toLong() < World::Now() - 3600) {
    _world.database.run("UPDATE sessions SET used = ? WHERE token = ?",
                        {World::Now(), Secret::Hash(token)});
  }
  return *found[0][0].toLong();
}

void Accounts::remember(int64_t user, std::string_view requestId, const std::string& reply) {
  if (!user || requestId.empty()) return;
  const int64_t size = std::ssize(reply);
  _world.database.run(
      "INSERT INTO lastReplies (user, request, time, reply, size) VALUES (?, ?, ?, ?, ?)",
      {user, requestId, World::Now(), reply, size});
  keepReplies(user, std::clamp<int64_t>(ReplyBytesKept / size, 1, RepliesKept));
  // Together they have so much room. Who has most loses the older half of his, or one guest could
  // make the others' go. A usual one hardly counts while it is his only one: it may be on its way.
  auto spare = [](const auto& entry) {
    const auto [count, bytes] = entry.second;
    return std::pair(bytes - std::min(bytes / count, UsualReply), bytes);
  };
  while (_bytesKept > AllReplyBytesKept) {
    const auto& [most, his] = *std::ranges::max_element(_kept, {}, spare);
    keepReplies(most, his.count / 2);
  }
}

void Accounts::keepReplies(int64_t user, int64_t latest) {
  _world.database.run(R"(DELETE FROM lastReplies WHERE rowid IN
                         (SELECT rowid FROM lastReplies WHERE user = ?
                          ORDER BY rowid DESC LIMIT -1 OFFSET ?))",
                      {user, latest});
  const List left = _world.database.run(
      "SELECT count(*), coalesce(sum(size), 0) FROM lastReplies WHERE user = ?", {user})[0];
  const Replies now{*left[0].toLong(), *left[1].toLong()};
  _bytesKept += now.bytes - std::exchange(_kept[user], now).bytes;
  if (!now.count) _kept.erase(user);
}

void Accounts::forgetReplies() {
  constexpr int64_t patience = 86400;  // of a player whose app goes on asking
  _world.database.run("DELETE FROM lastReplies WHERE time < ?", {World::Now() - patience});
}

Map Accounts::replyTo(int64_t user, std::string_view requestId) {
  auto found = _world.database.run("SELECT reply FROM lastReplies WHERE user = ? AND request = ?",
                                   {user, requestId});
  return found.empty() ? Map() : Json::Read(found[0][0].text()).value().map();
}
}  // namespace backend
