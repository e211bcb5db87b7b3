/*
 * Draws a random room for two players, checks a room that the other device has named, and starts a
 * match in either through shared play settings.
 */
#include "match_screen/challenges/PrivateRoom.h"

#include "base/Digest.h"
#include "base/Log.h"
#include "base/Random.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "match/flow/PlayState.h"

static bool consistsOf(std::string_view text, std::string_view letters, size_t least, size_t most) {
  return text.size() >= least && text.size() <= most &&
         text.find_first_not_of(letters) == text.npos;
}

PrivateRoom PrivateRoom::Make() {
  return {Digest::Md5(Random::Secure(16)), Game::Me->socketRegion()};
}

std::optional<PrivateRoom> PrivateRoom::Read(const Value& name, const Value& region) {
  // An MD5 digest written in hex has exactly 32 digits, so a name with 31, or with a capital
  // letter in it, is refused. A region needs 2 to 8 small letters.
  if (consistsOf(name.text(), "0123456789abcdef", 32, 32) &&
      consistsOf(region.text(), "abcdefghijklmnopqrstuvwxyz", 2, 8))
    return PrivateRoom{std::string(name.text()), std::string(region.text())};
  Log::Warning("Another player named a room that cannot be one");
  return {};
}

bool PrivateRoom::IsFarewell(std::string_view command) {
  return command == Farewell || command == "P2PDecline" || command == "REM_DECLINE";
}

void PrivateRoom::enter(const std::string& friendId) const {
  // PlayState carries the choice into the new scene, so it is filled before the reload is asked
  // for.
  PlayState::Friend = friendId;
  PlayState::RoomName = name;
  PlayState::ForceRegion = region;
  PlayState::IsChallenge = true;
  Game::reloadScene("contextPlay");
}
