#pragma once
#include <optional>
#include <string>

#include "base/Value.h"

// Where two players who have agreed on a match meet. Its name is the only key to it: never log it.
struct PrivateRoom {
  static PrivateRoom Make();                                                       // a new one in the player's region
  static std::optional<PrivateRoom> Read(const Value& name, const Value& region);  // as a peer names it, if well-formed

  // What he says who does not come, or goes again: withdrawn, declined, no rematch.
  static constexpr const char* Farewell = "P2PCancel";
  static bool IsFarewell(std::string_view command);

  void enter(const std::string& friendId) const;  // loads the match with him, which counts as a challenge

  std::string name, region;
};
