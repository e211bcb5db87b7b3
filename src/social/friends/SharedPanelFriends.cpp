/*
 * Runs the friends panel: the list, the regular question of who is there, and a counter of open
 * requests. gotFriends builds the list and cuts the ids into the parts in _polls; frame asks for
 * one part at a time, and showPresence writes the answers into the users' rows and moves on to the
 * next. Friends who come later are added through friendAdded. _friends holds the ids already
 * listed, so that nobody appears twice.
 */
#include "social/friends/SharedPanelFriends.h"

#include <vector>

#include "core/assets/FactoryHelpers.h"
#include "core/helpers/SettingHelpers.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDataSource.h"
#include "data/expressions/MLDisplay.h"
#include "data/rows/OstrandRow.h"
#include "data/rows/OstrandRowSet.h"
#include "engine/names/Class.h"
#include "main_screen/shell/MainState.h"
#include "presentation/scenery/SharedMainBackground.h"
#include "server/commands/Server.h"
#include "server/commands/ServerBase.h"
#include "server/transport/ServerTime.h"
#include "services/Services.h"
#include "services/SocialNetwork.h"
#include "social/friends/FriendsList.h"
#include "social/friends/ModalFriends.h"
#include "social/friends/ModalLeaders.h"
#include "social/friends/ModalUserSearch.h"
#include "social/network/ModalFacebookGifts.h"
#include "social/people/Relation.h"
#include "social/people/ShowCount.h"
#include "social/referrals/ModalReferrals.h"

void SharedPanelFriends::describe(Class<SharedPanelFriends>& c) {
  using T = SharedPanelFriends;
  c.field("_friendList", &T::_friendList).field("_referralRewards", &T::_referralRewards);
  c.field("_networkGifts", &T::_networkGifts);
  c.operation("tapReferralInfo", &T::tapReferralInfo)
      .operation("tapFacebookGifts", &T::tapFacebookGifts);
  c.operation("tapSearch", &T::tapSearch).operation("tapLeaders", &T::tapLeaders);
}

Ref<SharedPanelFriends> SharedPanelFriends::Make() {
  auto panel = FactoryHelpers::create<SharedPanelFriends>("shared/sharedPanelFriends");
  panel->_listUpdateFreq = SettingHelpers::settingFloat(Setting::PresencePollSeconds);
  panel->_referralRewards->show(ModalReferrals::AllPayouts());
  panel->_networkGifts->show(Services::Has<SocialNetwork>());
  // Must come before GetRaw: with a fresh cache that can call back at once, and gotFriends fills
  // the list before Make returns.
  panel->_friendList->setFilling(true);
  FriendsList::GetRaw(later(panel.get(), [panel](const auto& reply) {
    panel->gotFriends(reply->field("fb_friends").list());
  }));
  return panel;
}

void SharedPanelFriends::onFocus() {
  Panel::onFocus();
  // There may be no background to darken.
  if (auto background = MainState::Background()) background->toDark();
}

void SharedPanelFriends::tapReferralInfo() { ModalReferrals::Make(); }
void SharedPanelFriends::tapFacebookGifts() { ModalFacebookGifts::Make(false); }
void SharedPanelFriends::tapSearch() { ModalUserSearch::Make(); }
void SharedPanelFriends::tapLeaders() { ModalLeaders::Make(); }

// --- The list ---

void SharedPanelFriends::gotFriends(const List& networkFriends) {
  using Record = ModalFriends::FriendRecord;
  std::vector<Record> records;
  auto add = [&](const std::string& id, Record::Source source) {
    // The first source to name a player wins, so a friend in the game who is also on the network
    // is listed as the former.
    if (_friends.insert(id).second) records.emplace_back(id, source, ModalFriends::Mode::Explore);
  };
  OstrandRowSet& friends = Game::Me->getRowSet("friends");
  for (OstrandRow& row : friends)
    if (Relation::Of(row) != Relation::None)
      add(row.getString("userid"), Record::Source::FriendList);
  for (const Value& id : networkFriends) add(textForm(id), Record::Source::Facebook);

  // Sorted before the ids are cut into parts, so the players at the top of the list are asked
  // about first.
  records = ModalFriends::InOrder(std::move(records));
  constexpr size_t askedAtOnce = 500;  // the server answers for a thousand
  for (size_t i = 0; i < records.size(); ++i) {
    // Index 0 opens the first part, so back() is valid from then on. With 1200 records, parts open
    // at 0, 500 and 1000, and the last holds 200 ids.
    if (i % askedAtOnce == 0)
      _polls.push_back(records[i].userId);
    else
      _polls.back() += "," + records[i].userId;
  }
  ModalFriends::Fill(*_friendList, records);
  // Makes the first question wait a full interval after the list has been built.
  _lastPoll = ServerTime::NowAccurate();

  // Listened to only now, when _friends is complete; earlier, an update could add a player whom
  // the loops above were about to list.
  friends.onUpdate.listen(this, [this](OstrandRow& row) { friendAdded(row.getString("userid")); });
  friends.onDelete.listen(this, [this](OstrandRow& row) {
    // Frees the id, so that a new friendship with the same player adds a line again.
    if (Relation::Of(row) != Relation::None) _friends.erase(row.getString("userid"));
  });
}

