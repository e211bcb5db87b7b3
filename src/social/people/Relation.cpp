#include "social/people/Relation.h"

#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/rows/OstrandRow.h"
#include "data/rows/OstrandRowSet.h"
#include "server/commands/ServerBase.h"
#include "server/socket/SocketManager.h"
#include "social/people/Refusal.h"

std::string Relation::Of(const OstrandRow& row) {
  std::string state = row.getString("state");
  return state == "0" ? None : state;
}

std::string Relation::With(const std::string& userId) {
  auto row = Game::Me->getRowSet("friends").get(userId);
  return row ? Of(*row) : None;
}

void Relation::Ask(const std::string& userId, Action answered) {
  ServerBase::FriendListAsk(userId, [userId, answered](const auto& reply) {
    if (reply->code() == 1) SocketManager::P2PSendMessage(userId, "FREQ");
    if (answered) answered();
  });
}

void Relation::Block(const std::string& userId, std::function<void(bool done)> answered) {
  ServerBase::FriendListBlock(userId, [answered](const auto& reply) { answered(!toldOfRefusal(reply)); });
}

Held<User> userOf(const Value& id) { return OstrandAuthorityServer::Singleton().get<User>(id); }
