/*
 * Receives messages from other players, queues them and shows them as toasts one at a time. The
 * queue and the flags are shared by all instances, and the listeners are set up once and outlive
 * the scene. A message passes through _Waiting to PlayNextToast() and PlayToast(), which looks up
 * its command in the notices table for the text, the side effect and the button. What can't be
 * queued or shown sets _Missed, and catchUp() makes up for it with full syncs on the main screen.
 */
#include "social/notices/P2PListener.h"

#include "base/Utf8.h"
#include "club_board/words/SharedClubWordToast.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "core/widgets/SharedToast.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/ui/Text.h"
#include "server/commands/ServerBase.h"
#include "server/transport/ServerTime.h"
#include "social/friends/FriendsList.h"
#include "social/inbox/ModalMessages.h"
#include "social/people/Relation.h"

void P2PListener::describe(Class<P2PListener>&) {}

// --- Start ---

static bool isOnMainScreen() { return Game::Context() && Game::Context()->name == "contextMain"; }

void P2PListener::catchUp() {
  if (!isOnMainScreen() || !_Missed) return;
  // More can be missed until there is a line.
  _Missed = SocketManager::ConnectionState() != SocketManager::ConnectionStateType::Connected;
  ServerBase::MessagesSync();
  ServerBase::FriendListSync();
  Game::Context()->send("syncBoard");  // of the club, where it is shown
}

void P2PListener::create() {
  catchUp();
  // exchange() gives the old value, so only the first call goes on. Adding the listeners again for
  // each scene would handle every message twice.
  if (std::exchange(_Started.get(), true)) return;
  SocketManager::OnP2PMessage->listen(nullptr, [](const Message& message) {
    constexpr size_t mostWaiting = 20;
    // With 20 waiting, the next message is dropped and only noted as missed.
    if (_Waiting->size() < mostWaiting)
      _Waiting->push_back(message);
    else
      _Missed = true;
    PlayNextToast();
  });
  Game::OnBeforeSceneReload->listen(nullptr, [] {
    // The waiting messages don't survive the reload; the flag lets catchUp() fetch their effects
    // in the next scene.
    if (!_Waiting->empty()) _Missed = true;
    _Waiting->clear();
  });
  using State = SocketManager::ConnectionStateType;
  SocketManager::OnConnectionStateChanged->listen(nullptr, [](State state) {
    if (state == State::Connected)
      catchUp();
    else
      _Missed = true;
  });
  if (SocketManager::ConnectionState() == State::Connected) return announce();
  _UntilConnected = SocketManager::OnConnectionStateChanged->add([](State state) {
    if (state != State::Connected) return;
    // Ended before announcing, so that later reconnections don't announce the player again.
    _UntilConnected->end();
    announce();
  });
}

void P2PListener::announce() {
  FriendsList::Get(
      [](const FriendsList::Relations& relations) {
        std::vector<std::string> ids;
        for (const auto& [id, relation] : relations) ids.push_back(id);
        if (!ids.empty()) SocketManager::P2PSendMessage(ids, "ONLINE");
      },
      true, true, true);  // friends of the game, the club and the social network
}

// --- One at a time ---

void P2PListener::FreezeToasts(bool freeze) {
  // Freezing holds back the next toast but leaves a shown one alone. Unfreezing starts the queue
  // again at once.
  _Frozen = freeze;
  PlayNextToast();
}

void P2PListener::PlayNextToast() {
  // PlayToast() may return without showing anything, for instance for an unknown command. _Shown
  // then stays empty and the loop goes on to the next message.
  while (!_Frozen && !_Shown && !_Waiting->empty()) {
    // A copy, since pop_front() destroys the element.
    Message message = _Waiting->front();
    _Waiting->pop_front();
    PlayToast(message);
  }
}

// --- What they say ---

