#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "base/Value.h"

namespace backend {
class Database;
struct World;

// Who is who: platform identities lead to players, session tokens to the player who signed in.
// All of them are stored as digests only: the id of a guest also proves that he is it.
class Accounts {
 public:
  explicit Accounts(World& world);

  // Those of older files, which told the ids themselves.
  static void HideIdentities(Database& database);

  // The reply to the credentials of a client, whose first known identity decides; nobody known
  // makes a new player, and identities without a player get this one. A reply without "auth"
  // refuses.
  Map signIn(const Map& credentials, const std::function<bool()>& mayMakePlayer);

  int64_t user(std::string_view token);  // 0 when this is no session

  // The last replies to requests that changed something are kept. When an id comes again, the
  // client has missed the reply, and carrying the request out twice would charge twice.
  void remember(int64_t user, std::string_view requestId, const std::string& reply);
  Map replyTo(int64_t user, std::string_view requestId);  // empty when there is none
  void forgetReplies();                                   // the old ones

 private:
  int64_t owner(std::string_view platform, const Value& identity);
  int64_t makePlayer();
  std::string openSession(int64_t user);
  void keepReplies(int64_t user, int64_t latest);  // only so many of his

  World& _world;
  struct Replies {
    int64_t count = 0, bytes = 0;
  };
  // By player. What forgetReplies() takes still counts.
  std::unordered_map<int64_t, Replies> _kept;
  int64_t _bytesKept = 0;  // together
};
}  // namespace backend
