#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "base/Value.h"

namespace backend {
class Database;
struct World;

// Who is who: platform identities lead to players, session tokens to the player who signed in.
// All of them are stored as digests only: the id of a guest also proves that he is it.
class Accounts {
 public:
  explicit Accounts(World& world) : _world(world) {}

  // Those of older files, which told the ids themselves.
  static void HideIdentities(Database& database);

  // The reply to the credentials of a client, whose first known identity decides; nobody known
  // makes a new player, and identities without a player get this one. A reply without "auth"
  // refuses.
  Map signIn(const Map& credentials, const std::function<bool()>& mayMakePlayer);

  int64_t user(std::string_view token);  // 0 when this is no session

 private:
  int64_t owner(std::string_view platform, const Value& identity);
  int64_t makePlayer();
  std::string openSession(int64_t user);

  World& _world;
};
}  // namespace backend
