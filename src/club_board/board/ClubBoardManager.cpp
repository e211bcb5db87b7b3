/*
 * Finds or creates the club's board for the main screen and switches it on and off with the club
 * panel. start() takes up a board kept from an earlier scene, or has one built once the main queue
 * is complete and an event runs. takeUp() waits for an unfinished grid, boardCreated() then calls
 * init(), and from there determineState() follows `_open`. Before the scene is loaded anew the
 * manager lets go of the board, which lives on.
 */
#include "club_board/board/ClubBoardManager.h"

#include "club_board/board/ClubBoard.h"
#include "club_board/panel/SharedPanelClub.h"
#include "club_board/views/SharedClubBoardBackground.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "main_screen/arrival/MainQueue.h"
#include "main_screen/events/EventSync.h"
#include "main_screen/shell/MainUserInterface.h"
#include "main_screen/shell/SharedMainNavigator.h"
#include "server/transport/ServerRequest.h"
#include "social/clubs/Alliance.h"
#include "social/people/Relation.h"

class ClubBoardManager::StateCreation : public MonoState {
  void enter(const Map&) override { machine<ClubBoardManager>()->board->disable(); }
};

class ClubBoardManager::StateActive : public MonoState {
  void enter(const Map&) override { machine<ClubBoardManager>()->board->enable(); }
};

class ClubBoardManager::StateDisabled : public MonoState {
  void enter(const Map&) override {
    // The event that ends the scene leads here, too, possibly before there is a board.
    if (auto board = machine<ClubBoardManager>()->board) board->disable();
  }
};

void ClubBoardManager::describe(Class<ClubBoardManager>& c) {
  c.operation("setInputActive", &ClubBoardManager::setInputActive);
  c.states<StateCreation, StateActive, StateDisabled>();
}

Ref<ClubBoard> ClubBoardManager::Board() {
  auto manager = Context::Get<ClubBoardManager>();
  return manager ? manager->board : nullptr;
}

// Who has to do with a block between members, or wants no notices, is not told of each word.
static bool missesWords() {
  if (Game::Me->personal()->getBool("enabled_toast")) return true;  // 1 is off
  const auto club = Game::Me->alliance();
  if (!club) return false;
  // One block in either direction is enough. Such a player is served by the regular question in
  // start() instead.
  for (const auto& member : club->getRowSet("members").toList()) {
    const std::string relation = Relation::With(member->getString("userid"));
    if (relation == Relation::Blocked || relation == Relation::Blockee) return true;
  }
  return false;
}

void ClubBoardManager::start() {
  board = Scene::First<ClubBoard>();
  // The labels are made once, so a board in another language is thrown away; clearing the pointer
  // then leads to createBoard() as on a first start.
  if (board && board->language != LocalizationLoader::MyLanguage()) {
    destroy(board->node());
    board = nullptr;
  }
  if (board)
    takeUp();
  else
    MainQueue::WhenComplete(this, [this] { createBoard(); });
  _firstVisit = MainUserInterface::Navigator()->onOpenClub.add(this, [this] { openClub(); });
  constexpr float untilAskedAgain = 30;
  every(untilAskedAgain, [this] {
    // Without a line the questions would pile up.
    if (_open && board && ServerRequest::QueueIsEmpty() && missesWords()) board->sync();
  });
  Game::OnBeforeSceneReload->listen(this, [this] {
    // The board may still be building and outlives this scene. Its completion must not call this
    // manager any more; the next one subscribes in its own takeUp().
    _created.end();
    toState<StateDisabled>();
  });
}

void ClubBoardManager::createBoard() {
  auto event = EventSync::Current(EventSync::ClubBoard);
  if (!event) {  // it may still begin, or be told
    after(1, [this] { createBoard(); });
    return;
  }
  // The board sits on the background's node, where build() looks for the background among its
  // neighbours.
  board = SharedClubBoardBackground::Make()->node().need<ClubBoard>();
  board->build(event->subType());
  takeUp();
  // Swipes lead to the panel before its button does. It has said there that no event runs.
  auto panel = MainUserInterface::Navigator()->clubPanel();
  if (panel && panel->focused()) panel->init();
}

void ClubBoardManager::takeUp() {
  if (board->built()) return boardCreated();
  // Not too late for a board that was just ordered: the factory works from frame() on, so its
  // completion cannot come before this line.
  _created = board->onBoardCreationComplete.add(this, [this] { boardCreated(); });
  toState<StateCreation>();
}

void ClubBoardManager::boardCreated() {
  board->init();
  // Leaves StateCreation by hand, because determineState() refuses to do so and would otherwise
  // keep the board switched off.
  toState<StateDisabled>();
  determineState();
}

void ClubBoardManager::openClub() {
  // Only the first opening counts; a second call would add the two listeners again.
  _firstVisit.end();
  auto panel = MainUserInterface::Navigator()->clubPanel();
  panel->onShowBoard.listen(this, [this] { setOpen(true); });
  panel->onHideBoard.listen(this, [this] { setOpen(false); });
}

void ClubBoardManager::setOpen(bool open) {
  // Remembered even while there is no board or it is still being built; boardCreated() then acts
  // on it.
  _open = open;
  determineState();
  // Notices of other members may have been missed, or be switched off.
  if (open && board) board->sync();
}

void ClubBoardManager::determineState() {
  if (!board || state<StateCreation>()) return;
  if (_open)
    toState<StateActive>();
  else
    toState<StateDisabled>();
}

// Holds back only a celebration that has not begun, for playPostBoard() asks before the start and
// not later. Ending the pause makes it ask again.
void ClubBoardManager::pausePostBoardAnims(bool paused) {
  _postBoardPaused = paused;
  if (!paused) onPostBoardUnpaused();
}

void ClubBoardManager::setInputActive(bool active) {
  _inputActive = active;
  updateInputAvailable(active);
}
