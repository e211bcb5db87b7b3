#pragma once

#include <functional>

#include "base/Value.h"
#include "core/root/User.h"
#include "data/Forward.h"
#include "data/rows/OstrandRow.h"
#include "social/people/Refusal.h"

// What another player is to the signed-in one, and the changes that several views offer. All of
// them tell of a refusal and answer in any case; what holds then is what With() says.
struct Relation {
  static constexpr const char *None = "", *Friend = "Friend";
  // The other one has asked; he has yet to answer.
  static constexpr const char *Asked = "Asked", *Pending = "Pending";
  // The player has blocked the other one, or has been blocked by him.
  static constexpr const char *Blocked = "Blocked", *Blockee = "Blockee";

  static std::string Of(const OstrandRow& row);  // of "friends"; one without a state is no relation
  static std::string With(const std::string& userId);

  static void Ask(const std::string& userId, Action answered);
  enum class Reply { Accept = 1, Decline, Block };  // to the other one's request
  static void Answer(const std::string& userId, Reply given,
                     std::function<void(bool done)> answered);
  static void Block(const std::string& userId, std::function<void(bool done)> answered);
  // A friendship, a request or a block: Command is FriendListUnfriend and the like.
  template <class Command>
  static void End(const std::string& userId, Action answered) {
    Command(userId, [userId, answered](const Held<ServerRequest>& reply) {
      if (With(userId) != None) toldOfRefusal(reply);  // else the other one was faster
      answered();
    });
  }
};

Held<User> userOf(const Value& id);  // known or not
