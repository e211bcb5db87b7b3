/*
 * Keeps one websocket to the chat server and carries peer messages and chat rooms over it. create
 * wires the socket once; whenever it opens, opened sees to a valid chat key, authenticate names
 * the player, and received hands incoming commands to their handlers. closed plans the next
 * attempt, which leads back to opened unless the player is banned. The server learns about the
 * player at the sign-in, so a change of player, name or club drops the line on purpose to sign in
 * again. The state is static and shared by all components of this class.
 */
#include "server/socket/SocketManager.h"

#include <set>

#include "base/Clock.h"
#include "base/Json.h"
#include "base/Log.h"
#include "base/Random.h"
#include "base/Utf8.h"
#include "core/assets/ImageHelpers.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/AfterMatch.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/LocalizationLoader.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "server/commands/ServerBase.h"
#include "server/socket/WebSocketWrapper.h"
#include "server/start/Config.h"
#include "server/transport/ServerRequest.h"
#include "server/transport/ServerTime.h"

void SocketManager::describe(Class<SocketManager>&) {}

// --- The connection ---

void SocketManager::create() {
  // Later components find the socket and leave it alone; otherwise the listeners below would be
  // added twice.
  if (_Socket) return;
  if (!Game::Me) return Log::Warning("Nobody is signed in, so there is no line to other players");
  auto socket = std::make_shared<WebSocketWrapper>(SettingHelpers::settingString("chat_server"));
  socket->onOpen.listen(nullptr, opened);
  socket->onClose.listen(nullptr, closed);
  socket->onMessage.listen(nullptr, received);
  socket->onError.listen(
      nullptr, [](const std::string& message) { Log::Warning("Socket Error: " + message); });
  _Socket = socket;
  _State = ConnectionStateType::Connecting;
  socket->connect();

  App::Quitting->listen(nullptr, [] { _Socket->close(); });
  ServerRequest::OnUserBanned->listen(nullptr, [](const auto&, int64_t) { _IsBanned = true; });
  ServerRequest::OnBanEnded->listen(nullptr, [] {
    _IsBanned = false;
    // While he was banned, closed planned no lasting return, so the end of the ban has to connect.
    if (_State == ConnectionStateType::NotConnected) _Socket->connect();
  });
  ServerBase::OnAfterGetMe->listen(nullptr, noticeUser);
  LocalizationLoader::OnLanguageChanged->listen(nullptr, [](int) { afterMatch(renew); });
  watchUser();
}

void SocketManager::opened() {
  constexpr int64_t keyLife = 21601;  // from six hours on the server gives a new one
  // A key that is 21600 seconds old is still used; at 21601 a new one is asked for first.
  if (ServerTime::Now() - Game::Me->personal()->getLong("chat_key_time") < keyLife)
    return authenticate();
  // The count tells whether the answer still belongs to this connection. If opened makes it 1 and
  // closed then makes it 2, an answer that carries 1 does nothing, even if a newer connection is
  // open by then.
  ServerBase::ChatKeyReset([connection = ++_Connection.get()](const auto&) {
    if (connection == _Connection && _Socket->isOpen()) authenticate();
  });
}

void SocketManager::authenticate() {
  _Socket->send("auth", {{"userId", Game::Me->id()},
                         {"key", Game::Me->personal()->getString("chat_key")},
                         {"namespace", Config::AppPackage},
                         {"host_name", Config::HostName()}});
  // noticeUser clears these too, but the socket may open before it has run. News of the former
  // player must not go out under the new one's id.
  if (Game::Me->id() != _Seen->userId) _Unanswered->clear();  // another player has signed in
  // This has to follow "auth". The map sends the news in the order of their numbers, and each
  // keeps its old number, so that reply can strike it out; until then it goes out again with every
  // new connection.
  for (const auto& [number, message] : *_Unanswered) _Socket->send("p2p", message);
  setState(ConnectionStateType::Connected);
}

