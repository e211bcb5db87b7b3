/*
 * Takes the club's board through its states: the grid is built, the board is loaded, and then it
 * is either played on or, if it was cleared, celebrated first. build() ends in
 * onBoardCreationComplete; after it init() subscribes and calls load(), which chooses between
 * StateBoard and StatePostBoard by what the loader knows. Tiles reach the grid through the
 * factory's queue, so whatever needs them in place waits for the callback of addTiles(). `tiles`
 * owns the tiles, while `tilesHand` and `tilesBoard` hold plain pointers that must be kept in step
 * with it.
 */
#include "club_board/board/ClubBoard.h"

#include <utility>

#include "club_board/board/ClubBoardCell.h"
#include "club_board/board/ClubBoardFactory.h"
#include "club_board/board/ClubBoardLoader.h"
#include "club_board/board/ClubBoardManager.h"
#include "club_board/board/ClubBoardSlots.h"
#include "club_board/board/ClubBoardTiles.h"
#include "club_board/board/ClubTile.h"
#include "club_board/hand/ClubDropTarget.h"
#include "club_board/hand/ClubTileGift.h"
#include "club_board/panel/ClubSlidingPanel.h"
#include "club_board/panel/SharedPanelClub.h"
#include "club_board/standings/SharedBoardClearedStats.h"
#include "club_board/touch/ClubBoardMotor.h"
#include "club_board/touch/MainTouchManager.h"
#include "club_board/views/SharedClubBoard.h"
#include "club_board/views/SharedClubBoardBackground.h"
#include "club_board/views/SharedClubBoardTiles.h"
#include "club_board/views/SharedClubTile.h"
#include "core/helpers/ConversionHelpers.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "main_screen/shell/MainUserInterface.h"
#include "main_screen/shell/SharedMainNavigator.h"
#include "social/clubs/Alliance.h"

static Ref<SharedPanelClub> openedClubPanel() {
  auto nav = MainUserInterface::Navigator();
  return nav ? nav->clubPanel() : nullptr;
}

// --- States ---

class ClubBoard::StateCreation : public MonoState {};
class ClubBoard::StateLoading : public MonoState {};

class ClubBoard::StateBoard : public MonoState {
  void enter(const Map&) override {
    auto board = machine<ClubBoard>();
    board->sharedClubBoard->fullScreenBoard();
    board->_factory->addTiles(TileAnimation::Creation, 0.1f, 3);
    // The ids differ when the last load was refused, or when the club moved on to another board
    // while this state was not active: currentBoardChanged() ignores such a change, so it is
    // caught up with here.
    if (board->loader->boardId() != board->loader->currentBoard()) board->sync();
  }
};

// Begins once the last tiles of the cleared board stand, the player looks at it, and no word is
// being rewarded.
class ClubBoard::StatePostBoard : public MonoState {
 public:
  // Asked from three sides, since any of the conditions may be the last to come true: by doNext()
  // when the tiles stand, by onPostBoardUnpaused, and by centered() when the panel rests.
  // `_celebrates` keeps a later call from starting it twice.
  void playPostBoard() {
    auto panel = openedClubPanel();
    if (_celebrates || !_tilesStand || !panel || !panel->focused()) return;
    if (!Context::Get<ClubBoardManager>()->postBoardPaused()) startPostBoardAnimation();
  }

 private:
  void enter(const Map&) override {
    _m = machine<ClubBoard>();
    _m->slots->recall();
    _unpaused = Context::Get<ClubBoardManager>()->onPostBoardUnpaused.add(
        this, [this] { playPostBoard(); });
    _m->loader->loadActiveBoard(later(this, [this] {
      const auto& info = _m->loader->boardInfo;
      if (!info || !info->cleared) return skip();
      _m->_factory->addTiles(TileAnimation::Creation, 0, 0, later(this, [this] { doNext(); }));
    }));
  }

  void exit() override {
    // Only startPostBoardAnimation() hides the panel and the slots and turns touches off, so
    // without it there is nothing to put back.
    if (!_celebrates || Scene::Ending()) return;
    // Still set only if the state is left before toNextBoard() has taken it.
    if (_stats) _stats->animateOut();
    if (auto touches = Context::Get<MainTouchManager>()) touches->setEnabled(true);
    if (auto panel = openedClubPanel()) panel->show();
    _m->slots->sharedSlots->show();
    _m->clubBoardBackground->donePostBoard();
  }

