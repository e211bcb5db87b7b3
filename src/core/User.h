#pragma once
#include <memory>
#include <string>

#include "data/OstrandObject.h"

class Alliance;
class TypeRow;

// A player: the signed-in one or any other. Reads what the server keeps in the player's row.
class User : public OstrandObject {
 public:
  using OstrandObject::OstrandObject;

  std::string name() const;
  std::shared_ptr<Alliance> alliance() const;  // the player's club, or none
  std::string socketRegion() const;            // of the room service; "us" when unset
  std::shared_ptr<TypeRow> eloTier() const;    // the player's league, at least the first
};
