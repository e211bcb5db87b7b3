#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "base/Global.h"
#include "base/Value.h"
#include "data/Forward.h"
#include "data/rows/Keyed.h"
#include "engine/scene/Component.h"

class WebSocketWrapper;

// The line to the other players: short peer messages and chat rooms, over one websocket for the
// whole run. It opens once the first component of this class is created, needs a signed-in player
// by then, and reconnects by itself.
class SocketManager : public Component {
  DESCRIBED(SocketManager, Component)
 public:
  enum class ConnectionStateType { NotConnected, Connected, Connecting };

  // A message of another player's app. What it says comes from there: show its texts as plain text.
  struct P2PMessage {
    std::string cmd, fromId, fromDomain;
    Map msg;  // the fields of that command
    double time = 0;

    double age() const;       // seconds since it came
    Held<User> from() const;  // the sender
  };
  struct P2PResponse {
    Map reply;
    int sent() const;  // 1: it was delivered
  };
  using SendCallback = std::function<void(const P2PResponse& response)>;

  class ChatRoom;
  struct Quote;  // a line that was said in a room
  enum class MessageType { User, System };

  static inline Global<Event<ConnectionStateType>> OnConnectionStateChanged;
  static inline Global<Event<const Held<ChatRoom>&>> OnChatRoomJoined, OnChatRoomDeparted;
  static inline Global<Event<const P2PMessage&>> OnP2PMessage;

  static ConnectionStateType ConnectionState() { return _State; }
  // By name; empty after a reconnect.
  static const Keyed<ChatRoom>& ChatRooms() { return _ChatRooms; }
  // The last 200, newest first.
  static const std::deque<P2PMessage>& P2PHistory() { return _P2PHistory; }

  // To one player or to several. Lost while there is no connection, and then nothing is called
  // back; only news of words, letters, friends and ranks are sent again with the next one.
  static void P2PSendMessage(const std::string& recipientId, const std::string& cmd, Map msg = {},
                             bool includeSenderDetails = true, SendCallback callback = {});
  static void P2PSendMessage(const std::vector<std::string>& recipientIds, const std::string& cmd,
                             Map msg = {}, bool includeSenderDetails = true,
                             SendCallback callback = {});

  // By row of table "chat_rooms"; a name takes the place of the row's channel. OnChatRoomJoined
  // tells when it is done.
  static void ChatRoomJoin(int typeId, const std::string& channelName = "");
  static void ChatRoomDepart(int typeId, const std::string& channelName = "");
  // Says a line in the joined room of that type, if there is one.
  static void InjectChatMessage(MessageType messageType, int chatRoomType, const std::string& body);

  // Drops the connection; it comes back after a second, and the server then sees the player as he
  // is now.
  static void Close();

  void create() override;

 private:
  struct Seen {  // what the server knows of the player since the last sign-in there
    std::string userId;
    int club = 0;
    std::string name;
    Subscription row;
  };

  static void opened();
  static void authenticate();
  static void closed();
  static void setState(ConnectionStateType state);
  static void renew();
  static void watchUser();
  static void noticeUser();
  static void noticeRow(OstrandRow& row);

  static void received(const std::string& command, const Map& fields);
  static void peerMessage(Map fields);
  static void reply(const Map& fields);
  static void roomJoined(const Map& fields);
  static void said(const Map& fields);
  static void unsaid(const Map& fields);
  static void roomDeparted(const Map& fields);

  static inline Global<std::shared_ptr<WebSocketWrapper>> _Socket;
  static inline Global<ConnectionStateType> _State{ConnectionStateType::NotConnected};
  static inline Global<int> _Connection{0};  // counts them, so that late answers are told apart
  static inline Global<Seen> _Seen;
  static inline Global<bool> _IsBanned{false};  // the server would only hang up
  static inline Global<int> _Sequence{0};       // number of the next peer message
  static inline Global<std::map<int, SendCallback>> _Callbacks;
  static inline Global<std::map<int, Map>> _Unanswered;  // news that may not have arrived
  static inline Global<std::deque<P2PMessage>> _P2PHistory;
  static inline Global<Keyed<ChatRoom>> _ChatRooms;
};

struct SocketManager::Quote {
  Ref<ChatRoom> chatRoom;
  Map info;

  std::string room() const;
  std::string from() const;  // the speaker's name
  std::string message() const;
  std::string userId() const;
  int64_t time() const;
  MessageType messageType() const;
};

class SocketManager::ChatRoom : public Object, public std::enable_shared_from_this<ChatRoom> {
 public:
  explicit ChatRoom(const Map& room);

  std::string name;
  Map info;
  Held<TypeRow> type;        // of table "chat_rooms"
  std::deque<Quote> buffer;  // the last 25, oldest first
  Event<const Quote&> onQuote;
  Event<const std::string&> onRefused;  // an own line that came too fast for the server

  // Nothing for a blank text, and nothing within a tenth of a second after the last one. The room
  // shows it once the server has sent it back.
  void send(const std::string& text, Map extra = {});

 private:
  friend SocketManager;
  const Quote& add(const Map& line);

  double _lastSend = -1;
};
