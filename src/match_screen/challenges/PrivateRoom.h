#pragma once
#include <optional>
#include <string>

#include "base/Value.h"

// Where two players who have agreed on a match meet. Its name is the only key to it: never log it.
struct PrivateRoom {
  static PrivateRoom Make();                                                       // a new one in the player's region
  static std::optional<PrivateRoom> Read(const Value& name, const Value& region);  // as a peer names it, if well-formed

  void enter() const;  // loads the match, which counts as a challenge

  std::string name, region;
};
