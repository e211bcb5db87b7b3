/*
 * Wires the services to one another: the rooms answer the channel's and the world's questions
 * through callbacks, the socket services are filed by path, and the recurring work is listed with
 * its intervals. The callbacks keep `this`, so a Services has to stay where it was built. A copy
 * would still call into the first one.
 */
#include "backend/Services.h"

#include "backend/club_board/SharedBoard.h"
#include "backend/people/Presence.h"
#include "backend/store/Samples.h"

namespace backend {
Services::Services(const std::string& address) : world(address) {
  channel.playsIn = [this](int64_t user, std::string_view match) {
    return rooms.seats(user, match);
  };
  // Replaces the world's defaults, which answer that there is no match and no room.
  world.match = [this](int64_t user, std::string_view room) { return rooms.match(user, room); };
  world.surrender = [this](int64_t user, std::string_view room) {
    return rooms.surrender(user, room);
  };
  sockets = {
      {"/socket", &channel},
      {"/rooms", &rooms},
  };
  // Goes through all bans on each run and keeps no note of who was shown out before.
  auto shutOut = [this] {
    for (const int64_t user : world.bans.read())
      for (const auto& [path, service] : sockets) service->showOut(user);
  };
  regulars = {
      {1, shutOut},
      {60, [this] { Presence::MoveInhabitants(world); }},
      {60, [this] { SharedBoard::MoveInhabitants(world); }},
      {86400, [this] { Samples::MoveInhabitants(world); }},
      {1, [this] { channel.notePresence(); }},
      {1, [this] { channel.waveBack(); }},
      {3600, [this] { world.correctTimes(); }},
      {3600, [this] { channel.forgetMatches(); }},
      {1, [this] { rooms.dropExpiredRooms(); }},
      {0.1, [this] { rooms.confirmEvents(); }},
      {60, [this] { world.replies.forgetOld(); }},
      {1, [this] { copies.goOn(); }},
      {5, [this] { world.aside([this] { world.database.tidyUp(); }, [] {}); }},
  };
  world.keys.publish(address);
}
}  // namespace backend
