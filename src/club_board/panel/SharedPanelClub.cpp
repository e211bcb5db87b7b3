/*
 * Runs the club page: decides from the player's membership what it shows, and links its buttons
 * and numbers to the board, the turn validation and the server. init is the way into every visit:
 * it enters StateNoClub, or StateLoading, which asks for the rank and goes on to StateClub. It
 * runs again on focus, on a change of club and when another event begins or ends. While StateClub
 * lasts, its frame keeps the clock and brings up news and hints one at a time. Leaving the focus
 * turns off board touch, drops the hint and hides the board.
 */
#include "club_board/panel/SharedPanelClub.h"

#include <utility>

#include "base/Numbers.h"
#include "club_board/board/ClubBoard.h"
#include "club_board/board/ClubBoardLoader.h"
#include "club_board/board/ClubBoardManager.h"
#include "club_board/board/ClubBoardSlots.h"
#include "club_board/board/ClubMediator.h"
#include "club_board/hand/ClubTileConverter.h"
#include "club_board/panel/ClubSlidingPanel.h"
#include "club_board/panel/SharedFloatingMessage.h"
#include "club_board/standings/ClubLeaderMachine.h"
#include "club_board/standings/ModalClubTournament.h"
#include "club_board/touch/MainTouchManager.h"
#include "club_board/views/SharedClubBoardTiles.h"
#include "club_board/words/ClubTurnValidation.h"
#include "core/assets/FactoryHelpers.h"
#include "core/assets/ImageHelpers.h"
#include "core/dialogs/ModalMessage.h"
#include "core/helpers/Countdown.h"
#include "core/helpers/FormatHelpers.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDataSource.h"
#include "data/binding/TieInDispatcher.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/text/Theme.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Button.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "main_screen/events/EventSync.h"
#include "main_screen/shell/MainState.h"
#include "main_screen/shell/MainUserInterface.h"
#include "main_screen/shell/Panel.h"
#include "main_screen/shell/SharedMainNavigator.h"
#include "presentation/scenery/SharedMainBackground.h"
#include "server/commands/Server.h"
#include "server/commands/ServerBase.h"
#include "server/transport/ServerRequest.h"
#include "social/clubs/Alliance.h"
#include "social/clubs/ModalAllianceCreate.h"
#include "social/clubs/ModalAllianceInfo.h"
#include "social/clubs/ModalAllianceNewsUpdated.h"
#include "social/clubs/ModalAllianceSearch.h"
#include "tutorial/engine/Tutorial.h"

static Held<EventSync::Event> clubEvent() { return EventSync::Current(EventSync::ClubBoard); }
// An id of 0 stands for no event, so the start and the end of an event both show up as a changed
// id.
static int idOf(const Held<EventSync::Event>& event) { return event ? event->id() : 0; }
static std::string timeLeftOf(const EventSync::Event& event) {
  return FormatHelpers::TimeToHuman(event.timeLeft(), 2);
}

static const Ref<ClubTileConverter>& convertor() {
  // This needs a board. Between events there is none, so callers must have made sure of it.
  return ClubBoardManager::Board()->slots->sharedSlots->convertor();
}

// --- States ---

class SharedPanelClub::StateNoClub : public MonoState {
  void enter(const Map&) override { machine<SharedPanelClub>()->onHideBoard(); }
};

class SharedPanelClub::StateClub : public MonoState {
  void enter(const Map&) override {
    _m = machine<SharedPanelClub>();
    _m->_leaderArea->init();
    Context::Get<MainTouchManager>()->setActive(true);
    // The count is set before the board is shown, so the strip does not start from the number of
    // an earlier visit.
    _m->setTileCount();
    _m->onShowBoard();
    // The time and the bar are filled in now and not a frame later. _hintIsDue is still false, so
    // of the two things speak can bring up, only the news can come from this call.
    frame();
    const auto board = ClubBoardManager::Board();
    // The two lists are opposites: one set of views is for a running event, the other for the time
    // between events.
    for (const auto& view : _m->_withBoard) view->show(bool(board));
    for (const auto& view : _m->_withoutBoard) view->show(!board);
    showRecord();
    Game::Me->alliance()->getRowSet("alliances").OnFrameAfterChange.listen(this, [this] {
      showRecord();
    });
    // Between two events there is nothing to lay or to hint at, but the club is at home.
    if (!board) return MainState::Background()->toRegular();
    MainState::Background()->toHidden();
    // Each update of the board may bring new tiles and a new rank, so both are read again from the
    // loader's boardInfo.
    board->loader->onCurrentBoardUpdated.listen(this, [this, loader = board->loader] {
      _m->setTileCount();
      _m->showRank(loader->boardInfo->rank);
    });
    // The draw button's look depends on how the convertor is paid, so it is chosen again on each
    // of its updates, and once below for the present state.
    convertor()->onUpdated.listen(this, [this] { _m->chooseButton(); });
    _m->chooseButton();
    // The need is judged once on entry. The hint itself waits until speak finds the page free for
    // it.
    _hintIsDue = SharedFloatingMessage::Needed();
  }

