#pragma once
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "backend/Pace.h"
#include "backend/Socket.h"
#include "backend/rooms/HostedRoom.h"
#include "backend/rooms/LobbyFilter.h"

namespace backend {
struct World;

// The rooms in which matches are played. It knows nothing of their rules: it seats players who have signed in, and
// passes their events on. Rooms are kept in memory only. README.md beside this file tells the messages.
class RoomService : public SocketService {
 public:
  explicit RoomService(World& world) : _world(world) {}

  void received(Socket& socket, std::string_view message) override;
  void closed(Socket& socket) override;
  void dropExpiredRooms();
  bool seats(int64_t user, std::string_view roomName) const;

 private:
  struct Room {
    std::string realm;
    std::shared_ptr<HostedRoom> hosted;
  };
  struct Guest {
    Socket* socket = nullptr;
    int64_t user = 0;   // 0 until signed in
    std::string realm;  // application, version and region: rooms of another are not seen
    std::shared_ptr<HostedRoom> room;
    Pace pace;

    void answer(int operation, int returnCode) const;
    void enter(std::shared_ptr<HostedRoom> into, const Value& request, int operation);
    void leave();
  };

  void signIn(Guest& guest, const Value& request);
  std::shared_ptr<HostedRoom> waitingFor(const Guest& guest, std::string_view lobby, const Value& mostMembers,
                                         const LobbyFilter& filter) const;  // the oldest, or none
  void joinRandom(Guest& guest, const Value& request);
  void joinOrCreate(Guest& guest, const Value& request, int operation);
  bool mayCreate(const Guest& guest) const;

  World& _world;
  std::map<Socket*, Guest> _guests;
  std::vector<Room> _rooms;  // the oldest first
};
}  // namespace backend
