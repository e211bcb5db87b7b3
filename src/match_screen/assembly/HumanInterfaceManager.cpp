/*
 * Creates the views of a match, passes button taps on as events and rearranges racks. A tap on
 * shuffle turns the rack and the player's tiles outside it into a list of ids, sends that list and
 * applies it. applyShuffle() also takes lists for players who are not local, so both kinds pass
 * the same check of their tiles, and a list that fails it changes nothing. The views exist from
 * createEverything() on.
 */
#include "match_screen/assembly/HumanInterfaceManager.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "base/Log.h"
#include "core/helpers/RandomHelpers.h"
#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "match/board/GameBoardManager.h"
#include "match/board/Tile.h"
#include "match/board/TileMediator.h"
#include "match/board/TileSlot.h"
#include "match/events/SocketQueue.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/LocalTurnManager.h"
#include "match_screen/assembly/SharedBackground.h"
#include "match_screen/banners/SharedPointsEarnedAlert.h"
#include "match_screen/banners/SharedTurnEnding.h"
#include "match_screen/board/SharedGameBoard.h"
#include "match_screen/board/SharedTile.h"
#include "match_screen/controls/SharedPlayerUI.h"
#include "match_screen/controls/SharedScoreboard.h"
#include "match_screen/racks/SharedOpponentArea.h"
#include "match_screen/racks/SharedPlayerArea.h"
#include "presentation/sound/SoundPlayer.h"

static constexpr int emptySlot = -1;

void HumanInterfaceManager::describe(Class<HumanInterfaceManager>& c) {
  using Manager = HumanInterfaceManager;
  c.event("onTapEndTurn", &Manager::onTapEndTurn).event("onTapInsire", &Manager::onTapInsire);
  c.event("onVisualsCreated", &Manager::onVisualsCreated);
  c.operation("tapInspire", &Manager::tapInspire).operation("tapShuffle", &Manager::tapShuffle);
  c.operation("tapEndTurn", &Manager::tapEndTurn);
  c.operation("disallowShuffle", &Manager::disallowShuffle)
      .operation("allowShuffle", &Manager::allowShuffle);
}

// The event comes last because its listeners, such as CameraPositionManager, fetch the finished
// board from here. Both areas have their players by then.
void HumanInterfaceManager::createEverything() {
  _background = SharedBackground::Make();
  _scoreboard = SharedScoreboard::Make();
  _board = SharedGameBoard::Make();
  _playerUI = SharedPlayerUI::Make(later(this, [this] { tapInspire(); }),
                                   later(this, [this] { tapShuffle(); }),
                                   later(this, [this] { tapEndTurn(); }));
  _pointsEanredAlert = SharedPointsEarnedAlert::Make();
  _playerArea = SharedPlayerArea::Make();
  _themArea = SharedOpponentArea::Make();
  _turnEnding = SharedTurnEnding::Make();
  auto players = Context::Get<LocalPlayerManager>();
  _playerArea->setPlayer(players->lowerPlayer());
  _themArea->setPlayer(players->upperPlayer());
  onVisualsCreated();
}

// The canvas layers outlive the context of the match. The background takes board, racks and tiles
// with it.
void HumanInterfaceManager::destroyed() {
  const std::initializer_list<Component*> views{_background.get(), _scoreboard.get(),
                                                _playerUI.get(), _pointsEanredAlert.get(),
                                                _turnEnding.get()};
  // The views are still null if createEverything() has not run.
  for (Component* view : views)
    if (view) destroy(view->node());
}

void HumanInterfaceManager::setTimeLeftPercent(float share) {
  if (_scoreboard) _scoreboard->setTimeLeftPercent(share);
}

// --- Shuffle and recall ---

bool HumanInterfaceManager::shuffleRefused() const {
  // _disallowShuffle is a count: after two calls of disallowShuffle() a single allowShuffle() does
  // not yet permit a shuffle.
  return Context::Get<GameBoardManager>()->hasGhost() ||
         Context::Get<LocalTurnManager>()->restrictTileMovement() || _disallowShuffle > 0;
}

