#pragma once
#include <map>
#include <memory>
#include <string>

#include "base/Event.h"
#include "base/RoomCodes.h"
#include "services/rooms/RoomValue.h"

struct RoomEvent {
  uint8_t code = 0;
  RoomValue data;
  // The number of the member that raised it, or that a notice is about: the service vouches for it.
  int sender = 0;
};

struct RoomMember {
  int number = 0;  // from 1, in the order of first entry; it never changes
  bool isMine = false;
  std::string userId;
  bool inactive = false;  // away, but may come back
  // His latest absence in the server's time; awayUntil is 0 while it lasts.
  int64_t awaySince = 0, awayUntil = 0;
  std::map<std::string, std::string> properties;
};

struct Room {
  // A member stays at its address for as long as the client lives, and is kept up to date also
  // across a rejoin.
  using Members = std::map<int, std::shared_ptr<const RoomMember>>;

  std::string name;
  Members members;  // by number
  int master = 0;   // the number of the member that decides for all; it moves on when that one goes
};

// Members that leave stay inactive without limit, and events are kept for as long as the room.
struct RoomOptions {
  int mostMembers = 2;
  bool visible = false;  // to those who search its lobby
  bool open = true;      // to new members
  int emptyLife = 0;     // milliseconds for which it outlives its last active member
  std::map<std::string, int> lobbyProperties;
  // A filter: when a room of the lobby fits it, that is joined and none is made.
  std::string unlessFound = "";
};

// One device's line to the service in whose rooms matches are played. Operations tell whether they
// could be sent; their answers, and everything else that happens, are raised inside service().
class RoomClient {
 public:
  enum class State { Connecting = 1, Connected = 4, Joined = 9, Disconnected = 14 };
  enum class Receivers { All, Others };
  static constexpr const char* DefaultLobby = "";

  struct Login {
    std::string address;
    // Rooms are seen only within the same application, version and region.
    std::string appId, appVersion;
    std::string userId, secret;  // the session with the game server; never log it
  };
  static std::shared_ptr<RoomClient> Make(Login login);
  virtual ~RoomClient() = default;

  Event<int, int> onOperationResponse;  // a RoomOperation, a RoomReturn
  Event<State> onStateChanged;
  // All members get the events of a room in one order. Who enters gets all that it has had so far,
  // right after the answer and within the same call of service().
  Event<const RoomEvent&> onEvent;
  // An own event that the room has not taken: nobody hears of it. It refuses what would end the
  // other's turn or match too early, and what is too large.
  Event<const RoomEvent&> onEventRefused;

  virtual void service() = 0;  // once per frame

  // An attempt that has started always ends in an answer to Authenticate.
  virtual bool connect(const std::string& region) = 0;
  virtual void renewSecret(std::string secret) = 0;  // for the next connect()
  virtual void disconnect() = 0;
  virtual bool connected() const = 0;
  // For rooms entered later.
  virtual void setMemberProperty(const std::string& name, const std::string& value) = 0;

  virtual bool joinLobby(const std::string& lobby) = 0;
  // The oldest room of that size with a free seat and somebody waiting. The filter reads "NAME
  // BETWEEN 1 AND 5".
  virtual bool joinRandom(const std::string& lobby, const std::string& filter, int mostMembers) = 0;
  virtual bool createRoom(const std::string& name, const RoomOptions& options,
                          const std::string& lobby, bool joinIfExists) = 0;
  virtual bool rejoinRoom(const std::string& name) = 0;
  virtual bool leaveRoom() = 0;  // the member stays, inactive
  virtual const Room* currentRoom() const = 0;
  virtual bool changeRoom(bool open, bool visible, int emptyLife) = 0;

  // Reliable: what the service has not confirmed when the line breaks is sent again after the
  // rejoin, and arrives once.
  virtual void raiseEvent(uint8_t code, const RoomValue& data, Receivers receivers) = 0;
};
