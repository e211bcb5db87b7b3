/*
 * Reads the player's relations from his "friends" rows and sends the commands that change them.
 * After a reply the row is read again, because the same change may have come from elsewhere; a
 * refusal is told only if the row does not already show what was wanted. Block() goes by the reply
 * alone.
 */
#include "social/people/Relation.h"

#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/rows/OstrandRow.h"
#include "data/rows/OstrandRowSet.h"
#include "server/commands/ServerBase.h"
#include "server/socket/SocketManager.h"

std::string Relation::Of(const OstrandRow& row) {
  std::string state = row.getString("state");
  // Text "0" stands for no relation, like a missing row.
  return state == "0" ? None : state;
}

std::string Relation::With(const std::string& userId) {
  auto row = Game::Me->getRowSet("friends").get(userId);
  return row ? Of(*row) : None;
}

void Relation::Ask(const std::string& userId, Action answered) {
  ServerBase::FriendListAsk(userId, [userId, answered](const auto& reply) {
    const std::string now = With(userId);  // Friend: the other one had asked, and this accepts it
    if (reply->code() == 1)
      SocketManager::P2PSendMessage(userId, now == Friend ? "FACC" : "FREQ");
    else if (now != Friend && now != Pending)  // else another device has asked
      toldOfRefusal(reply);
    answered();
  });
}

void Relation::Answer(const std::string& userId, Reply given,
                      std::function<void(bool done)> answered) {
  const bool accepts = given == Reply::Accept;
  // Declining leaves no relation, so a row that is gone counts as done.
  const std::string wanted = accepts ? Friend : given == Reply::Block ? Blocked : None;
  auto heard = [userId, accepts, wanted, answered](const Held<ServerRequest>& reply) {
    // The same answer may have been given on another device, or in another view.
    const bool done = reply->code() == 1 || With(userId) == wanted;
    if (!done)
      toldOfRefusal(reply);
    else if (reply->code() == 1 && accepts)
      SocketManager::P2PSendMessage(userId, "FACC");
    // Comes at once, even during a match, when the message about a refusal may still be waiting.
    answered(done);
  };
  // The number itself is sent, so the values of Reply must stay as they are.
  ServerBase::FriendListReply(userId, int(given), heard);
}

void Relation::Block(const std::string& userId, std::function<void(bool done)> answered) {
  ServerBase::FriendListBlock(userId, [answered](const auto& reply) {
    const bool done = !toldOfRefusal(reply);
    // Queued after the message about a refusal, if there is one.
    showOutcome(*reply, [answered, done] { answered(done); });
  });
}

Held<User> userOf(const Value& id) { return OstrandAuthorityServer::Singleton().get<User>(id); }
