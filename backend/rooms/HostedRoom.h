#pragma once
#include <string>
#include <vector>

#include "base/Value.h"

namespace backend {
class Socket;

// One room: its members, who keep their seats when they go, and all its events in the one order that everybody sees.
class HostedRoom {
 public:
  static constexpr int MostMembers = 2;

  HostedRoom(std::string name, std::string lobby, const Value& options);

  const std::string name, lobby;
  const Map lobbyProperties;
  const int seats;

  bool has(int64_t user) const;
  int64_t founder() const { return _members.front().user; }
  int refusal() const;  // of a new member, as a RoomReturn; Ok when there is none
  bool wantsMembers() const { return _visible && _master && !refusal(); }
  bool expired() const;
  void change(const Value& options);  // "open", "visible", "emptyLife"

  // Seats the user and answers the operation, with all events so far. A member that still seems to be there is taken
  // over: its old line has probably died unnoticed.
  void enter(int64_t user, Socket& socket, Map properties, int operation);
  void leave(const Socket& socket);
  void raise(const Socket& socket, const Value& event);

 private:
  struct Member {
    int number;
    int64_t user;
    Map properties;
    Socket* socket = nullptr;  // none: inactive
    int64_t raised = 0;        // members number their events, so that one that is sent again is known
    size_t cachedBytes = 0;
  };

  Member* memberAt(const Socket& socket);
  Map summary() const;
  void tellOthers(const Member& about, int notice);

  bool _open = true, _visible = false;
  double _emptyLife = 0, _leftAt = 0;  // seconds
  int _master = 0;                     // 0 while nobody is there
  std::vector<Member> _members;
  std::string _cache;  // the events as they travel, with commas between
};
}  // namespace backend
