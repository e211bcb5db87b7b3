#pragma once
#include <string>

#include "base/Value.h"

// The rows of a leaderboard in which the player stands twice: with the old score and with the new
// one. When nobody lies between the two, they are one row.
struct Climb {
  Climb() = default;
  // scores: maps with "objectid", "rank" and "delta", the points.
  Climb(const List& scores, float myPreviousScore, float myNewScore, const std::string& myUserId,
        const std::string& myName);

  bool noChange() const { return oldPlace == newPlace; }

  List rows;                          // the best first, each with its "rank", and with "me"
  size_t oldPlace = 0, newPlace = 0;  // among the rows
  int myOldRank = 0, myNewRank = 0;
};