  // The club may be renamed while the panel lies open.
  void showRecord() {
    const auto club = Game::Me->alliance();
    // The rows may change because the player is no longer in a club, and then there is nothing to
    // show.
    if (!club) return;
    _m->_clubName->setText(club->name());
    // With a board only the name is refreshed; the record is filled for the page without one.
    if (ClubBoardManager::Board()) return;
    _m->_record->dispatch(std::make_shared<TieInDataSource>(
        Map{{"club", club->id()}, {"name", club->name()}, {"members", club->membersText()}}));
  }

  void frame() override {
    // _eventId was taken when this state was made. If event 7 ends, the id becomes 0 and the page
    // starts over; when event 8 begins, it does so again. Out of focus this can wait, as onFocus
    // runs init anyway.
    const auto event = clubEvent();
    // The week is over, and so is its board.
    if (_m->focused() && idOf(event) != _eventId) return _m->init();
    if (event)
      _countdown.show(*_m->_eventTimeLeft, event->timeLeft());
    else
      _m->_eventTimeLeft->setText("");
    _m->_eventTimeProgress->setFill(event ? event->progress() : 0);
    // News and hints hold back while the page is out of focus, the tutorial plays or a dialog is
    // open. They stay due and are tried again on the next frame.
    if (_m->focused() && !Tutorial::Playing("club") && MonoModal::OpenModals().empty()) speak();
  }

  // One thing after the other: who has just joined hears his club and the tutor first.
  void speak() {
    // The exchange clears the flag even if there is no news, so the club is asked once in each
    // visit.
    const auto club = std::exchange(_newsAreDue, false) ? Game::Me->alliance() : nullptr;
    if (club && club->hasUnseenNews()) {  // the page about the club shows them, too
      ServerBase::AllianceSeenNews();
      ModalAllianceNewsUpdated::Make();
    } else if (std::exchange(_hintIsDue, false)) {
      // Both places are taken at rest, as the page may still be sliding in when the hint is made.
      _m->_floatingMessage = SharedFloatingMessage::Make(_m->atRest(*_m->_drawingTransform),
                                                         _m->atRest(*_m->_floatingTransform));
    }
  }

  Ref<SharedPanelClub> _m;
  Countdown _countdown;
  const int _eventId = idOf(clubEvent());
  bool _newsAreDue = true, _hintIsDue = false;
};

class SharedPanelClub::StateLoading : public MonoState {
  void enter(const Map&) override {
    Server::ClubInfo(later(this, [this](const Held<ServerRequest>& request) {
      auto m = machine<SharedPanelClub>();
      m->showRank(request->field("rank"));
      // The answer may come after the player has left the page or the club. Going on would then
      // turn on board touch for a page that nobody sees, or read a club that is gone.
      if (m->focused() && Game::Me->alliance()) toState<StateClub>();
    }));
  }
};

void SharedPanelClub::describe(Class<SharedPanelClub>& c) {
  using P = SharedPanelClub;
  c.field("_clubName", &P::_clubName)
      .field("_eventTimeLeft", &P::_eventTimeLeft)
      .field("_eventTimeProgress", &P::_eventTimeProgress);
  c.field("_leaderArea", &P::_leaderArea)
      .field("_clubSlidingPanel", &P::_clubSlidingPanel)
      .field("_tilesTotal", &P::_tilesTotal);
  c.field("_submitGlow", &P::_submitGlow).field("_submit", &P::_submit).field("_group", &P::_group);
  c.field("_draw", &P::_draw).field("_drawIcon", &P::_drawIcon).operation("tapDraw", &P::tapDraw);
  c.field("_bottomPanel", &P::_bottomPanel).field("_record", &P::_record);
  c.field("_withBoard", &P::_withBoard).field("_withoutBoard", &P::_withoutBoard);
  c.field("_floatingTransform", &P::_floatingTransform)
      .field("_drawingTransform", &P::_drawingTransform);
  c.field("_tileSlotsLocation", &P::_tileSlotsLocation)
      .field("_convertorLocation", &P::_convertorLocation);
  c.field("_giftLocation", &P::_giftLocation).field("_trashLocation", &P::_trashLocation);
  c.operation("tapJoinClub", &P::tapJoinClub)
      .operation("tapCreateClub", &P::tapCreateClub)
      .operation("tapClubInfo", &P::tapClubInfo);
  c.operation("tapTourneyInfo", &P::tapTourneyInfo)
      .operation("tapSubmit", &P::tapSubmit)
      .operation("tapBoardInfo", &P::tapBoardInfo);
  c.operation("tapTileCount", &P::tapTileCount).operation("tapTimeCount", &P::tapTimeCount);
  c.states<StateLoading, StateNoClub, StateClub>();
}