namespace {
using Message = P2PListener::Message;

// What one command does. Members left null are skipped, so an entry names only the steps it needs.
struct Notice {
  const char* text;                                 // {0}: the sender, {1}: what detail() says
  std::string (*detail)(const Message&) = nullptr;  // comes from the other player
  void (*happens)(const Message&) = nullptr;
  void (*closed)() = nullptr;
  const char* icon = "";
  void (*button)(const std::string& sender) = nullptr;
};

constexpr const char *wave = "sprites/icons/icon_wave", *addFriend = "sprites/icons/icon_addFriend";

void syncMessages(const Message&) { ServerBase::MessagesSync(); }
void syncFriends(const Message&) { ServerBase::FriendListSync(); }
void syncBoard(const Message&) { Game::Context()->send("syncBoard"); }
void openInbox() {
  nextFrame([] { ModalMessages::Make(); });
}
void acceptRequest(const std::string& sender) {
  Relation::Answer(sender, Relation::Reply::Accept, [](bool) {});
}
void noteOnline(const Message& message) {
  message.from()->getOrCreateDefaultRow()->set("last_request", ServerTime::Now());
}
// A rank that isn't in the table gives an empty text.
std::string rankName(const Message& message) {
  auto rank = TypeSelect::Select("alliance_ranks", message.msg["rank"]);
  return rank ? rank->getString("name") : "";
}
std::string word(const Message& message) {
  constexpr size_t longest = 21;  // the side of a club's board
  return Utf8::Cut(textForm(message.msg["word"]), longest);
}

// The greeting ends by itself: the button on ONLINE sends HI, the button on HI sends HIB, and HIB
// has none.
const std::map<std::string_view, Notice> notices{
    {"CU", {Localization::CLUB_PLAYED_TOAST, nullptr, syncBoard}},
    {"NJ", {"{0} says nice job!"}},
    {"MSG", {"{0} sent you a message.", nullptr, syncMessages, openInbox}},
    {"GIFT", {"{0} sent you a gift.", nullptr, syncMessages, openInbox}},
    {"FREQ",
     {"{0} sent you a friend request.", nullptr, syncFriends, nullptr, addFriend, acceptRequest}},
    {"FACC", {"{0} accepted your friend request.", nullptr, syncFriends}},
    {"ONLINE",
     {"{0} is online", nullptr, noteOnline, nullptr, wave,
      [](const std::string& sender) { SocketManager::P2PSendMessage(sender, "HI"); }}},
    {"PROMOTE", {"{0} promoted you to {1}.", rankName}},
    {"HI",
     {"{0} says hi!", nullptr, nullptr, nullptr, wave,
      [](const std::string& sender) { SocketManager::P2PSendMessage(sender, "HIB"); }}},
    {"HIB", {"{0} says hi back!"}},
};
}  // namespace

void P2PListener::PlayToast(const Message& message) {
  if (!isOnMainScreen()) {
    _Missed = true;
    return;
  }
  if (Game::Me->personal()->getBool("enabled_toast")) return;
  auto known = notices.find(message.cmd);
  // Tested before happens() runs, so a message from a blocked player causes no sync either.
  if (Relation::With(message.fromId) == Relation::Blocked || known == notices.end()) return;

  const Notice& notice = known->second;
  // _Shown is cleared first, because PlayNextToast() does nothing while it is set.
  auto gone = [] {
    _Shown = nullptr;
    PlayNextToast();
  };
  if (notice.happens) notice.happens(message);
  if (message.cmd == "CU") {
    const auto points =
        message.msg["points"].isText() ? message.msg["points"].toInt() : std::nullopt;
    // The points must come as text that reads as a number, such as "12", and the word must not be
    // empty. Otherwise there is no toast, though the board has already been synced above.
    if (!points || message.msg["word"].text().empty()) return;
    _Shown = SharedClubWordToast::Make(
        message.fromId, *points, localized(notice.text, {message.from()->name(), word(message)}),
        gone);
    return;
  }
  // The name and the detail come from the other player and are escaped before they go into the
  // marked-up text. The bold tags are added afterwards, so they keep their effect.
  std::string name = "<b>" + Text::Escape(message.from()->name()) + "</b>";
  std::string detail = notice.detail ? Text::Escape(notice.detail(message)) : "";
  std::function<void()> button;
  if (notice.button) button = [press = notice.button, sender = message.fromId] { press(sender); };
  _Shown = SharedToast::Make(message.fromId, localized(notice.text, {name, detail}), notice.closed,
                             button, notice.icon, gone);
}