// Who has lost the line comes back after a random time: others may have lost it with him, and a
// server that has just been started anew would get them all at once.
void SocketManager::closed() {
  // Read this before setState changes it. Close has already set NotConnected, so a drop on purpose
  // waits one second, and so does an attempt that never got as far as the sign-in.
  const bool lost = _State == ConnectionStateType::Connected;
  const float pause = lost ? float(Random::App().real(0.5, 3)) : 1;
  // Makes an answer to ChatKeyReset that is still under way out of date.
  ++_Connection.get();
  setState(ConnectionStateType::NotConnected);
  // OnChatRoomDeparted is not raised for these rooms; who shows them has to follow
  // OnConnectionStateChanged, during which they are still listed.
  _ChatRooms->clear();
  _Callbacks->clear();  // their replies went with the connection
  auto comeBack = [] {
    // Asked after the pause, not before it, so a ban that comes in the meantime counts.
    if (!_IsBanned) _Socket->connect();
  };
  Game::DelayedCallback(comeBack, pause);
}

void SocketManager::Close() {
  // The state comes first, so that closed does not take this for a lost line. Listeners hear
  // NotConnected here and again from closed.
  setState(ConnectionStateType::NotConnected);
  if (_Socket) _Socket->close();
}

void SocketManager::setState(ConnectionStateType state) {
  _State = state;
  OnConnectionStateChanged(state);
}

// --- The server decides at the sign-in which rooms a player belongs to and what he is called ---

void SocketManager::renew() {
  // A connection that is still being made needs no restart, since authenticate reads the player
  // when it gets there.
  if (_State == ConnectionStateType::Connected) Close();
}

void SocketManager::watchUser() {
  auto row = Game::Me->getOrCreateDefaultRow();
  // The new subscription takes the place of the one on the former player's row, as _Seen holds
  // just one.
  _Seen = {Game::Me->id(), row->getInt("alliance"), row->getString("name"),
           row->onUpdate.add(noticeRow)};
}

void SocketManager::noticeUser() {
  // The data of the same player may be fetched again without costing the connection.
  if (!Game::Me || Game::Me->id() == _Seen->userId) return;
  _Unanswered->clear();
  watchUser();
  renew();
}

void SocketManager::noticeRow(OstrandRow& row) {
  int club = row.getInt("alliance");
  std::string name = row.getString("name");
  // The row also reports changes of other columns; only these two are worth a new sign-in. They
  // are stored before renew, so the next update with the same values ends here.
  if (club == _Seen->club && name == _Seen->name) return;
  _Seen->club = club;
  _Seen->name = name;
  renew();
}

// --- Peer messages ---

double SocketManager::P2PMessage::age() const { return ServerTime::NowAccurate() - time; }
Held<User> SocketManager::P2PMessage::from() const {
  return OstrandAuthorityServer::Singleton().get<User>(fromId);
}
int SocketManager::P2PResponse::sent() const { return reply["sent"].toInt().value_or(0); }

// What these tell has happened, and the other player may learn it in no other way for long.
static bool isNews(const std::string& command) {
  // These commands stay in _Unanswered until a reply names their number. Any other command is sent
  // once and then forgotten, so a new command that must arrive belongs in this set.
  static const std::set<std::string_view> news{"CU", "MSG", "GIFT", "FREQ", "FACC", "PROMOTE"};
  return news.contains(command);
}

void SocketManager::P2PSendMessage(const std::string& recipientId, const std::string& cmd, Map msg,
                                   bool includeSenderDetails, SendCallback callback) {
  if (!_Socket) return Log::Warning("There is no line to other players for " + cmd);
  // The number ties the server's reply to the callback and to the kept news.
  int number = _Sequence.get()++;
  msg.set("cmd", cmd);
  msg.set("seq", number);
  msg.set("to", recipientId);
  if (includeSenderDetails) {
    // peerMessage on the other side reads these two to show a sender whom it may not know yet.
    msg.set("_n", Game::Me->name());
    msg.set("_p", ImageHelpers::imageURL(Game::Me.get().get()));
  }
  _Socket->send("p2p", msg);
  if (callback) _Callbacks->emplace(number, std::move(callback));
  // msg is moved last, after the socket has been given its own copy.
  if (isNews(cmd)) _Unanswered->emplace(number, std::move(msg));
}

