#include "social/chat/ChatRooms.h"

#include <algorithm>
#include <limits>

#include "base/Utf8.h"
#include "core/helpers/SettingHelpers.h"
#include "core/lists/MonoPooler.h"
#include "core/lists/MonoTray.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeRow.h"
#include "engine/system/Device.h"
#include "engine/system/LocalStore.h"
#include "engine/ui/InputField.h"
#include "main_screen/events/EventSync.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "match_screen/controls/SharedScoreboard.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/transport/ServerTime.h"
#include "social/chat/ChatChicklets.h"
#include "social/chat/ChatMarkup.h"
#include "social/chat/ModalPickEmoji.h"
#include "social/people/Relation.h"

static bool isBlocked(const SocketManager::Quote& quote) {
  return Relation::With(quote.userId()) == Relation::Blocked;
}

static bool isNews(const SocketManager::Quote& quote) {
  return quote.userId() != Game::Me->id() && !isBlocked(quote);
}

// Where the device keeps until when the player has read a room. Rooms of one kind share it.
static std::string seenKey(const SocketManager::ChatRoom& room) {
  return "chat_" + Game::Me->id() + "_" + std::to_string(room.type->id());
}

// Of the running puzzle. Others may ask for one of these in the chat.
static std::set<int> sparePieces() {
  std::set<int> pieces;
  auto puzzle = EventSync::Current(EventSync::Puzzle);
  if (!puzzle || puzzle->subType() <= 0) return pieces;
  for (OstrandRow& piece : Game::Me->getRowSet("collection_pieces")) {
    if (piece.getInt("collection_type") == puzzle->subType() && piece.getInt("amount") > 1)
      pieces.insert(piece.getInt("generic_index"));
  }
  return pieces;
}

void SharedChatClient::StateConnected::enter(const Map&) {
  _since = ServerTime::NowAccurate();
  chat().hideIndicators();  // rooms that went with the line; addRoom() marks anew what is unread
  _chatMax = size_t(std::max(1, SettingHelpers::settingInt("chat_message_max")));
  // Another player may have signed in.
  std::erase_if(chat()._unheard, [](const Line& line) { return line.player != Game::Me->id(); });
  for (const Room& room : SocketManager::ChatRooms().list()) addRoom(room);
  awaitRoomBefore();
  Game::Me->getRowSet("collection_pieces").OnFrameAfterChange.listen(this, [this] { redraw(); });
  SocketManager::OnChatRoomJoined->listen(this, [this](const Room& room) { addRoom(room); });
  SocketManager::OnChatRoomDeparted->listen(this, [this](const Room& room) { removeRoom(room); });
  chat()._textInput->submitted.listen(this, [this](const std::string&) { send(); });
  // An iPhone sends when its keyboard is put away, but not what a dialog has interrupted.
  chat()._textInput->ended.listen(this, [this](const std::string&) {
    if (Device::Platform == Device::Kind::IPhone && chat().visible()) send();
  });
}

void SharedChatClient::StateConnected::exit() {
  auto overlay = machine<SharedChatClient>();
  if (!overlay || overlay->node().dying() || !overlay->_body) return;
  if (_currentRoom) overlay->_roomBefore = _currentRoom->name;
  keepLines(0);
  overlay->_channels->clear();
}

// --- Rooms ---

void SharedChatClient::StateConnected::addRoom(const Room& room) {
  auto data = std::make_shared<TieInDataSource>(room->type);
  data->set("chat_room", room);
  Ref tab = chat()._channels->addDefaultChicklet(data)->get<ChickletChatClientRoom>();
  _tabs.push_back({room, tab, room->onQuote.add(this, [this, tab](const Quote& quote) {
                     onQuote(quote, *tab);
                   })});

  room->onRefused.listen(
      this, [this, name = room->name](const std::string& text) { refused(name, text); });

  for (const Quote& quote : room->buffer) heard(quote);
  const int64_t seen = LocalStore::Time(seenKey(*room));
  auto isUnread = [seen](const Quote& quote) { return quote.time() > seen && isNews(quote); };
  if (std::ranges::any_of(room->buffer, isUnread)) {
    tab->turnOnAlert();
    if (!chat().visible()) chat().indicator(room->type->id()).show();
  }
  const std::string& before = chat()._roomBefore;
  if (before.empty() ? _tabs.size() == 1 : room->name == before) chat().toChatRoom(room);
}

// What is half written for one room must not end up in another because the line dropped.
void SharedChatClient::StateConnected::awaitRoomBefore() {
  constexpr float patience = 1.5f;  // the socket joins the rooms one after the other
  auto giveUp = [this] {
    chat()._roomBefore.clear();
    if (!_currentRoom && !_tabs.empty()) toFirstRoom();
  };
  if (!chat()._roomBefore.empty()) after(patience, giveUp);
}

void SharedChatClient::StateConnected::removeRoom(const Room& room) {
  auto tab = std::ranges::find(_tabs, room, &Tab::room);
  if (tab == _tabs.end()) return;
  destroy(tab->view->node());
  _tabs.erase(tab);
  if (room == _currentRoom) toFirstRoom();
  chat().indicator(room->type->id()).hide();
}

void SharedChatClient::StateConnected::toChatRoom(const Room& room) {
  _currentRoom = room;
  redraw();
  chat()._body->chicklets().setAnchored({});
  for (const Tab& tab : _tabs) tab.view->setActive(tab.room == room);
  markSeen();
  giveBackUnheard();
}

