#pragma once
#include <cstdint>

#include "server/transport/ServerTime.h"

// Whether another player counts as being there.
struct Presence {
  static constexpr int64_t Strict = 120, Lenient = 300;  // seconds since the server last heard of the player
  static bool Within(int64_t lastHeard, int64_t seconds) { return lastHeard >= ServerTime::Now() - seconds; }
  static bool Recent(int64_t lastHeard, int64_t seconds) { return lastHeard > ServerTime::Now() - seconds; }

  static std::string Whereabouts(bool online, int round) {
    return !online ? "Offline" : round <= 0 ? "In Lobby" : "In Game (Round " + std::to_string(round) + ")";
  }
};