// --- Coming and going ---

Ref<SharedPanelClub> SharedPanelClub::Make() {
  auto panel = FactoryHelpers::create<SharedPanelClub>("shared/sharedPanelClub");
  panel->make();
  return panel;
}

void SharedPanelClub::make() {
  placeOnScreen();
  auto addNewTiles = [] {
    // The board is looked up at each call and not captured, since it may be missing or replaced
    // between events.
    if (auto board = ClubBoardManager::Board()) board->slots->addNewTiles();
  };
  Game::Me->getRowSet("letter_tiles").OnFrameAfterChange.listen(this, addNewTiles);
  // The listener hears of changes only; this call hands over the tiles that the player already
  // owns.
  nextFrame(later(this, addNewTiles));
  Game::Me->getRowSet("users").OnFrameAfterChange.listen(this, [this] { followMembership(); });
  ClubMediator::onTilePlayed->listen(this, [this] { updateSubmitGlow(); });
  // The panel hears of every submitted word here, and afterSubmit tells accepted ones from refused
  // ones.
  Context::Get<ClubTurnValidation>()->onSubmitted.listen(this, [this] { afterSubmit(); });
  Context::Get<ClubBoardManager>()->updateInputAvailable.listen(
      this, [this](bool input) { disableInput(input); });
  // Nothing has been laid yet to trigger the listener, so the button gets its first look here.
  updateSubmitGlow();
}

void SharedPanelClub::ClubJoined() {
  // The board changes club first, so that init finds its loader following the new one. A panel out
  // of focus is left alone, because its next onFocus runs init.
  if (auto board = ClubBoardManager::Board()) board->joinClub();
  auto nav = MainUserInterface::Navigator();
  if (auto panel = nav ? nav->clubPanel() : nullptr; panel && panel->focused()) panel->init();
}

// Joining and leaving need the same steps, as init reads the membership afresh and picks the state
// by it.
void SharedPanelClub::ClubLeft() { ClubJoined(); }

// Also for a member who is put out, or joins on another device.
void SharedPanelClub::followMembership() {
  // The user's row changes for many reasons; the page starts over only if the club differs from
  // the one that init stored. Once init has run for the new club, later changes pass without
  // effect.
  if (focused() && Game::Me->getInt("alliance") != _clubId) ClubJoined();
}

void SharedPanelClub::init() {
  _clubId = Game::Me->getInt("alliance");
  dropHint();
  // Board touch stays off while loading and for players without a club; StateClub turns it on.
  Context::Get<MainTouchManager>()->setActive(false);
  if (auto board = ClubBoardManager::Board();
      board && !board->loader->follows(Game::Me->alliance()))
    board->joinClub();
  // An alliance of 0 means no club.
  if (_clubId)
    toState<StateLoading>();
  else
    toState<StateNoClub>();
  // The dark background is for loading and for players without a club. StateClub replaces it when
  // it is entered.
  MainState::Background()->toDark();
}

void SharedPanelClub::onFocus() {
  Panel::onFocus();
  init();
}

void SharedPanelClub::onCentered() {
  Panel::onCentered();
  if (auto board = ClubBoardManager::Board()) board->centered();
}

void SharedPanelClub::onLeaveFocus() {
  Panel::onLeaveFocus();
  Context::Get<MainTouchManager>()->setActive(false);
  dropHint();
  // The state itself is not left here. Its frame tests the focus before it speaks or starts over,
  // and the next onFocus picks a state anew.
  onHideBoard();
}

void SharedPanelClub::resized() {
  auto placeTray = [] {
    if (auto board = ClubBoardManager::Board()) board->slots->sharedSlots->animateIn();
  };
  if (focused()) nextFrame(later(this, placeTray));  // by then its markers have moved
}

Vector SharedPanelClub::atRest(const Node& marker) const {
  // The panel's distance from its parent's centre is taken off the marker. If the panel is centred
  // at x 1620 in a parent centred at 540, it is 1080 away, and a marker at 1500 comes to rest at
  // 420.
  return marker.worldPosition() - (node().centre() - node().parent()->centre());
}

// --- What it shows ---

void SharedPanelClub::slideBottom(float y) {
  Tween::AnchoredY(_bottomPanel, y, 0.75f).ease(Ease::Linear);
}

