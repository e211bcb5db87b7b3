/*
 * Keeps the server's last friend list and merges it with the player's own rows into one map by
 * user id. Get goes through GetRaw, which answers from the cache or lets the caller wait on
 * _Synced, and then the Add functions fill the map. Cache, time and waiters are static, so all
 * callers share them.
 */
#include "social/friends/FriendsList.h"

#include "core/root/Game.h"
#include "core/root/User.h"
#include "server/commands/ServerBase.h"
#include "server/sign_in/Authentications.h"
#include "server/transport/ServerTime.h"
#include "social/clubs/Alliance.h"
#include "social/network/FacebookFriendsList.h"
#include "social/people/Relation.h"

// An answer stored at second 1000 still counts at 1239, but no longer at 1240, when 1000 > 1000
// fails.
bool FriendsList::CacheValid() {
  constexpr int64_t freshFor = 240;  // seconds
  return _Cache && _CacheTime > ServerTime::Now() - freshFor;
}

// Whoever asks while an answer is under way gets that one. A refusal is not kept.
void FriendsList::GetRaw(ServerRequest::Callback callback) {
  if (CacheValid()) return callback(_Cache);
  // The exchange yields true once, so the listener that drops the cache is registered a single
  // time, on the first call that finds no fresh answer.
  if (std::exchange(_FirstCacheUpdate.get(), false))
    ServerBase::OnAfterGetMe->listen(nullptr, InvalidCache);
  // Must be read before listen: afterwards the caller's own entry would count and no request would
  // go out.
  bool underWay = _Synced->any();
  _Synced->listen(nullptr, std::move(callback));
  if (underWay) return;
  ServerBase::FriendListSync([](const Held<ServerRequest>& request) {
    if (request->code() == 1) {
      _Cache = request;
      _CacheTime = ServerTime::Now();
    }
    // Waiters get a refusal too, so they don't wait for ever. Clearing them lets the next caller
    // start a new request.
    _Synced.get()(request);
    _Synced->clear();
  });
}

void FriendsList::Get(std::function<void(const Relations&)> callback, bool includeInGame,
                      bool includeAlliance, bool includeFacebook) {
  // Everything is captured by copy, as this may run after Get has returned. Later steps overwrite
  // earlier ones under the same id: a club member who is also a friend in the game ends as InGame.
  auto gather = [=] {
    Relations relations;
    if (includeAlliance) AddAlliance(relations);
    if (includeFacebook) AddFacebook(relations);
    if (includeInGame) AddInGame(relations);
    relations.erase(Game::Me->id());
    callback(relations);
  };
  GetRaw([=](const auto&) {
    auto club = includeAlliance ? Game::Me->alliance() : nullptr;
    const bool membersAreUnknown = club && club->getRowSet("alliances").count() == 0;
    if (membersAreUnknown)
      ServerBase::AllianceSync([gather](const auto&) { gather(); });
    else
      gather();
  });
}

void FriendsList::AddAlliance(Relations& relations) {
  auto club = Game::Me->alliance();
  if (!club) return;
  for (OstrandRow& member : club->getRowSet("members")) {
    std::string id = member.getString("userid");
    relations[id] = {Source::Alliance, id};
  }
}

void FriendsList::AddFacebook(Relations& relations) {
  const bool allowed = PublishingEngine::AuthenticationFacebook::Connected &&
                       FacebookFriendsList::HasFriendlistPermissions();
  // After a refusal there may be no cache; then just the network's friends are left out.
  if (!allowed || !_Cache) return;
  for (const Value& player : _Cache->field("fb_friends").list()) {
    std::string id = textForm(player);
    relations[id] = {Source::Facebook, id};
  }
}

void FriendsList::AddInGame(Relations& relations) {
  for (OstrandRow& row : Game::Me->getRowSet("friends")) {
    std::string id = row.getString("userid");
    // The leading :: is needed, because inside this class Relation means the nested struct.
    if (::Relation::Of(row) != ::Relation::None) relations[id] = {Source::InGame, id};
  }
}