void SocketManager::P2PSendMessage(const std::vector<std::string>& recipientIds,
                                   const std::string& cmd, Map msg, bool includeSenderDetails,
                                   SendCallback callback) {
  // The recipients travel as one JSON text in "to", for example ["5","9"]. The message has one
  // number, and so one callback serves the whole group.
  P2PSendMessage(Json::Write(List(recipientIds.begin(), recipientIds.end())), cmd, std::move(msg),
                 includeSenderDetails, std::move(callback));
}

void SocketManager::peerMessage(Map fields) {
  constexpr size_t longestName = 32, messagesKept = 200;
  P2PMessage message{textForm(fields["cmd"]),
                     textForm(fields["from"]),
                     textForm(fields["from_domain"]),
                     {},
                     ServerTime::NowAccurate()};
  if (message.cmd.empty() || message.fromId.empty() || !fields["from"].toText())
    return Log::Warning("A peer message without a sender");
  // What is left in fields is the command's own content, along with "_n", "_p" and "seq" if they
  // were sent.
  for (const char* known : {"cmd", "from", "from_domain"}) fields.remove(known);
  message.msg = std::move(fields);

  if (message.msg.has("_n") && message.msg.has("_p")) {
    // The sender's local row takes the name and picture from the message, the name cut to 32. Both
    // fields must be there, or the row stays as it is.
    auto row = message.from()->getOrCreateDefaultRow();
    std::string_view picture = message.msg["_p"].text();
    row->set("name", Utf8::Cut(textForm(message.msg["_n"]), longestName));
    // Anything else would name a view of this app.
    row->set("image", picture.starts_with("http") ? picture : "");
  }
  // The message is in the history before listeners hear of it. They get the local copy, so the
  // history may change while they run.
  _P2PHistory->push_front(message);
  if (_P2PHistory->size() > messagesKept) _P2PHistory->pop_back();
  OnP2PMessage(message);
}

void SocketManager::reply(const Map& fields) {
  // Numbers start at 0, so -1 matches nothing when "seq" is missing.
  const int number = fields["seq"].toInt().value_or(-1);
  _Unanswered->erase(number);
  auto waiting = _Callbacks->find(number);
  if (waiting == _Callbacks->end()) return;
  // Taken out before the call, because the callback may send another message and so change the
  // map. It also runs only once, even if a group message gets several replies.
  auto callback = std::move(waiting->second);
  _Callbacks->erase(waiting);
  callback({fields});
}

void SocketManager::received(const std::string& command, const Map& fields) {
  // peerMessage takes its map by value to edit it, so it needs the lambda to fit the table's type.
  static const std::map<std::string_view, void (*)(const Map&)> handlers{
      {"p2p", [](const Map& fields) { peerMessage(fields); }},
      {"roomJoined", roomJoined},
      {"said", said},
      {"unsaid", unsaid},
      {"reply", reply},
      {"roomDeparted", roomDeparted}};
  auto handler = handlers.find(command);
  if (handler == handlers.end()) return Log::Warning("Unknown Socket Message " + command);
  handler->second(fields);
}

// --- Chat rooms ---

void SocketManager::roomJoined(const Map& fields) {
  auto room = std::make_shared<ChatRoom>(fields["room"].map());
  if (room->name.empty() || !room->type) return Log::Warning("A chat room of no known type");
  // Listed first, so that listeners find the room in ChatRooms.
  _ChatRooms->set(room->name, room);
  OnChatRoomJoined(room);
}

void SocketManager::said(const Map& fields) {
  if (auto room = _ChatRooms->find(textForm(fields["room"]))) room->onQuote(room->add(fields));
}

