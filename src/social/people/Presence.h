#pragma once
#include <cstdint>

#include "data/texts/Localization.h"
#include "server/transport/ServerTime.h"

// Whether another player counts as being there.
struct Presence {
  // Seconds since the server last heard of the player.
  static constexpr int64_t Strict = 120, Lenient = 300;
  // In a club the last of these seconds still counts, among friends it does not.
  static bool Within(int64_t lastHeard, int64_t seconds) {
    return lastHeard >= ServerTime::Now() - seconds;
  }
  static bool Recent(int64_t lastHeard, int64_t seconds) {
    return lastHeard > ServerTime::Now() - seconds;
  }

  // Round 0: he plays no match.
  static std::string Whereabouts(bool online, int round) {
    if (!online) return localized("Offline");
    return round <= 0 ? localized("In Lobby") : localized("In Game (Round {0})", {round});
  }
};
