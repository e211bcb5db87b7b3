#include "backend/rooms/RoomService.h"

#include <algorithm>

#include "backend/Accounts.h"
#include "backend/World.h"
#include "base/Json.h"
#include "base/RoomCodes.h"

namespace backend {
namespace {
constexpr size_t MostRooms = 2000, LongestRoomName = 64, LongestRoomRequest = 2048;
constexpr int MostRoomsOfOneFounder = 50, MostSocketsOfOnePlayer = 8, RoomRequestsPerSecond = 200;
}  // namespace

void RoomService::received(Socket& socket, std::string_view message) {
  Value request = Json::Read(message).value_or(Value());
  int operation = request["op"].toInt().value_or(0);
  Guest& guest = _guests[&socket];
  guest.socket = &socket;
  // Events are bounded by their room.
  if (guest.room && operation == RoomOperation::RaiseEvent) return guest.room->raise(socket, request);
  if (message.size() > LongestRoomRequest || !guest.pace.allows(RoomRequestsPerSecond, World::Now()))
    return socket.close();
  if (!guest.user) return operation == RoomOperation::Authenticate ? signIn(guest, request) : socket.close();

  dropExpiredRooms();
  switch (operation) {
    case RoomOperation::JoinLobby:  // there is nothing to keep: each search names its lobby
      return guest.answer(operation, guest.room ? RoomReturn::BadRequest : RoomReturn::Ok);
    case RoomOperation::JoinRandom:
      return joinRandom(guest, request);
    case RoomOperation::Join:
    case RoomOperation::Create:
      return joinOrCreate(guest, request, operation);
    case RoomOperation::SetProperties:
      if (guest.room) guest.room->change(request);
      return;
    case RoomOperation::Leave:
      guest.leave();
      return guest.answer(operation, RoomReturn::Ok);
    default:
      return guest.answer(operation, RoomReturn::BadRequest);
  }
}

void RoomService::closed(Socket& socket) {
  if (auto gone = _guests.extract(&socket)) gone.mapped().leave();
}

void RoomService::dropExpiredRooms() {
  std::erase_if(_rooms, [](const Room& room) { return room.hosted->expired(); });
}

void RoomService::signIn(Guest& guest, const Value& request) {
  int64_t user = Accounts(_world).user(request["secret"].text());
  const bool known = user && request["user"].text() == std::to_string(user);
  auto isHis = [user](const auto& other) { return other.second.user == user; };
  if (!known || std::ranges::count_if(_guests, isHis) >= MostSocketsOfOnePlayer) {
    guest.answer(RoomOperation::Authenticate, known ? RoomReturn::Overloaded : RoomReturn::LoginRefused);
    return guest.socket->close();
  }
  guest.user = user;
  guest.realm = Json::Write(List{request["app"], request["version"], request["region"]});
  guest.answer(RoomOperation::Authenticate, RoomReturn::Ok);
}

std::shared_ptr<HostedRoom> RoomService::waitingFor(const Guest& guest, std::string_view lobby,
                                                    const Value& mostMembers, const LobbyFilter& filter) const {
  auto found = std::ranges::find_if(_rooms, [&](const Room& room) {
    const HostedRoom& hosted = *room.hosted;
    return room.realm == guest.realm && hosted.lobby == lobby && hosted.wantsMembers() && mostMembers == hosted.seats &&
           filter.matches(hosted.lobbyProperties) && !hosted.has(guest.user);
  });
  return found == _rooms.end() ? nullptr : found->hosted;
}

void RoomService::joinRandom(Guest& guest, const Value& request) {
  auto filter = LobbyFilter::Read(request["filter"].text());
  if (!filter || guest.room) return guest.answer(RoomOperation::JoinRandom, RoomReturn::BadRequest);
  auto found = waitingFor(guest, request["lobby"].text(), request["mostMembers"], *filter);
  if (!found) return guest.answer(RoomOperation::JoinRandom, RoomReturn::NoMatch);
  guest.answer(RoomOperation::JoinRandom, RoomReturn::Ok);
  guest.enter(found, request, RoomOperation::Join);
}

// A request with options may found the room or take a free seat in it; one without is a member's that comes back.
void RoomService::joinOrCreate(Guest& guest, const Value& request, int operation) {
  std::string name(request["name"].text());
  if (guest.room || name.empty() || name.size() > LongestRoomName)
    return guest.answer(operation, RoomReturn::BadRequest);
  bool isRejoin = !request["options"].isMap();
  auto found = std::ranges::find_if(
      _rooms, [&](const Room& room) { return room.realm == guest.realm && room.hosted->name == name; });

  if (found == _rooms.end()) {
    if (isRejoin) return guest.answer(operation, RoomReturn::RoomGone);
    if (auto filter = LobbyFilter::Read(request["options"]["unlessFound"].text()))
      if (auto waiting = waitingFor(guest, request["lobby"].text(), request["options"]["mostMembers"], *filter))
        return guest.enter(waiting, request, operation);
    if (!mayCreate(guest)) return guest.answer(operation, RoomReturn::Overloaded);
    auto made = std::make_shared<HostedRoom>(name, std::string(request["lobby"].text()), request["options"]);
    _rooms.push_back({guest.realm, made});
    return guest.enter(made, request, operation);
  }
  if (operation == RoomOperation::Create) return guest.answer(operation, RoomReturn::NameTaken);
  if (!found->hosted->has(guest.user)) {
    if (isRejoin) return guest.answer(operation, RoomReturn::NotAMember);
    if (int refusal = found->hosted->refusal()) return guest.answer(operation, refusal);
  }
  guest.enter(found->hosted, request, operation);
}

// The oldest room of that name counts: anybody can found a namesake in another realm.
bool RoomService::seats(int64_t user, std::string_view roomName) const {
  auto found = std::ranges::find_if(_rooms, [&](const Room& room) { return room.hosted->name == roomName; });
  return found != _rooms.end() && found->hosted->has(user);
}

bool RoomService::mayCreate(const Guest& guest) const {
  auto own = std::ranges::count_if(_rooms, [&](const Room& room) { return room.hosted->founder() == guest.user; });
  return _rooms.size() < MostRooms && own < MostRoomsOfOneFounder;
}

void RoomService::Guest::answer(int operation, int returnCode) const {
  socket->send(Json::Write(Map{{"op", operation}, {"return", returnCode}}));
}

void RoomService::Guest::enter(std::shared_ptr<HostedRoom> into, const Value& request, int operation) {
  Map properties = request["properties"].map();
  properties.set("a", std::to_string(user));  // the other device takes this for who plays, so nobody may choose it
  room = std::move(into);
  room->enter(user, *socket, std::move(properties), operation);
}

void RoomService::Guest::leave() {
  if (room) std::exchange(room, nullptr)->leave(*socket);
}
}  // namespace backend
