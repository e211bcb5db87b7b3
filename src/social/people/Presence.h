#pragma once
#include <cstdint>
#include <map>
#include <string>

#include "base/Global.h"
#include "core/root/User.h"
#include "data/rows/OstrandRow.h"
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

  // What the server heard before he could not be reached does not count.
  static bool Recent(const User& who, int64_t lastHeard, int64_t seconds) {
    const auto missed = _Missed->find(who.id());
    return Recent(lastHeard, seconds) && (missed == _Missed->end() || lastHeard > missed->second);
  }
  static void Missed(User& who) {
    _Missed.get()[who.id()] = ServerTime::Now();
    who.getOrCreateDefaultRow()->set("last_request", 0);
  }

  // Round 0: he plays no match.
  static std::string Whereabouts(bool online, int round) {
    if (!online) return localized("Offline");
    return round <= 0 ? localized("In Lobby") : localized("In Game (Round {0})", {round});
  }

 private:
  static inline Global<std::map<std::string, int64_t>> _Missed;  // when, by player
};