void SocketManager::unsaid(const Map& fields) {
  if (auto room = _ChatRooms->find(textForm(fields["room"])))
    room->onRefused(textForm(fields["body"]));
}

void SocketManager::roomDeparted(const Map& fields) {
  std::string name = textForm(fields["room"]);
  auto room = _ChatRooms->find(name);
  if (!room) return;
  // The reverse of joining: listeners still find the room in the list while they are told.
  OnChatRoomDeparted(room);
  _ChatRooms->remove(name);
}

// Joining and departing build the id and channel here alike, so a room joined under a special name
// must be departed with that same name.
static Map roomOfType(const TypeRow& type, const std::string& channelName) {
  return {{"id", type.id()},
          {"channel", channelName.empty() ? type.getString("channel") : channelName}};
}

void SocketManager::ChatRoomJoin(int typeId, const std::string& channelName) {
  auto type = TypeSelect::Select("chat_rooms", typeId);
  if (!type || !_Socket) return;
  Map room = roomOfType(*type, channelName);
  for (const char* column : {"max_size", "lingual", "auto_close"})
    room.set(column, type->getInt(column));
  _Socket->send("chatJoin", room);
}

void SocketManager::ChatRoomDepart(int typeId, const std::string& channelName) {
  auto type = TypeSelect::Select("chat_rooms", typeId);
  if (type && _Socket) _Socket->send("chatDepart", roomOfType(*type, channelName));
}

void SocketManager::InjectChatMessage(MessageType messageType, int chatRoomType,
                                      const std::string& body) {
  auto type = TypeSelect::Select("chat_rooms", chatRoomType);
  if (!type) return;
  std::string channel = type->getString("channel"), name;
  // A room's full name only has to contain the row's channel. If several do, the last one in the
  // list is taken.
  for (ChatRoom& room : ChatRooms())
    if (room.name.find(channel) != std::string::npos) name = room.name;
  // Rooms come only through the socket, so once one is found, _Socket is set.
  if (name.empty()) return;
  _Socket->send("speak", {{"room", name},
                          {"send_type", messageType == MessageType::System ? "System" : "User"},
                          {"body", body}});
}

SocketManager::ChatRoom::ChatRoom(const Map& room) : name(textForm(room["full_name"])), info(room) {
  // The lines live in buffer as quotes; info keeps the rest. room itself is untouched and is read
  // for them below.
  info.remove("buffer");
  type = TypeSelect::Select("chat_rooms", info["id"]);
  // Earlier lines are added without onQuote, so a listener to OnChatRoomJoined has to read them
  // from buffer.
  for (const Value& line : room["buffer"].list()) add(line.map());
}

const SocketManager::Quote& SocketManager::ChatRoom::add(const Map& line) {
  constexpr size_t linesKept = 25;
  // The 26th line pushes out the first. The returned reference holds until 25 more lines have
  // come.
  buffer.push_back({this, line});
  if (buffer.size() > linesKept) buffer.pop_front();
  return buffer.back();
}

void SocketManager::ChatRoom::send(const std::string& text, Map extra) {
  constexpr double shortestPause = 0.1;
  double now = Clock::App().real;
  // _lastSend starts at -1, so the first line passes even at clock time 0: 0 + 1 is more than 0.1.
  // A refused text does not restart the pause.
  if (Utf8::Trim(text).empty() || now - _lastSend < shortestPause) return;
  _lastSend = now;
  extra.set("room", name);
  extra.set("body", text);
  _Socket->send("speak", extra);
}

std::string SocketManager::Quote::room() const { return textForm(info["room"]); }
std::string SocketManager::Quote::from() const { return textForm(info["from"]); }
std::string SocketManager::Quote::message() const { return textForm(info["message"]); }
std::string SocketManager::Quote::userId() const { return textForm(info["user_id"]); }
int64_t SocketManager::Quote::time() const { return info["time"].toLong().value_or(0); }
SocketManager::MessageType SocketManager::Quote::messageType() const {
  return info["send_type"] == "System" ? MessageType::System : MessageType::User;
}