// The argument is the new setting and not a request to block: true lets the group take input,
// false stops it.
void SharedPanelClub::disableInput(bool input) { _group->interactable = input; }

// The -1 leaves the tile count as it is, just as setTileCount leaves the score.
void SharedPanelClub::updateScore(int score) { _clubSlidingPanel->updateDisplay(score, -1); }

void SharedPanelClub::showRank(const Value& rank) {
  // A score or rank that does not give an integer is shown as 0.
  updateScore(rank["score"].toInt().value_or(0));
  _clubSlidingPanel->updateClubRank(rank["rank"].toInt().value_or(0));
}

void SharedPanelClub::setTileCount() {
  // The same on every board.
  const int mostTiles = TypeSelect::Select("gameboards_club", 1)->getInt("max_tiles");
  _tilesTotal->setText("/" + Numbers::Grouped(mostTiles));
  auto board = ClubBoardManager::Board();
  auto info = board ? board->loader->boardInfo : nullptr;
  // The total is set by now even without a board. The count needs loaded board info, and until
  // there is some the strip keeps its last number.
  if (!info) return;
  _clubSlidingPanel->updateDisplay(-1, int(info->tiles.size()));
}

void SharedPanelClub::chooseButton() {
  const bool isEmpty = ClubBoardSlots::HandTotal() == 0, byAd = convertor()->paidByAd();
  // Exactly one of the two buttons shows: submit while there are tiles in hand, draw when the hand
  // is empty.
  _submit->node().show(!isEmpty);
  _draw->node().show(isEmpty);
  // Icon and colour must change together, as each icon has a colour of its own for the way the
  // tiles are paid.
  ImageHelpers::SetImage(*_drawIcon, byAd ? "icons/glyph/video" : "icons/currency/club_tile");
  _drawIcon->setColour(Theme::App().colour(byAd ? "ink_on_marigold" : "white"));
}

void SharedPanelClub::updateSubmitGlow() {
  auto validation = Context::Get<ClubTurnValidation>();
  // The glow asks for a valid play, the button only for tiles on the board. A word that does not
  // count yet can thus be submitted, but without the glow. If there is no validation, both are
  // off.
  Tween::Fade(_submitGlow, validation && validation->validPlayOnBoard() ? 1 : 0, 0.5f);
  _submit->setInteractable(validation && !validation->getPlacedTiles().empty());
}

// The first word that was accepted ends the guidance.
void SharedPanelClub::afterSubmit() {
  updateSubmitGlow();
  // A refused word leaves the hint in place for another try, and without a hint there is no
  // praise. The button is refreshed above in either case.
  if (!_floatingMessage || !Context::Get<ClubTurnValidation>()->accepted()) return;
  ModalMessage::Make(localized(
      "Great Word!\n\nKeep drawing more tiles and making more words to earn coins and points for "
      "your club."));
  dropHint();
}

void SharedPanelClub::dropHint() {
  // The member is emptied before the hint fades, so a second call finds nothing, and a new hint
  // can be made while the old one is still on its way out.
  if (auto hint = std::exchange(_floatingMessage, nullptr)) hint->animateOut();
}

// --- Buttons ---

void SharedPanelClub::tapJoinClub() { ModalAllianceSearch::Make(); }
void SharedPanelClub::tapCreateClub() { ModalAllianceCreate::Make(); }
void SharedPanelClub::tapClubInfo() { ModalAllianceInfo::Make(); }
void SharedPanelClub::tapTourneyInfo() {
  ModalClubTournament::Make(ModalClubTournament::Tab::Event);
}
void SharedPanelClub::tapSubmit() { Context::Get<ClubTurnValidation>()->submit(); }
void SharedPanelClub::tapDraw() { convertor()->press(); }
void SharedPanelClub::tapBoardInfo() { Context::Get<ClubBoardManager>()->toBoardInfo(); }

void SharedPanelClub::tapTileCount() {
  const std::string points =
      Numbers::Grouped(SettingHelpers::settingInt(Setting::ClubBoardClearedPoints));
  ModalMessage::Make(
      localized("Once your club hits the maximum allowed tiles your Club Board will clear. "
                "Clearing a board gives your club a fresh board to play on, {0} Club Points and "
                "all members next plays will have a new board bonus!",
                {points}));
}

void SharedPanelClub::tapTimeCount() {
  const auto event = clubEvent();
  // The event may have ended since the page was filled, and then there is no time left to tell.
  if (!event) return;
  ModalMessage::Make(
      localized("The weekly club event will end in {0}. Make sure to play words to be the winning "
                "club when the results are tallied!",
                {timeLeftOf(*event)}));
}
