#pragma once
#include <functional>
#include <map>
#include <string>

#include "base/Event.h"
#include "base/Global.h"
#include "server/transport/ServerRequest.h"

// Everybody with whom the signed-in player has to do: friends and requests, club members, friends
// of the social network who play too.
class FriendsList {
 public:
  enum class Source { InGame, Alliance, Facebook };
  struct Relation {
    // The first of them that knows the other player, but the social network before the club.
    Source source;
    std::string userId;
  };
  using Relations = std::map<std::string, Relation>;  // by user id

  // Asks the server when its last answer is four minutes old; else it calls back at once.
  static void Get(std::function<void(const Relations& relations)> callback, bool includeInGame,
                  bool includeAlliance, bool includeFacebook);
  static void GetRaw(ServerRequest::Callback callback);  // the server's answer itself
  static void InvalidCache() { _Cache = nullptr; }

 private:
  static bool CacheValid();
  static void AddAlliance(Relations& relations);
  static void AddFacebook(Relations& relations);
  static void AddInGame(Relations& relations);

  static inline Global<Held<ServerRequest>> _Cache;
  static inline Global<int64_t> _CacheTime{0};
  // Whoever waits for the answer under way.
  static inline Global<Event<const Held<ServerRequest>&>> _Synced;
  static inline Global<bool> _FirstCacheUpdate{true};
};
