#include "backend/people/Bond.h"

#include "backend/store/Rows.h"

namespace backend {
Bond bondBetween(Rows& rows, int64_t user, int64_t other) {
  const std::string state = rows.row(player(user), "friends", std::to_string(other)).text("state");
  if (state == "Blocked" || state == "Blockee") return Bond::Blocked;
  const int64_t club = rows.row(player(user), "users").whole("alliance");
  const bool together = club && club == rows.row(player(other), "users").whole("alliance");
  return state == "Friend" || together ? Bond::Known : Bond::Strangers;
}
}  // namespace backend
