#pragma once
#include <string>

#include "base/Currency.h"
#include "data/authorities/OstrandAuthority.h"

class Alliance;

// A player: the signed-in one or any other. Reads what the server keeps in the player's row.
class User : public OstrandObject {
 public:
  static constexpr const char* ObjectType = "user";
  using OstrandObject::OstrandObject;

  std::string name() const;
  // The player's club, or none; stands with the clubs, in Alliance.cpp.
  Held<Alliance> alliance() const;
  std::string socketRegion() const;            // of the room service; "us" when unset
  Held<TypeRow> eloTier() const;               // the player's league, at least the first
  int amountOf(int currency) const;            // 0 before he has had any
  int statistic(std::string_view name) const;  // how often he has done it: "wins", "plays"

 private:
  static inline const ObjectClass<User> _class;
};