  // A board that merely ran out of time, or that the server does not show, is nothing to celebrate.
  void skip() {
    _m->loader->loadCurrentBoard(later(this, [this] { toState<StateBoard>(); }));
  }

  void doNext() {
    _tilesStand = true;
    playPostBoard();
  }

  void startPostBoardAnimation() {
    _celebrates = true;
    if (auto* strip = Scene::First<ClubSlidingPanel>()) strip->slideIn();
    openedClubPanel()->hide();
    _m->clubBoardBackground->toPostBoard();
    _m->slots->sharedSlots->hide();
    Context::Get<MainTouchManager>()->setEnabled(false);
    _m->slots->recall();

    // Made while loader->boardInfo still holds the cleared board; the reply to loadCurrentBoard()
    // below puts the next one in its place.
    _stats = SharedBoardClearedStats::Make(*_m->loader);
    _stats->onBoardLoaded();
    _stats->onNextBoard.listen(this, [this] { toNextBoard(); });
    _stats->animateIn();
    _m->sharedClubBoard->toPostBoard();
    _m->loader->loadCurrentBoard(later(this, [this] { _stats->nextBoardReady(); }));
  }

  void toNextBoard() {
    // Emptied in the same step, so that exit() does not animate the stats out a second time.
    std::exchange(_stats, nullptr)->animateOut();
    _m->sharedClubBoard->afterPostBoard(later(this, [this] { createNewBoard(); }));
  }

  void createNewBoard() {
    // Holds the board itself rather than this state, because toState() leaves the state before
    // sync() is called. The order matters, too: sync() does nothing outside StateBoard.
    auto ready = [board = _m] {
      board->toState<StateBoard>();
      board->sync();  // others may have played on it during the celebration
    };
    _m->_factory->addTiles(TileAnimation::Creation, 0.1f, 3, later(this, ready));
  }

  Ref<ClubBoard> _m;
  bool _tilesStand = false, _celebrates = false;
  Subscription _unpaused;
  Ref<SharedBoardClearedStats> _stats;
};

void ClubBoard::describe(Class<ClubBoard>& c) {
  c.states<StateCreation, StateLoading, StateBoard, StatePostBoard>();
}

// --- Cells and tiles ---

// A negative number becomes a huge one, and is outside, too.
ClubBoardCell* ClubBoard::getCell(int col, int row) const {
  // The column is checked first, so that `cells[col]` is not read for a column that does not
  // exist. While the grid is being built, rows that are not there yet count as outside.
  const bool inside = size_t(col) < cells.size() && size_t(row) < cells[size_t(col)].size();
  return inside ? cells[size_t(col)][size_t(row)].get() : nullptr;
}

std::vector<ClubTile*> ClubBoard::getPlacedTiles() const {
  // Works on a copy; the hand itself keeps its order and its tiles.
  std::vector<ClubTile*> placed = tilesHand;
  std::erase_if(placed, [](ClubTile* tile) { return !tile->cell; });
  return placed;
}

// The tile is owned through a shared pointer in `tiles`, so the reference stays good when that
// vector grows, until discardTile() lets go of it.
ClubTile& ClubBoard::addTileHand(int letterId) {
  const int me = ConversionHelpers::ToInt32(Game::Me->id());
  tiles.push_back(
      std::make_shared<ClubTile>(*TypeSelect::Select("letter_tiles", letterId), me, *this, true));
  return *tilesHand.emplace_back(tiles.back().get());
}

ClubTile& ClubBoard::addTileBoard(int letterId, int userId) {
  tiles.push_back(std::make_shared<ClubTile>(*TypeSelect::Select("letter_tiles", letterId), userId,
                                             *this, false));
  return *tilesBoard.emplace_back(tiles.back().get());
}

// Moves the pointer from one list to the other and leaves `tile.inHand` alone. discardTile()
// chooses the list by that flag, so the two have to agree by then.
void ClubBoard::submit(ClubTile& tile) {
  std::erase(tilesHand, &tile);
  tilesBoard.push_back(&tile);
}

