#include "backend/rooms/HostedRoom.h"

#include <algorithm>

#include "backend/Socket.h"
#include "base/Clock.h"
#include "base/Json.h"
#include "base/RoomCodes.h"

namespace backend {
namespace {
constexpr int LongestEmptyLife = 600000;  // milliseconds
// The cache travels in one message, of which clients take a megabyte. Each seat has its own share, so that nobody can
// silence the other; a long match needs a fifth of it.
constexpr size_t LargestCache = 1000000, LargestEvent = 4096;
}  // namespace

HostedRoom::HostedRoom(std::string name, std::string lobby, const Value& options)
    : name(std::move(name)),
      lobby(std::move(lobby)),
      lobbyProperties(options["lobbyProperties"].map()),
      seats(std::clamp(options["mostMembers"].toInt().value_or(0), 1, MostMembers)) {
  change(options);
}

void HostedRoom::change(const Value& options) {
  _open = options["open"] == true;
  _visible = options["visible"] == true;
  _emptyLife = std::clamp(options["emptyLife"].toInt().value_or(0), 0, LongestEmptyLife) / 1000.0;
}

bool HostedRoom::has(int64_t user) const { return std::ranges::count(_members, user, &Member::user); }

int HostedRoom::refusal() const {
  if (!_open) return RoomReturn::Closed;
  return int(_members.size()) < seats ? RoomReturn::Ok : RoomReturn::Full;
}

bool HostedRoom::expired() const { return !_master && Clock::App().utc >= _leftAt + _emptyLife; }

void HostedRoom::enter(int64_t user, Socket& socket, Map properties, int operation) {
  if (!has(user)) _members.push_back({int(_members.size()) + 1, user, std::move(properties)});
  Member& member = *std::ranges::find(_members, user, &Member::user);
  if (Socket* old = std::exchange(member.socket, &socket)) {
    old->send(Json::Write(Map{{"replaced", true}}));
    old->close();
  }
  if (!_master) _master = member.number;

  std::string answer = Json::Write(Map{{"op", operation},
                                       {"return", int(RoomReturn::Ok)},
                                       {"room", summary()},
                                       {"me", member.number},
                                       {"confirmed", member.raised}});
  answer.insert(answer.size() - 1, ",\"events\":[" + _cache + "]");
  socket.send(std::move(answer));
  tellOthers(member, RoomNotice::MemberJoined);
}

void HostedRoom::leave(const Socket& socket) {
  Member* member = memberAt(socket);
  if (!member) return;
  member->socket = nullptr;
  _leftAt = Clock::App().utc;
  if (_master == member->number) {
    auto next = std::ranges::find_if(_members, [](const Member& other) { return other.socket; });
    _master = next == _members.end() ? 0 : next->number;
  }
  tellOthers(*member, RoomNotice::MemberLeft);
}

void HostedRoom::raise(const Socket& socket, const Value& event) {
  Member* sender = memberAt(socket);
  int64_t number = event["number"].toLong().value_or(0);
  if (!sender || number <= sender->raised) return;
  sender->raised = number;

  int code = event["code"].toInt().value_or(-1);
  std::string text = Json::Write(List{code, sender->number, event["data"]});
  bool fits = text.size() <= LargestEvent && sender->cachedBytes + text.size() < LargestCache / size_t(seats);
  bool taken = fits && code >= 0 && code < RoomNotice::First;
  std::string events = "\"events\":[" + text + "]";
  if (taken) {
    _cache += _cache.empty() ? text : "," + text;
    sender->cachedBytes += text.size() + 1;
    for (const Member& member : _members)
      if (member.socket && &member != sender) member.socket->send("{" + events + "}");
  }
  bool echo = taken && event["toAll"] == true;
  sender->socket->send("{\"confirmed\":" + std::to_string(number) + (echo ? "," + events : "") + "}");
}

HostedRoom::Member* HostedRoom::memberAt(const Socket& socket) {
  auto found = std::ranges::find(_members, &socket, &Member::socket);
  return found == _members.end() ? nullptr : &*found;
}

Map HostedRoom::summary() const {
  List members;
  for (const Member& member : _members) {
    members.push_back(Map{{"number", member.number},
                          {"user", std::to_string(member.user)},
                          {"inactive", !member.socket},
                          {"properties", member.properties}});
  }
  return {{"name", name}, {"master", _master}, {"members", std::move(members)}};
}

void HostedRoom::tellOthers(const Member& about, int notice) {
  std::string text =
      Json::Write(Map{{"room", summary()}, {"events", List{Value(List{notice, about.number, nullptr})}}});
  for (const Member& member : _members)
    if (member.socket && &member != &about) member.socket->send(text);
}
}  // namespace backend
