/*
 * Runs the chat panel that slides in over the screens, together with its handle and its marks for
 * unread rooms. Two state machines work side by side: this object's own follows the socket
 * connection, and that of the handle says whether the panel is open, which visible() reads. Rooms
 * and lines are the business of StateConnected, so calls about them are passed on to it and
 * dropped in the other states. One instance serves all screens and is replaced when the language
 * changes.
 */
#include "social/chat/SharedChatClient.h"

#include <algorithm>

#include "base/Clock.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/lists/MonoTray.h"
#include "core/root/AfterMatch.h"
#include "data/texts/LocalizationLoader.h"
#include "engine/names/Class.h"
#include "engine/system/Device.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Button.h"
#include "engine/ui/Group.h"
#include "engine/ui/InputField.h"
#include "presentation/sound/SoundPlayer.h"
#include "social/chat/ChatRooms.h"
#include "social/chat/ModalPickEmoji.h"

// --- The states of the handle are those of the panel ---

class SharedChatClient::StateHidden : public MonoState {};

// Any dialog closes the panel, but for the emoji picker: that one lies over the lower lines.
class SharedChatClient::StateVisible : public MonoState {
  void enter(const Map&) override {
    // toggle() leaves this state before it closes the picker, so the lines may still be dim from
    // the last time.
    dimLines(false);
    MonoModal::OnModalOpen->listen(this, [this](MonoModal& dialog) {
      if (dynamic_cast<ModalPickEmoji*>(&dialog))
        dimLines(true);
      else
        chat().tapTab();
    });
    MonoModal::OnModalClose->listen(this, [this](MonoModal& dialog) {
      if (dynamic_cast<ModalPickEmoji*>(&dialog)) dimLines(false);
    });
    MonoModal::OnBackWithoutDialog->listen(this, [this] { chat().tapTab(); });
  }
  void dimLines(bool dim) { chat()._body->node().above<Group>()->alpha = dim ? 0.35f : 1; }
  SharedChatClient& chat() { return *node().above<SharedChatClient>(); }
};

void SharedChatClient::describe(Class<SharedChatClient>& c) {
  using T = SharedChatClient;
  c.field("_container", &T::_container)
      .field("_panel", &T::_panel)
      .field("_buttonTab", &T::_buttonTab);
  c.field("_textInput", &T::_textInput).field("_body", &T::_body).field("_channels", &T::_channels);
  c.field("_globalIndicator", &T::_globalIndicator)
      .field("_allianceIndicator", &T::_allianceIndicator);
  c.field("_gameIndicator", &T::_gameIndicator)
      .states<StateNotConnected, StateConnecting, StateConnected>();
  c.field("_buttonSend", &T::_buttonSend);
  c.operation("tapTab", &T::tapTab)
      .operation("tapSend", &T::tapSend)
      .global("OpenToTab", &T::OpenToTab);
  c.global("HideSingleton", &T::HideSingleton).global("ShowSingleton", &T::ShowSingleton);
}

Ref<SharedChatClient> SharedChatClient::Make() {
  _Singleton = FactoryHelpers::create<SharedChatClient>("shared/sharedChatClient");
  _Singleton->make();
  return _Singleton;
}

void SharedChatClient::make() {
  hideIndicators();
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::DoNotDestroy);
  // Has to come before follow(), which may enter StateConnected at once; that state asks visible()
  // while it adds its rooms.
  _buttonTab->toState<StateHidden>();
  SocketManager::OnConnectionStateChanged->listen(this,
                                                  [this](auto connection) { follow(connection); });
  // The listener hears only of changes, so the connection as it stands now is taken over by hand.
  follow(SocketManager::ConnectionState());
  // It outlives the screens, which are made anew for another language.
  LocalizationLoader::OnLanguageChanged->listen(this, [this](int) {
    afterMatch(later(this, [this] {
      if (node().dying()) return;  // it has changed twice
      destroy(node());
      Make();
    }));
  });
  _panel->hide();
  resized();
}

// Leaving StateConnected runs its exit(), which remembers the current room and clears the tabs;
// coming back builds them anew.
void SharedChatClient::follow(SocketManager::ConnectionStateType connection) {
  using Connection = SocketManager::ConnectionStateType;
  _buttonSend->setInteractable(connection == Connection::Connected);
  if (connection == Connection::Connected)
    toState<StateConnected>();
  else if (connection == Connection::Connecting)
    toState<StateConnecting>();
  else
    toState<StateNotConnected>();
}

void SharedChatClient::resized() {
  if (_container) _container->setSizeDelta({node().width(), 0});
}

// --- The handle ---

// It shows in the frames in which a place was offered, and fades away after them.
void SharedChatClient::offerHandleAt(float screenY) {
  // An offer lasts until the next frame() takes it back, so a screen has to repeat it for as long
  // as the handle is to stay.
  _handleOffered = true;
  Node& handle = _buttonTab->node();
  // The place is measured from the edge of the container's rect, not from its pivot, which slide()
  // moves. Without a place the handle stays at its old height.
  if (auto place = _container->localAt({0, screenY}))
    handle.setAnchored({handle.anchored().x, place->y - _container->rect().y});
}

