#pragma once
#include <functional>
#include <memory>
#include <string>

#include "core/machines/MonoStateMachine.h"
#include "services/rooms/RoomClient.h"

// Holds this device's client of the room service: connects, enters rooms, and gets back into the
// room when the line breaks. Events of the match go to the SocketQueue.
class RoomConnectionManager : public MonoStateMachine {
  DESCRIBED(RoomConnectionManager, MonoStateMachine)
 public:
  enum class JoinRandomResult { NoRoom, Success, JoinFail };
  using Callback = std::function<void(bool)>;
  // Milliseconds in which those who have all left can come back.
  static constexpr int ClosedRoomLife = 300000;

  Event<int, int> onOperationResponse;  // a RoomOperation, a RoomReturn
  Event<RoomClient::State> onConnectionStatusChanged;
  // Those that are not the match's: a member has joined or left.
  Event<const RoomEvent&> onRoomEvent;
  Event<> onRoomDisconnect;                // the line broke while in a room
  Event<> onRoomRejoined;                  // back in that room; all its events follow once more
  Event<> onRoomLost;                      // that room is no more
  Event<const RoomEvent&> onEventRefused;  // an own one, which the room has not taken

  void connect(Callback callback);  // anew, which leaves any room
  void forceDisconnect();

  // These four are for a connection that is in no room. Otherwise the first two are ignored, the
  // others answer false.
  void joinSpecialLobby(const std::string& lobby, Callback callback);
  // Of the joined lobby.
  void joinRandom(const std::string& filter, std::function<void(JoinRandomResult)> callback);
  void createRoom(Callback callback, const std::string& name, const RoomOptions& options,
                  const std::string& lobby, bool joinIfExists);
  // As the member that this user was there.
  void reconnect(const std::string& name, Callback callback);

  // The member stays, inactive. Nobody can leave a match that has begun: then afterLeave does not
  // run, and the event that began it has come.
  void leaveRoom(Action afterLeave);
  void closeRoom();  // to new members

  // In the room, and awake, for so long that all has come which was sent before. Until then nobody
  // here can say that the other device is silent.
  bool hasCaughtUp() const;
  // The room that could not be rejoined was lost by the server.
  bool matchLost() const { return _matchLost; }
  // Also for who did not listen yet when that was raised.
  bool roomLost() const;

  const std::string& roomName() const { return _roomName; }  // the last one, also without a line
  // Outside a room: none and false.
  const Room::Members* actors() const;
  bool amMaster() const;

  void create() override;
  void frame() override;
  void destroyed() override;

 private:
  class ParentState;
  class Attempting;
  class NotConnected;
  class Connecting;
  class Roomless;
  class JoiningSpecialLobby;
  class InLobby;
  class CreatingRoom;
  class Rejoining;
  class JoinRoom;
  class InRoom;
  class LeavingRoom;
  class Disconnected;
  class RoomLost;

  void makeClient();
  void route(const RoomEvent& event);
  const Room* room() const;
  bool hasSlept() const;

  std::shared_ptr<RoomClient> _client;
  std::string _region, _roomName;
  double _lastFrame = 0, _backSince = 0;  // Clock::real
  bool _matchLost = false;
};
