#pragma once
#include <optional>
#include <string>

#include "base/Value.h"

// Where two players who have agreed on a match meet. Its name is the only key to it: never log it.
struct PrivateRoom {
  static PrivateRoom Make();  // a new one in the player's region
  // As a peer names it; none unless it is well-formed.
  static std::optional<PrivateRoom> Read(const Value& name, const Value& region);

  // What he says who does not come, or goes again: withdrawn, declined, no rematch.
  static constexpr const char* Farewell = "P2PCancel";
  static bool IsFarewell(std::string_view command);

  // Loads the match with him, which counts as a challenge.
  void enter(const std::string& friendId) const;

  std::string name, region;
};
