/*
 * Fills a dialog whose tabs are states: entering a state clears its list and asks the server for
 * the rows. Make opens the dialog in the loading state, and one frame later the start toggle is
 * set, whose name toTab translates into a state. Paging changes the event offset and enters the
 * leaderboard state again, so each page is a new request. Both lists show that they are filling
 * until their reply is in.
 */
#include "club_board/standings/ModalClubTournament.h"

#include "base/Dates.h"
#include "base/Numbers.h"
#include "core/dialogs/OpenDialog.h"
#include "core/helpers/SettingHelpers.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/widgets/ToggleStateButton.h"
#include "core/widgets/ToggleStateGroup.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/ui/Group.h"
#include "engine/ui/Text.h"
#include "main_screen/events/EventSync.h"
#include "server/commands/Server.h"
#include "server/commands/ServerBase.h"
#include "server/transport/ServerRequest.h"

// In the order of Tab.
static constexpr const char* tournamentToggles[] = {"toggleAllTime", "toggleLeaderboard",
                                                    "toggleHelp"};

class ModalClubTournament::StateLoading : public MonoState {};
class ModalClubTournament::StateHelp : public MonoState {};

class ModalClubTournament::StateAllTime : public MonoState {
  void enter(const Map&) override {
    auto tray = machine<ModalClubTournament>()->_leaderboardAllTime;
    tray->clear();
    tray->setFilling(true);
    // The reply is bound to the tray and not to this state, so it can still fill the list after
    // the player has gone to another tab.
    Server::ClubLeaders(later(tray.get(), [tray](const Held<ServerRequest>& request) {
      tray->clear();  // the tab may have been opened twice
      tray->fillWith(request->field("leaders").list());
      tray->setFilling(false);
    }));
  }
};

class ModalClubTournament::StateLeaderboard : public MonoState {
  void enter(const Map&) override {
    _m = machine<ModalClubTournament>();
    _m->_currentEventText->setText("");
    _m->_leaderboard->clear();
    _m->_leaderboard->setFilling(true);
    // Input is off until show turns it on again, so the player cannot page on while a reply is
    // awaited.
    stateGameObject()->need<Group>().interactable = false;
    constexpr int most = 25;
    // The offset picks the event: 0 asks for the present one, 2 for the one two back.
    ServerBase::EventLeadersByType(
        EventSync::ClubBoard, later(this, [this](const auto& request) { show(request->parsed()); }),
        _m->_eventOffset, most, true, false);
  }

  // The player's own club comes last when it is not among the best.
  void show(const Map& reply) {
    stateGameObject()->need<Group>().interactable = true;
    List clubs = reply["scores"].list();
    // With 25 clubs in the reply and the player's own outside them, the list gets 26 rows. When
    // in_top is 1 the club is already among them and would otherwise appear twice.
    if (reply["in_top"] != 1 && reply["me"].isMap()) clubs.push_back(reply["me"]);
    _m->_leaderboard->fillWith(clubs);
    _m->_leaderboard->setFilling(false);

    // An event that has a successor is over. It is named by its end date, the running one by a
    // fixed text.
    const bool past = reply["next_event_id"].toInt().value_or(-1) > 0;
    const double end = reply["endTime"].toDouble().value_or(0);
    _m->_currentEventText->setText(past ? Dates::Local(end, DateForm::Short)
                                        : localized(Localization::CURRENT_EVENT));
    // The buttons appear where there is an event to go to. The right one stays hidden on the
    // running event, which keeps the offset from falling below 0.
    _m->_buttonLeftClubs->show(reply["prev_event_id"].toInt().value_or(-1) > 0);
    _m->_buttonRightClubs->show(past);
  }

  Ref<ModalClubTournament> _m;
};

void ModalClubTournament::describe(Class<ModalClubTournament>& c) {
  using M = ModalClubTournament;
  c.field("_toggles", &M::_toggles)
      .field("_leaderboard", &M::_leaderboard)
      .field("_leaderboardAllTime", &M::_leaderboardAllTime);
  c.field("_currentEventText", &M::_currentEventText).field("_clubClearText", &M::_clubClearText);
  c.field("_buttonLeftClubs", &M::_buttonLeftClubs)
      .field("_buttonRightClubs", &M::_buttonRightClubs);
  c.operation("tapLeftClubs", &M::tapLeftClubs).operation("tapRightClubs", &M::tapRightClubs);
  c.states<StateLoading, StateAllTime, StateLeaderboard, StateHelp>();
}

Ref<ModalClubTournament> ModalClubTournament::Make(Tab startTab) {
  auto dialog = openDialog<ModalClubTournament>("modal/modalClubTournament");
  dialog->make(startTab);
  return dialog;
}

void ModalClubTournament::make(Tab startTab) {
  toState<StateLoading>();
  const std::string points =
      Numbers::Grouped(SettingHelpers::settingInt(Setting::ClubBoardClearedPoints));
  _clubClearText->setText(localized(Localization::COMPLETE_CLUB_BOARD, {points}));
  nextFrame(later(this, [this, startTab] {
    // Listening starts before the toggle is set, so that setting it also opens the first tab.
    _toggles->onToggleChanged.listen(
        this, [this](ToggleStateButton* toggle) { toTab(toggle->node().name); });
    _toggles->setToggle(std::string(tournamentToggles[int(startTab)]));
  }));
}

// The toggles' node names must match the names in the table, as a name that is not found there
// changes no state. The offset goes back to 0, so a tab opened by its toggle starts with the
// present event.
void ModalClubTournament::toTab(const std::string& toggle) {
  _eventOffset = 0;
  if (toggle == tournamentToggles[int(Tab::Alltime)]) toState<StateAllTime>();
  if (toggle == tournamentToggles[int(Tab::Event)]) toState<StateLeaderboard>();
  if (toggle == tournamentToggles[int(Tab::Help)]) toState<StateHelp>();
}

// Going back from offset 0 gives 1, and going forward from there gives 0 again. Outside the
// leaderboard nothing happens, since no other tab uses the offset.
void ModalClubTournament::page(int back) {
  if (!state<StateLeaderboard>()) return;
  _eventOffset += back;
  // The state is entered again from itself; its enter sends the request with the new offset.
  toState<StateLeaderboard>();
}
