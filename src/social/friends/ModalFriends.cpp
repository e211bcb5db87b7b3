/*
 * Builds the list of players to look after or choose from, and reports the choice. Make opens the
 * dialog and asks the server; gotFriends then collects records from friend rows, club and network,
 * which InOrder sorts and Fill hands to the tray. A single choice ends in wasSelected, while
 * several are gathered in _multiSelected until tapContinue.
 */
#include "social/friends/ModalFriends.h"

#include <algorithm>
#include <functional>
#include <set>
#include <utility>
#include <vector>

#include "base/Sorted.h"
#include "base/Utf8.h"
#include "core/assets/ImageHelpers.h"
#include "core/dialogs/MonoModal.h"
#include "core/dialogs/OpenDialog.h"
#include "core/lists/LazyFiller.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDataSource.h"
#include "data/rows/OstrandRow.h"
#include "data/rows/OstrandRowSet.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"
#include "server/commands/ServerBase.h"
#include "social/clubs/Alliance.h"
#include "social/people/Presence.h"
#include "social/people/Relation.h"

// --- Records ---

static constexpr const char* friendSources[] = {"FriendList", "Alliance", "Facebook"};
// Indexed by the enum's value, like friendSources, so the order must follow the enum: Mode::Select
// is 1 and gives "Select".
static constexpr const char* friendModes[] = {"Explore", "Select", "MultiSelect"};

ModalFriends::FriendRecord::FriendRecord(std::string id, Source from, Mode shownIn, bool selected)
    : userId(std::move(id)), source(from), mode(shownIn), preSelect(selected) {
  const auto user = userOf(userId);
  name = user->name();
  // A record from the club or the network carries its source's name here in place of a relation.
  state = source == Source::FriendList ? Relation::With(userId) : friendSources[int(source)];
  isRequest = state == Relation::Asked;
  // A user without a known last request counts as last heard of at time 0.
  isRecent =
      Presence::Recent(*user, user->val("last_request").toLong().value_or(0), Presence::Lenient);
}

Map ModalFriends::FriendRecord::toDictionary() const {
  return {{"mode", friendModes[int(mode)]},
          {"source", friendSources[int(source)]},
          {"userId", userId},
          {"isRequest", isRequest},
          {"name", name},
          {"image", ImageHelpers::imageURL(userOf(userId).get())},
          {"state", state},
          {"preSelect", preSelect}};
}

std::vector<ModalFriends::FriendRecord> ModalFriends::InOrder(std::vector<FriendRecord> records) {
  // In a tuple false sorts before true, hence the negations. A request from someone long gone
  // gives (false, false, true) and precedes a friend who is there with (true, false, false); a
  // blocked player who is there gives (true, true, false) and follows both. Names are compared
  // only when the groups are equal.
  auto group = [](const FriendRecord& r) {
    return std::tuple(!r.isRequest, r.state == Relation::Blocked, !r.isRecent);
  };
  return sorted(std::move(records), [&](const FriendRecord& a, const FriendRecord& b) {
    return group(a) != group(b) ? group(a) < group(b) : Utf8::Compare(a.name, b.name) < 0;
  });
}

void ModalFriends::Fill(MonoTray& tray, const std::vector<FriendRecord>& records) {
  auto filler = MonoTray::LazyFiller::Make(tray);
  for (const FriendRecord& record : records)
    filler->addDataSource(std::make_shared<TieInDataSource>(record.toDictionary()));
  filler->fill();
}

// --- The dialog ---

void ModalFriends::describe(Class<ModalFriends>& c) {
  using T = ModalFriends;
  c.field("_tray", &T::_tray)
      .field("_buttonContinue", &T::_buttonContinue)
      .field("_selectedInfo", &T::_selectedInfo);
  c.operation("tapContinue", &T::tapContinue);
}

Ref<ModalFriends> ModalFriends::Make(Mode mode, std::function<void(Held<User>)> selectCallback,
                                     int multiSelectMax,
                                     std::function<void(const Users&)> multiSelectCallback,
                                     Users multiPreSelect) {
  auto dialog = openDialog<ModalFriends>("modal/modalFriends");
  dialog->_mode = mode;
  dialog->_selectCallback = std::move(selectCallback);
  dialog->_multiSelectMax = multiSelectMax;
  dialog->_multiSelectCallback = std::move(multiSelectCallback);
  // Has to be in place before the answer arrives, because gotFriends asks isSelected for each
  // record it makes.
  if (mode == Mode::MultiSelect) dialog->_multiSelected = std::move(multiPreSelect);
  dialog->showSelection();
  dialog->_tray->setFilling(true);
  ServerBase::FriendListSync(later(dialog.get(), [dialog](const auto& reply) {
    dialog->gotFriends(reply->field("fb_friends").list());
  }));
  return dialog;
}

// Each player once, as what he is first: a friend, a member of the club, a friend on the network.
void ModalFriends::gotFriends(const List& networkFriends) {
  using Source = FriendRecord::Source;
  // Starting with the player's own id keeps him out of the list, even if the club's rows contain
  // him.
  std::set<std::string> seen{Game::Me->id()};
  std::vector<FriendRecord> records;
  auto add = [&](const std::string& id, Source source) {
    // The relation is looked up whatever the source, so a player who is dropped as a friend can't
    // come back as a club member or from the network.
    const std::string state = Relation::With(id);
    if (state == Relation::Blockee || (state == Relation::Blocked && _mode == Mode::Select)) return;
    // The first source to name a player wins here, so the order of the three loops below decides
    // which source his record shows.
    if (seen.insert(id).second) records.emplace_back(id, source, _mode, isSelected(userOf(id)));
  };
  for (OstrandRow& row : Game::Me->getRowSet("friends"))
    if (Relation::Of(row) != Relation::None) add(row.getString("userid"), Source::FriendList);
  if (auto club = Game::Me->alliance())
    for (OstrandRow& member : club->getRowSet("members"))
      add(member.getString("userid"), Source::Alliance);
  for (const Value& id : networkFriends) add(textForm(id), Source::Facebook);
  Fill(*_tray, InOrder(std::move(records)));
}

void ModalFriends::wasSelected(Held<User> user) {
  // Taking the callback out of the member first makes it run at most once: a later close finds it
  // empty.
  auto callback = std::exchange(_selectCallback, {});
  // The qualified call is needed, since this class's own close() calls wasSelected and would
  // recurse without end.
  MonoModal::close();
  if (callback) callback(std::move(user));
}

bool ModalFriends::isSelected(const Held<User>& user) const {
  return std::ranges::count(_multiSelected, user) > 0;
}

bool ModalFriends::multiSelect(const Held<User>& user) {
  // Erase returns how many it removed, so zero means that he was not selected yet. With A and B
  // chosen, B again leaves A and returns false; B once more restores both and returns true.
  const bool added = std::erase(_multiSelected, user) == 0;
  if (added) _multiSelected.push_back(user);
  showSelection();
  return added;
}

void ModalFriends::showSelection() {
  _buttonContinue->show(_mode == Mode::MultiSelect);
  _selectedInfo->node().show(_mode == Mode::MultiSelect);
  _selectedInfo->setText(
      localized(Localization::SELECTED_COUNT_TOTAL, {_multiSelected.size(), _multiSelectMax}));
}

void ModalFriends::tapContinue() {
  // This is the one place that reports a multiple choice; closing the dialog any other way drops
  // it. The close that follows still runs _selectCallback, if there is one, with null.
  if (auto callback = std::exchange(_multiSelectCallback, {})) callback(_multiSelected);
  close();
}
