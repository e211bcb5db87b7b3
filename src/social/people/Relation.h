#pragma once

#include <functional>

#include "base/Value.h"
#include "core/root/User.h"
#include "data/Forward.h"
#include "data/rows/OstrandRow.h"

// What another player is to the signed-in one, and the two changes that several views offer.
struct Relation {
  static constexpr const char *None = "", *Friend = "Friend";
  static constexpr const char *Asked = "Asked", *Pending = "Pending";      // by the other; the other has yet to answer
  static constexpr const char *Blocked = "Blocked", *Blockee = "Blockee";  // the other; by the other

  static std::string Of(const OstrandRow& row);  // of "friends"; one without a state is no relation
  static std::string With(const std::string& userId);

  static void Ask(const std::string& userId, Action answered = {});
  static void Block(const std::string& userId, std::function<void(bool done)> answered);  // tells of a refusal
};

Held<User> userOf(const Value& id);  // known or not