// From left to right; those that lie nowhere come last.
static std::vector<Tile*> tilesToRecall(const Player& player) {
  std::vector<Tile*> tiles = player.tilesInHand();
  std::erase_if(tiles, [](const Tile* tile) { return tile->slot(); });
  constexpr int last = std::numeric_limits<int>::max();
  // Stable, so that tiles in the same column, as in a vertical word, keep the order they have in
  // the hand.
  std::ranges::stable_sort(
      tiles, {}, [](const Tile* tile) { return tile->cell() ? tile->cell()->col() : last; });
  return tiles;
}

// With 7, -1, 3, -1 in the rack and the tiles 5 and 9 to recall, the list becomes 7, 5, 3, 9:
// recalled tiles fill the gaps from the left and the others stay. If there is nothing to recall,
// the ids are shuffled instead.
void HumanInterfaceManager::tapShuffle() {
  if (shuffleRefused()) return;
  const Player& me = Context::Get<LocalPlayerManager>()->lowerPlayer();
  std::vector<int> rack;
  for (const TileSlot* slot : me.tileSlots())
    rack.push_back(slot->tile() ? slot->tile()->id() : emptySlot);
  const auto recalled = tilesToRecall(me);
  if (recalled.empty()) RandomHelpers::Shuffle(rack);
  for (const Tile* tile : recalled) {
    auto gap = std::ranges::find(rack, emptySlot);
    if (gap != rack.end()) *gap = tile->id();
  }

  SoundPlayer::PlaySound("sfxTileShuffle");
  // Not earlier, or the shuffle could move the player's id away from the front, where
  // applyShuffle() reads it.
  rack.insert(rack.begin(), me.playerId());
  Context::Get<SocketQueue>()->send(SocketQueue::EventCode::Shuffle, rack, false);
  applyShuffle(rack);
}

// None unless they are different tiles in that player's hand, and all find a slot.
static std::optional<std::vector<Tile*>> tilesNamed(const std::vector<int>& moveData,
                                                    const Player& player) {
  std::vector<Tile*> tiles;
  // Entry 0 is the player's id, not a tile.
  for (size_t i = 1; i < moveData.size(); ++i) {
    if (moveData[i] == emptySlot) continue;
    const auto id = size_t(moveData[i]);  // a negative one becomes larger than any
    Tile* tile = id < player.tiles().size() ? player.tiles()[id] : nullptr;
    // A tile named twice would otherwise be placed in two slots.
    if (!tile || !tile->inHand() || std::ranges::count(tiles, tile)) return {};
    tiles.push_back(tile);
  }
  // applyShuffle() moves on by one slot for each tile, and this keeps it from running past the
  // last.
  if (tiles.size() > player.tileSlots().size()) return {};
  return tiles;
}

// Checks the whole list before it touches the rack. The tiles then fill the slots from the first
// on, in the order of the list: slots given as 4, -1, 7 put tile 7 in the second, and the gaps
// gather at the end.
void HumanInterfaceManager::applyShuffle(const std::vector<int>& moveData) {
  const auto players = Context::Get<LocalPlayerManager>();
  const Player* player = moveData.empty() ? nullptr : players->findPlayer(moveData[0]);
  // Only an own one can still be refused: the other device has made its shuffle already.
  if (player && player->isLocal() && shuffleRefused()) return;
  const auto tiles = player ? tilesNamed(moveData, *player) : std::nullopt;
  if (!tiles) return Log::Warning("Ignoring a shuffle that does not fit the rack");

  // The slots are emptied first because a tile may go where another still lies, as when 3 and 5
  // change places.
  for (const TileSlot* slot : player->tileSlots())
    if (slot->tile()) TileMediator::RemoveTileFromHolder(*slot->tile());
  auto slot = player->tileSlots().begin();
  for (Tile* tile : *tiles) {
    TileMediator::PlaceTileIn(*tile, *slot++);
    if (tile->visual && !tile->visual->inMiddle()) tile->visual->fastToHome(false, false);
  }
}
