/*
 * Turns the platform identities sent at a sign-in into one player number and a session token, and
 * turns the token back into the player for later requests. signIn() asks owner() about each
 * identity, calls makePlayer() only when none is owned and at least one is new, and ends with
 * openSession(). Keys and tokens are written to the database as hashes, so a token can be looked
 * up but not read back. The last reply that a client may have missed lies in the row of its
 * session and goes with it.
 */
#include "backend/Accounts.h"

#include "backend/Rows.h"
#include "backend/Samples.h"
#include "backend/World.h"
#include "base/Json.h"

namespace backend {
namespace {
constexpr int64_t FirstPlayer = 1000;  // below are computer players and people of the tutorials
// Both are below 1, so that found > 0 means a real player.
constexpr int64_t Nobody = 0, Impostor = -1;
constexpr int64_t SessionLife = 30 * 86400;

bool isIdentity(const Value& member) {
  auto sound = [](std::string_view text) { return !text.empty() && text.size() <= 4096; };
  return member["isLoggedIn"].toLong() == 1 && sound(member["userId"].text()) && sound(member["authKey"].text());
}
}  // namespace

Map Accounts::signIn(const Map& credentials) {
  int64_t user = Nobody;
  bool fresh = false;
  for (auto [platform, identity] : credentials) {
    int64_t found = owner(platform, identity);
    // The first owned identity decides. An impostor counts neither as owned nor as fresh, so a
    // wrong key alone signs nobody in and makes no player.
    if (user == Nobody && found > 0) user = found;
    fresh = fresh || (found == Nobody && isIdentity(identity));
  }
  if (user == Nobody && !fresh) return {};
  if (user == Nobody) user = makePlayer();

  Map platforms;
  for (auto [platform, identity] : credentials) {
    if (!isIdentity(identity)) continue;
    _world.database.run("INSERT OR IGNORE INTO accounts VALUES (?, ?, ?, ?)",
                        {platform, identity["userId"], Secret::Hash(identity["authKey"].text()), user});
    // The owner is asked again after the insert: a new identity now belongs to user, while one
    // that owner() gives to somebody else, or whose key is wrong, is told as cross.
    platforms.set(platform, Map{{"foreignId", identity["userId"]},
                                {"foreignAuth", identity["authKey"]},
                                {"state", owner(platform, identity) == user ? "connected" : "cross"}});
  }
  return {{"userId", user}, {"auth", openSession(user)}, {"platforms", std::move(platforms)}};
}

// The player behind an identity, Nobody as long as it has none, Impostor when the proof is wrong. No platform can be
// asked from here, so the right proof is the one that came when the identity was first seen.
int64_t Accounts::owner(std::string_view platform, const Value& identity) {
  if (!isIdentity(identity)) return Nobody;
  auto found = _world.database.run("SELECT user, proof FROM accounts WHERE platform = ? AND foreignId = ?",
                                   {platform, identity["userId"]});
  if (found.empty()) return Nobody;
  return found[0][1].text() == Secret::Hash(identity["authKey"].text()) ? *found[0][0].toLong() : Impostor;
}

int64_t Accounts::makePlayer() {
  // max() over no rows still gives one row, with NULL, hence the 0. A highest id of 12 leads to
  // 1000, one of 1041 to 1042.
  auto last = _world.database.run("SELECT max(id) FROM rows WHERE object = 'user'")[0][0].toLong().value_or(0);
  int64_t user = std::max(last + 1, FirstPlayer);
  Samples::MakePlayer(_world, user);
  return user;
}

std::string Accounts::openSession(int64_t user) {
  std::string token = Secret::Make(32);
  _world.database.run("DELETE FROM sessions WHERE used < ?", {World::Now() - SessionLife});
  _world.database.run("INSERT INTO sessions (token, user, used) VALUES (?, ?, ?)",
                      {Secret::Hash(token), user, World::Now()});
  return token;
}

int64_t Accounts::user(std::string_view token) {
  if (token.empty()) return 0;
  auto found = _world.database.run("SELECT user, used FROM sessions WHERE token = ?", {Secret::Hash(token)});
  if (found.empty()) return 0;
  // The time is written anew only when it is over an hour old, which saves a write for the
  // requests in between.
  if (found[0][1].toLong() < World::Now() - 3600) {
    _world.database.run("UPDATE sessions SET used = ? WHERE token = ?", {World::Now(), Secret::Hash(token)});
  }
  return *found[0][0].toLong();
}

void Accounts::remember(std::string_view token, std::string_view request, const std::string& reply) {
  _world.database.run("UPDATE sessions SET missedRequest = ?, missedReply = ? WHERE token = ?",
                      {request, reply, Secret::Hash(token)});
}

void Accounts::delivered(std::string_view token) {
  _world.database.run("UPDATE sessions SET missedRequest = NULL, missedReply = NULL WHERE token = ?",
                      {Secret::Hash(token)});
}

Map Accounts::missedReply(std::string_view token, std::string_view request) {
  // After delivered() missedRequest is NULL, which equals nothing in SQL, so no reply is found.
  auto found = _world.database.run("SELECT missedReply FROM sessions WHERE token = ? AND missedRequest = ?",
                                   {Secret::Hash(token), request});
  return found.empty() ? Map() : Json::Read(found[0][0].text()).value().map();
}
}  // namespace backend
