/*
 * Shows who leads the player's club in this event and, once unfolded, the members behind. init
 * subscribes to the score rows and the member rows, and a change in either leads to refresh, as
 * does a tap. refresh works out everything anew from the club's rows, so no ranking is kept
 * between calls.
 */
#include "club_board/standings/ClubLeaderMachine.h"

#include <algorithm>

#include "base/Numbers.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDataSource.h"
#include "data/binding/TieInDispatcher.h"
#include "engine/names/Class.h"
#include "main_screen/avatars/SharedAvatar.h"
#include "social/clubs/Alliance.h"

void ClubLeaderMachine::describe(Class<ClubLeaderMachine>& c) {
  c.field("_membersTray", &ClubLeaderMachine::_membersTray)
      .field("_membersArea", &ClubLeaderMachine::_membersArea);
  c.field("_avatarObj", &ClubLeaderMachine::_avatarObj)
      .field("_heights", &ClubLeaderMachine::_heights);
  c.operation("tapLeader", &ClubLeaderMachine::tapLeader).states<StateVacant, StateMembers>();
}

void ClubLeaderMachine::init() {
  auto club = Game::Me->alliance();
  if (!club) return;
  _scored = club->getRowSet("event_stats").OnFrameAfterChange.add(this, [this] { refresh(); });
  _joined = club->getRowSet("members").OnFrameAfterChange.add(this, [this] { refresh(); });
  _membersArea->hide();
  refresh();
}

void ClubLeaderMachine::tapLeader() {
  _membersArea->show(!_membersArea->ownShown());
  refresh();
}

void ClubLeaderMachine::refresh() {
  auto club = Game::Me->alliance();
  if (!club) return;
  auto rows = club->getRowSet("event_stats").sort("score", true);
  // Those who have left keep their points, but lead nobody.
  const OstrandRowSet& members = club->getRowSet("members");
  // This has to come before the test for empty rows and the reading of rows[0]: a club whose
  // scorers have all left is vacant.
  std::erase_if(rows, [&](const auto& row) { return !members.get(row->getInt("userid")); });
  if (rows.empty()) {
    toState<StateVacant>();
    return;
  }

  toState<StateMembers>();
  _avatarObj->need<SharedAvatar>().make(rows[0]->getString("userid"));
  node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(
      Map{{"leaderScore", Numbers::Grouped(rows[0]->getInt("score"))}}));
  // While the area is folded the list is left as it was; tapLeader calls refresh after unfolding,
  // which brings it up to date.
  if (!_membersArea->ownShown()) return;
  // The index is the number of followers, held to the last height: with four heights, two
  // followers take index 2 and nine take index 3. There must be at least one height.
  _membersArea->setSizeDelta(
      {_membersArea->sizeDelta().x, _heights.at(std::min(rows.size(), _heights.size()) - 1)});
  _membersTray->clear();
  for (size_t place = 1; place < rows.size(); ++place) {
    auto member = std::make_shared<TieInDataSource>(rows[place]);
    // Index 0 is the leader, who is shown above, so the list starts with index 1 as rank 2.
    member->set("rank", place + 1);
    _membersTray->addDefaultChicklet(member);
  }
}