// In place of one that is gone, and with it what was half written there.
void SharedChatClient::StateConnected::toFirstRoom() {
  chat()._textInput->setText("");
  toChatRoom(_tabs.empty() ? nullptr : _tabs.front().room);
}

void SharedChatClient::StateConnected::toRoomOfType(int roomTypeId) {
  auto tab =
      std::ranges::find(_tabs, roomTypeId, [](const Tab& each) { return each.room->type->id(); });
  if (tab != _tabs.end()) chat().toChatRoom(tab->room);
}

// Who is blocked, and which puzzle runs, may have changed meanwhile.
void SharedChatClient::StateConnected::panelOpened() { toChatRoom(_currentRoom); }

void SharedChatClient::StateConnected::markSeen() {
  if (_currentRoom && chat().visible()) LocalStore::Set(seenKey(*_currentRoom), ServerTime::Now());
}

// --- Lines ---

// What comes from the match shows on the scoreboard, too, while the chat is away.
void SharedChatClient::StateConnected::onQuote(const Quote& quote, ChickletChatClientRoom& tab) {
  heard(quote);
  if (tab.chatRoom() == _currentRoom) {
    addQuote(quote);
    markSeen();
  }
  if (!isNews(quote)) return;
  tab.turnOnAlert();
  if (chat().visible()) return;
  Node& indicator = chat().indicator(tab.chatTypeRow()->id());
  indicator.show();
  auto match =
      chat()._gameIndicator == &indicator ? Context::Get<HumanInterfaceManager>() : nullptr;
  if (match && match->scoreboard()) match->scoreboard()->injectChat(quote.message());
}

void SharedChatClient::StateConnected::addQuote(const Quote& quote) {
  if (isBlocked(quote)) return;
  keepLines(_chatMax - 1);
  Ref<Node> line = MonoPooler::Get("chicklet/ChickletChatMessage");
  LocalStore::Set(Game::Me->id() + "_last_chat", ServerTime::Now());
  chat()._body->addChicklet(*line);
  line->need<ChickletChatMessage>().setMessage(
      std::make_shared<TieInDataSource>(Map{{"message", ChatMarkup::Line(quote, _pieces)}}));
}

// The oldest go first, back into the pool.
void SharedChatClient::StateConnected::keepLines(size_t most) {
  Node& lines = chat()._body->chicklets();
  while (lines.count() > most) MonoPooler::Return(lines.child(0));
}

void SharedChatClient::StateConnected::redraw() {
  _pieces = sparePieces();
  keepLines(0);
  if (_currentRoom) {
    for (const Quote& quote : _currentRoom->buffer) addQuote(quote);
  }
  chat()._body->updateMessages();
}

void SharedChatClient::StateConnected::send() {
  InputField& input = *chat()._textInput;
  if (input.text().empty() || !_currentRoom) return;
  const bool developer = Game::Me->getInt("dev") == 1 && Game::Me->getInt("display_dev") == 1;
  const std::string text = Utf8::Trim(input.text());
  _currentRoom->send(text, {{"flags", int(developer)}});
  if (!text.empty())
    chat()._unheard.push_back(
        {Game::Me->id(), _currentRoom->name, text, ServerTime::NowAccurate()});
  SoundPlayer::PlaySound("sfxChatMessage");
  input.setText("");
  MonoModal::CloseModalsOfType<ModalPickEmoji>();  // it covers the newest lines
  chat()._body->chicklets().setAnchored({});
  if (!Device::IsHandheld() && chat().visible()) input.focus();  // it may close in this frame
}

// The first own line of this text of which the server has not spoken yet.
static auto sentLine(auto& lines, const std::string& room, const std::string& text,
                     double before = std::numeric_limits<double>::infinity()) {
  return std::ranges::find_if(lines, [&](const auto& line) {
    return line.room == room && line.text == text && line.time > 0 && line.time < before;
  });
}

void SharedChatClient::StateConnected::heard(const Quote& quote) {
  constexpr double clocksDiffer = 5;
  if (quote.userId() != Game::Me->id()) return;
  auto& lines = chat()._unheard;
  const auto said =
      sentLine(lines, quote.room(), quote.message(), double(quote.time()) + clocksDiffer);
  if (said == lines.end()) return;
  // One connection keeps the order: what was said in it before came too fast for the server.
  const Line known = *said;
  std::erase_if(lines, [&](const Line& line) {
    return line.room == known.room && line.time <= known.time &&
           (line.time >= _since || line.time == known.time);
  });
  giveBackUnheard();  // the next of them
}

// It came too fast for the server, and is given back like one that went down with its connection.
void SharedChatClient::StateConnected::refused(const std::string& room, const std::string& text) {
  auto& lines = chat()._unheard;
  const auto first = sentLine(lines, room, text);
  if (first != lines.end()) first->time = 0;
  giveBackUnheard();
}

// What was sent before this connection and is not in its room goes back into the field. Sent again
// by itself it could appear twice: the network may still deliver what the old connection holds.
void SharedChatClient::StateConnected::giveBackUnheard() {
  InputField& input = *chat()._textInput;
  auto& lines = chat()._unheard;
  const auto lost = std::ranges::find_if(lines, [this](const Line& line) {
    return line.time < _since && _currentRoom && line.room == _currentRoom->name;
  });
  if (lost == lines.end() || !input.text().empty()) return;
  input.insert(lost->text);  // with the caret behind it
  lines.erase(lost);
}