// The plain pointer goes first, because the second line may give up the last owner. Callers must
// not use the reference afterwards unless they hold the tile themselves.
void ClubBoard::discardTile(ClubTile& tile) {
  std::erase(tile.inHand ? tilesHand : tilesBoard, &tile);
  std::erase(tiles, tile.shared_from_this());
}

void ClubBoard::doGift(ClubTile& tile) { ClubTileGift::Offer(*this, tile); }

// --- Life ---

void ClubBoard::build(int boardType) {
  toState<StateCreation>();
  Scene::Keep(node());
  _factory = node().need<ClubBoardFactory>();
  loader = node().need<ClubBoardLoader>();
  motor = node().need<ClubBoardMotor>();
  clubBoardBackground = node().need<SharedClubBoardBackground>();

  sharedClubBoard = SharedClubBoard::Make();
  sharedClubBoard->node().setParent(&clubBoardBackground->boardHolder());
  slots = std::make_shared<ClubBoardSlots>(*this);
  slots->sharedSlots->node().setParent(&clubBoardBackground->tileHolder(), Keep::World);
  clubBoardDiscard = slots->sharedSlots->discard();
  clubBoardGift = slots->sharedSlots->gift();
  slots->fill();

  _factory->populateCells(boardType, [this] {
    // The state changes before the event is raised: the manager answers it with init(), and load()
    // would return at once while built() is still false.
    toState<StateLoading>();
    onBoardCreationComplete();
  });
}

// Also false before build(), when there is no state at all.
bool ClubBoard::built() const { return state() && !state<StateCreation>(); }
bool ClubBoard::playable() const { return state<StateBoard>(); }

void ClubBoard::init() {
  node().need<ClubBoardTiles>().init();
  slots->addNewTiles();
  slots->sharedSlots->init();
  _boardChanged = loader->onCurrentBoardChanged.add(this, [this] { currentBoardChanged(); });
  _reloading = Game::OnBeforeSceneReload->add(this, [this] { removeListeners(); });
  sharedClubBoard->node().setPosition({});
  load();
}

void ClubBoard::removeListeners() {
  _reloading.end();
  _boardChanged.end();
  // Neither sync() nor currentBoardChanged() acts in this state, so the board rests until the next
  // init() loads it again.
  toState<StateLoading>();
  for (ClubTile* tile : tilesHand)  // one that is being dragged would go down with the scene
    if (!tile->sharedTile->node().below(node())) tile->sendHome();
}

void ClubBoard::load() {
  if (!built()) return;
  // Entered before follow(), which may raise onCurrentBoardChanged at once. In StateBoard that
  // would start a celebration in the middle of loading.
  auto loading = toState<StateLoading>();
  loader->follow();
  // Asked after follow(), so that the loader has already dropped the boards of a club that the
  // player left. Without a club the board stays in StateLoading until joinClub().
  if (!Game::Me->alliance()) return;
  if (!loader->currentBoardActive()) {
    toState<StatePostBoard>();
    return;
  }
  // The reply may tell that it was cleared meanwhile.
  loader->loadCurrentBoard(later(loading.get(), [this] {
    if (loader->boardInfo && loader->boardInfo->cleared)
      toState<StatePostBoard>();
    else
      toState<StateBoard>();
  }));
}

void ClubBoard::currentBoardChanged() {
  // Whether the old board was really cleared is not known here; StatePostBoard finds out and skips
  // to the new board if it was not.
  if (playable()) toState<StatePostBoard>();
}

void ClubBoard::sync() {
  // The callback runs after a refusal as well; the tiles are then compared with the board that was
  // loaded before.
  if (playable())
    loader->loadCurrentBoard(
        later(state(), [this] { _factory->addTiles(TileAnimation::Special, 0, 0); }));
}

void ClubBoard::centered() {
  slots->sharedSlots->animateIn();
  if (auto* cleared = state<StatePostBoard>()) cleared->playPostBoard();
}

void ClubBoard::enable() {
  clubBoardBackground->setActive(true);
  slots->sharedSlots->animateIn();
  node().need<ClubBoardTiles>().updateClubTileGlows();
}

void ClubBoard::disable() { clubBoardBackground->setActive(false); }
