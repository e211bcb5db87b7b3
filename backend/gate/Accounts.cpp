/*
 * Signs clients in and finds the player behind a session token. signIn looks up each identity,
 * chooses or makes the player, ties identities without an owner to him and opens a session, whose
 * token user later leads back to him. Ids, proofs and tokens are hashed before they are stored or
 * compared, so the plain token goes only into the reply. signIn opens no transaction of its own:
 * the caller's decides whether its rows stay.
 */
#include "backend/gate/Accounts.h"

#include <algorithm>

#include "backend/World.h"
#include "backend/store/Rows.h"
#include "backend/store/Samples.h"
#include "base/Json.h"

namespace backend {
namespace {
constexpr int64_t FirstPlayer = 1000;  // below are computer players and people of the tutorials
// Both lie below every player's id, so a test for more than 0 tells a proven owner from either.
constexpr int64_t Nobody = 0, Impostor = -1;
constexpr int64_t SessionLife = 30 * 86400, SessionsKept = 20;  // of each player
constexpr int64_t IdentitiesKept = 50;                          // of each player on each platform
constexpr std::string_view Platforms[] = {"Facebook",   "GameCenter", "GooglePlayGameServices",
                                          "Kongregate", "Apple",      "DeviceID"};

// A member that fails here is passed over by signIn and does not spoil the others.
bool isIdentity(std::string_view platform, const Value& member) {
  if (!std::ranges::count(Platforms, platform)) return false;
  auto sound = [](std::string_view text) { return !text.empty() && text.size() <= 4096; };
  return member["isLoggedIn"].toLong() == 1 && sound(member["userId"].text()) &&
         sound(member["authKey"].text());
}
}  // namespace

// What is overwritten must not stay in the file either, or in the copies of it.
void Accounts::HideIdentities(Database& database) {
  // The old column name tells that the ids are still plain. Hashing them twice would make them
  // match nothing, so the renaming below belongs to the same transaction.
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
  // This pass only reads. A wrong proof gives Impostor, which neither chooses a player nor counts
  // as fresh, so credentials with nothing but wrong proofs are refused.
  for (auto [platform, identity] : credentials) {
    int64_t found = owner(platform, identity);
    if (user == Nobody && found > 0) user = found;
    fresh = fresh || (found == Nobody && isIdentity(platform, identity));
  }
  // mayMakePlayer comes last because asking may use up an allowance: it is asked only when a
  // player would really be made.
  if (user == Nobody && (!fresh || !mayMakePlayer())) return {};
  if (user == Nobody) user = makePlayer();

  Map platforms;
  for (auto [platform, identity] : credentials) {
    if (!isIdentity(platform, identity)) continue;
    // An identity that has an owner already keeps him and its first proof.
    _world.database.run("INSERT OR IGNORE INTO accounts VALUES (?, ?, ?, ?)",
                        {platform, Secret::Hash(identity["userId"].text()),
                         Secret::Hash(identity["authKey"].text()), user});
    // Some browsers are another device each time.
    _world.database.run(R"(DELETE FROM accounts WHERE rowid IN
                           (SELECT rowid FROM accounts WHERE user = ? AND platform = ?
                            ORDER BY rowid DESC LIMIT -1 OFFSET ?))",
                        {user, platform, IdentitiesKept});
    // The owner is looked up again after the insertion: "cross" is an identity that belongs to
    // another player or came with a wrong proof.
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
  // Without any user the maximum is null and counts as 0. A highest id of 40 gives 1000, one of
  // 1207 gives 1208.
  const int64_t user = std::max(last.toLong().value_or(0) + 1, FirstPlayer);
  Samples::MakePlayer(_world, user);
  return user;
}

std::string Accounts::openSession(int64_t user) {
  std::string token = Secret::Make(32);
  _world.database.run("DELETE FROM sessions WHERE used < ?", {World::Now() - SessionLife});
  _world.database.run("INSERT INTO sessions (token, user, used) VALUES (?, ?, ?)",
                      {Secret::Hash(token), user, World::Now()});
  // LIMIT -1 means no limit in SQLite, so all but the 20 sessions used last are deleted. The rowid
  // decides between those of the same second.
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
  // The time is renewed only when it is more than an hour old, so that most requests need no
  // write. Beside a life of 30 days that hour hardly counts.
  if (found[0][1].toLong() < World::Now() - 3600) {
    _world.database.run("UPDATE sessions SET used = ? WHERE token = ?",
                        {World::Now(), Secret::Hash(token)});
  }
  return *found[0][0].toLong();
}
}  // namespace backend