bool SharedPanelFriends::isMissing(const std::string& userId) const {
  // An update may also be the end of a relation, so it is not enough that the id is unlisted.
  return !_friends.contains(userId) && Relation::With(userId) != Relation::None;
}

// His name has to be fetched first. Two notices can come before that answer.
void SharedPanelFriends::friendAdded(const std::string& userId) {
  if (!isMissing(userId)) return;
  auto known = [this, userId](const auto&) {
    // Tested again because the relation may have ended while the card was being fetched.
    if (!isMissing(userId)) return;
    using Record = ModalFriends::FriendRecord;
    const Record record(userId, Record::Source::FriendList, ModalFriends::Mode::Explore);
    _friends.insert(userId);
    _polls.push_back(userId);  // a part of its own: another may be under way
    _friendList->addDefaultChicklet(std::make_shared<TieInDataSource>(record.toDictionary()));
  };
  ServerBase::GetPlayerCard(userId, 0, later(this, known));
}

// --- Presence ---

// All parts are asked for in a row, and then there is a pause.
void SharedPanelFriends::frame() {
  Panel::frame();
  if (_updating || !focused() || _polls.empty()) return;
  // The pause applies only before part 0. With three parts, 1 and 2 each follow in a frame after
  // the previous answer; then the index is back at 0 and the wait counts from the answer to part
  // 2.
  if (_nextPoll == 0 && ServerTime::NowAccurate() - _lastPoll <= _listUpdateFreq) return;
  _updating = true;
  Server::LobbyPresenseUpdate(_polls[_nextPoll], later(this, [this](const auto& reply) {
                                showPresence(reply->field("data"));
                              }));
}

// Of each player the answer has the time when the server last heard of him, and his round. His row
// keeps them, since every view is drawn from it, also when something else changes there.
void SharedPanelFriends::showPresence(const Value& data) {
  _updating = false;
  _lastPoll = ServerTime::NowAccurate();
  // The size can't be zero, since an answer follows a question and parts are never removed. If a
  // friend is added while part 1 of two is under way, (1 + 1) % 3 gives 2 and his part is still
  // asked in this round.
  _nextPoll = (_nextPoll + 1) % _polls.size();
  for (auto [id, heard] : data.map()) {  // none after a refusal: nobody has gone offline for that
    // Creates the row if the user has none yet, so that presence has a place to be kept.
    auto row = userOf(id)->getOrCreateDefaultRow();
    row->set("current_round", heard.at(1));
    row->set("last_request", heard.at(0));
  }
}

// --- Requests ---

void FriendRequestCounter::describe(Class<FriendRequestCounter>& c) {
  c.field("_counter", &FriendRequestCounter::_counter);
}

void FriendRequestCounter::create() {
  // Without a signed-in player there are no rows to listen to, so the counter is hidden and create
  // ends here.
  if (!Game::Me) return _counter->hide();
  Game::Me->getRowSet("friends").OnFrameAfterChange.listen(this, [this] { recount(); });
  // The listener reports only later changes; the requests already there need this first count.
  recount();
}

void FriendRequestCounter::recount() {
  // Counted afresh each time instead of adding and subtracting, so the number can't drift away
  // from the rows.
  const auto asked = Game::Me->getRowSet("friends").where("state", "=", Relation::Asked);
  showCount(*_counter, int(asked->count()));
}