void SharedChatClient::frame() {
  constexpr float fadeSeconds = 0.15f;
  MonoStateMachine::frame();
  auto& group = _buttonTab->node().need<Group>();
  group.touchable = std::exchange(_handleOffered, false);
  // A full fade takes 0.15 seconds whatever the frame rate: a frame of 0.03 seconds moves alpha by
  // 0.2, so five of them do it. The handle can be touched from the first of them.
  group.alpha = std::clamp(
      group.alpha + (group.touchable ? 1 : -1) * Clock::App().frame / fadeSeconds, 0.f, 1.f);
}

// --- The panel ---

bool SharedChatClient::visible() const { return _buttonTab->state<StateVisible>(); }

// The handle leads to what it has marked, and in a match to the opponent, not to all the world.
// What is half written stays in its room.
void SharedChatClient::tapTab() {
  auto* connected = state<StateConnected>();
  // The club's mark wins over the default only if the match has none; a mark on the global room
  // changes nothing. If there is no tab of the chosen type, toRoomOfType() leaves the current room
  // as it is.
  const bool onlyClubHasNews = indicator(ClubRoom).ownShown() && !indicator(MatchRoom).ownShown();
  if (connected && !visible() && _textInput->text().empty())
    connected->toRoomOfType(onlyClubHasNews ? ClubRoom : MatchRoom);
  toggle();
}

void SharedChatClient::toggle() {
  if (visible()) {
    _buttonTab->toState<StateHidden>();
    MonoModal::CloseModalsOfType<ModalPickEmoji>();
    // Comes after the picker is closed, because its close() puts the focus back into the field.
    _textInput->blur();
  } else {
    // The state changes first: panelOpened() ends up in markSeen(), which records nothing unless
    // visible() is already true.
    _buttonTab->toState<StateVisible>();
    _panel->show();
    hideIndicators();
    if (auto* connected = state<StateConnected>()) connected->panelOpened();
    // Elsewhere a keyboard could come up over the lines.
    if (Device::Platform == Device::Kind::Desktop) _textInput->focus();
  }
  slide(visible());
}

void SharedChatClient::slide(bool in) {
  constexpr float seconds = 0.25f;
  SoundPlayer::PlaySound("sfxSwoosh");
  // A second tap within the quarter of a second turns the panel round from where it is, without
  // two tweens pulling at one pivot.
  Tween::Stop(_container);
  // The panel is hidden only once it has slid out, so it can be seen on its way.
  Tween::Pivot(_container, {in ? 1.f : 0.f, _container->pivot().y}, seconds)
      .then(later(this, [this, in] { _panel->show(in); }));
}

Node& SharedChatClient::indicator(int roomTypeId) const {
  if (roomTypeId == GlobalRoom) return *_globalIndicator;
  // Any type other than the global and the club room gets the mark of the match.
  return roomTypeId == ClubRoom ? *_allianceIndicator : *_gameIndicator;
}

void SharedChatClient::hideIndicators() {
  for (int type : {GlobalRoom, ClubRoom, MatchRoom}) indicator(type).hide();
}

void SharedChatClient::tapSend() {
  if (auto* connected = state<StateConnected>()) connected->send();
}

void SharedChatClient::toChatRoom(const Room& room) {
  // A choice of room ends the wait for the one that was open when the line dropped. Otherwise
  // addRoom() would switch to that one as soon as it was joined again.
  _roomBefore.clear();
  if (auto* connected = state<StateConnected>()) connected->toChatRoom(room);
}

// The room is chosen first: the one shown before does not count as seen then.
void SharedChatClient::openToTab(int roomTypeId) {
  auto* connected = state<StateConnected>();
  // Without a connection the panel stays shut, whereas a tap on the handle opens it even then.
  if (!connected) return;
  connected->toRoomOfType(roomTypeId);
  // Not tapTab(), which could choose another room than the one asked for.
  if (!visible()) toggle();
}

// --- For other screens ---

void SharedChatClient::InjectMessage(MessageType messageType, int roomTypeId,
                                     const std::string& body, bool openToTab) {
  SocketManager::InjectChatMessage(messageType, roomTypeId, body);
  if (openToTab) OpenToTab(roomTypeId);
}

void SharedChatClient::OpenToTab(int roomTypeId) {
  if (auto chat = Singleton()) chat->openToTab(roomTypeId);
}

static void veilChat(bool veiled) {
  auto chat = SharedChatClient::Singleton();
  if (!chat) return;
  // Only the look and the touch of the whole node change. The connection, the rooms and the open
  // or closed state go on beneath the veil.
  auto& group = chat->node().need<Group>();
  group.alpha = veiled ? 0 : 1;
  group.touchable = !veiled;
}

void SharedChatClient::HideSingleton() { veilChat(true); }
void SharedChatClient::ShowSingleton() { veilChat(false); }
