/*
 * Lets the player tick friends and hands the chosen ids to a callback; a separate static helper
 * sends requests to a list of ids in chunks. load() asks for the friends, show() fills _friends
 * and the tray, and each row finds its entry through bind() when it gets its data. The ticks live
 * in _friends, not in the rows: taps change them there, and refresh() brings the count and the
 * existing rows into line.
 */
#include "social/network/ModalFacebookFriendSelect.h"

#include <algorithm>

#include "base/Utf8.h"
#include "core/dialogs/OpenDialog.h"
#include "core/lists/LazyFiller.h"
#include "core/lists/MonoTray.h"
#include "core/widgets/ToggleStateButton.h"
#include "data/binding/TieInDataSource.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Text.h"
#include "services/Services.h"
#include "services/SocialNetwork.h"

void ModalFacebookFriendSelect::describe(Class<ModalFacebookFriendSelect>& c) {
  using T = ModalFacebookFriendSelect;
  c.field("_tray", &T::_tray)
      .field("_selectedCount", &T::_selectedCount)
      .field("_input", &T::_input);
  c.operation("onSearch", &T::onSearch)
      .operation("tapAll", &T::tapAll)
      .operation("tapNone", &T::tapNone);
  c.operation("tapInstalled", &T::tapInstalled).operation("tapSend", &T::tapSend);
  c.operation("tapGetFriendAccess", &T::tapGetFriendAccess)
      .states<StateLoading, StateLoaded, StateNoAccess>();
}

Ref<ModalFacebookFriendSelect> ModalFacebookFriendSelect::Make(
    Chosen callback, FacebookFriendsList::ListType listType, Ids excludes) {
  auto dialog = openDialog<ModalFacebookFriendSelect>("modal/modalFacebookFriendSelect");
  dialog->_callback = std::move(callback);
  dialog->_listType = listType;
  dialog->_excludes = std::move(excludes);
  dialog->load();
  return dialog;
}

void ModalFacebookFriendSelect::load() {
  auto loading = toState<StateLoading>();
  FacebookFriendsList(_listType,
                      later(loading.get(), [this](const auto& friends) { show(friends); }));
}

void ModalFacebookFriendSelect::tapGetFriendAccess() {
  FacebookFriendsList::RequestFriendListPermissions(later(state(), [this] { load(); }));
}

void ModalFacebookFriendSelect::show(const std::vector<FacebookFriendsList::Friend>& friends) {
  // Without permission nothing is added to _friends; tapGetFriendAccess() then starts over with
  // load().
  if (!FacebookFriendsList::HasFriendlistPermissions()) {
    toState<StateNoAccess>();
    return;
  }
  toState<StateLoaded>();
  std::vector<Map> rows;
  for (const auto& one : friends) {
    if (std::ranges::count(_excludes, one.id)) continue;
    _friends.push_back({one});
    rows.push_back(one.asDictionary());
  }
  // _friends is complete before the rows are made, since a new row looks up its entry by id in
  // bind().
  MonoTray::LazyFiller::Make(*_tray)->fillWith(rows).fill();
  refresh();
}

// --- The choice ---

// A row has been made for that friend: it shows the choice, and changes it.
void ModalFacebookFriendSelect::bind(const std::string& id,
                                     ChickletFacebookFriendSelect& chicklet) {
  for (size_t i = 0; i < _friends.size(); ++i) {
    if (_friends[i].facebookFriend.id != id) continue;
    _friends[i].chicklet = chicklet;
    refresh(_friends[i]);
    // Captures the index, which stays right as long as entries are only appended to _friends.
    chicklet.toggle().onToggleStateChanged.listen(this, [this, i](bool on, ToggleStateButton*) {
      _friends[i].toggle = on;
      refresh();
    });
  }
}

// Overwrites every tick, also those of rows that the search hides. (true, false) ticks the friends
// whose status is Installed and clears the rest.
void ModalFacebookFriendSelect::select(bool players, bool others) {
  using Status = FacebookFriendsList::Friend::InstallStatus;
  for (Friend& one : _friends)
    one.toggle = one.facebookFriend.installStatus == Status::Installed ? players : others;
  refresh();
}

void ModalFacebookFriendSelect::refresh() {
  for (const Friend& one : _friends) refresh(one);
  // Counted from _friends, so rows that are hidden or not made yet count too: with 120 ticked
  // friends and a search that matches 4, the text still says 120.
  _selectedCount->setText(localized(Localization::SELECTED_COUNT, {chosen().size()}));
}

void ModalFacebookFriendSelect::refresh(const Friend& one) {
  // A friend without a row has nothing to redraw; bind() calls this again once the row is there.
  if (!one.chicklet) return;
  one.chicklet->toggle().toggleStateSilent(one.toggle);
  // An empty search text is found in every name, so all rows show. Upper case on both sides lets
  // "ann" match "Joanna".
  one.chicklet->node().show(
      Utf8::Upper(one.facebookFriend.name).find(Utf8::Upper(_input->text())) != std::string::npos);
}

ModalFacebookFriendSelect::Ids ModalFacebookFriendSelect::chosen() const {
  Ids ids;
  for (const Friend& one : _friends)
    if (one.toggle) ids.push_back(one.facebookFriend.id);
  return ids;
}

// --- Sending ---

void ModalFacebookFriendSelect::tapSend() {
  close();
  _callback(chosen());
}

// Sends one chunk and calls itself with the rest when the answer comes: 120 ids go out as 50, 50
// and 20 and end with callback(120), while a cancel at the second chunk ends with callback(50). An
// empty list gives callback(sent) at once.
void ModalFacebookFriendSelect::ChunkAndSend(Ids ids, const std::string& message,
                                             const std::string& data, const std::string& title,
                                             std::function<void(int sent)> callback, int sent,
                                             Chosen afterEachChunk) {
  constexpr int most = 50;
  if (ids.empty()) return callback(sent);
  const int size = std::min(most, int(ids.size()));
  const Ids chunk(ids.begin(), ids.begin() + size), rest(ids.begin() + size, ids.end());
  Services::Get<SocialNetwork>().askFriends(message, chunk, data, title, [=](bool cancelled) {
    if (cancelled) return callback(sent);
    if (afterEachChunk) afterEachChunk(chunk);
    ChunkAndSend(rest, message, data, title, callback, sent + size, afterEachChunk);
  });
}

void ChickletFacebookFriendSelect::describe(Class<ChickletFacebookFriendSelect>& c) {
  c.field("_toggle", &ChickletFacebookFriendSelect::_toggle);
}

Held<TieInDataSource> ChickletFacebookFriendSelect::process(Held<TieInDataSource> source) {
  if (auto* dialog = node().above<ModalFacebookFriendSelect>())
    dialog->bind(source->getString("id"), *this);
  return source;
}
