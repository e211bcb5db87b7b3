/*
 * Keeps the hand in step with the rows of "letter_tiles". The rows lead: reconcile compares them
 * with the board's tiles, deletes the surplus and creates what is lacking, for fill as for
 * addNewTiles, which differ just in slot order and animation. Tiles reach their slots through the
 * ClubMediator, so the code here reads whether a slot is full but does not set it.
 */
#include "club_board/board/ClubBoardSlots.h"

#include <algorithm>

#include "club_board/board/ClubBoard.h"
#include "club_board/board/ClubMediator.h"
#include "club_board/board/ClubTile.h"
#include "club_board/views/SharedClubBoardTiles.h"
#include "club_board/views/SharedClubTile.h"
#include "core/helpers/RandomHelpers.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/rows/OstrandRow.h"
#include "presentation/sound/SoundPlayer.h"

int ClubBoardSlots::HandMaximum() { return SettingHelpers::settingInt(Setting::ClubHandMax); }
int ClubBoardSlots::HandTotal() { return int(Game::Me->getRowSet("letter_tiles").sum("amount")); }

ClubBoardSlots::ClubBoardSlots(ClubBoard& board)
    : slots(size_t(HandMaximum())), sharedSlots(SharedClubBoardTiles::Make(*this)), _board(board) {
  sharedSlots->addSharedSlots(slots);
}

ClubTileSlot* ClubBoardSlots::getEmptySlot() {
  auto found = std::ranges::find(slots, false, &ClubTileSlot::full);
  return found == slots.end() ? nullptr : &*found;
}

ClubTileSlot& ClubBoardSlots::getClosestSlot(const ClubTile& tile) {
  const Vector place = tile.sharedTile->node().worldPosition();
  // Slots full of other tiles count as infinitely far, while the tile's own slot stays a
  // candidate. If others fill them all, the distances tie and the first slot is returned, full as
  // it is.
  return *std::ranges::min_element(slots, {}, [&](const ClubTileSlot& slot) {
    return slot.full() && slot.tile != &tile
               ? INFINITY
               : distance(place, slot.sharedSlot->node().worldPosition());
  });
}

bool ClubBoardSlots::pendingTilesOnBoard() const { return !_board.getPlacedTiles().empty(); }

// The middle, then one to its right, one to its left, and so on.
std::vector<ClubTileSlot*> ClubBoardSlots::centreOut() {
  std::vector<ClubTileSlot*> order;
  const int count = int(slots.size());
  // The steps run up to count itself because an even count needs it: 4 slots give the places 2, 3,
  // 1, then 4, which is dropped, and 0. With 7 slots the order is 3, 4, 2, 5, 1, 6, 0.
  for (int step = 0; step <= count; ++step) {
    const int place = count / 2 + (step % 2 ? (step + 1) / 2 : -step / 2);
    if (place >= 0 && place < count) order.push_back(&slots[size_t(place)]);
  }
  return order;
}

void ClubBoardSlots::fill() {
  std::vector<ClubTileSlot*> order;
  for (ClubTileSlot& slot : slots) order.push_back(&slot);
  reconcile(order, TileAnimation::Normal);
}

void ClubBoardSlots::addNewTiles() { reconcile(centreOut(), TileAnimation::Creation); }

// Of tiles that are too many, the oldest go. New ones take free slots in that order.
void ClubBoardSlots::reconcile(const std::vector<ClubTileSlot*>& order, TileAnimation animation) {
  std::vector<int> missing;  // letter ids, one for each unit
  for (OstrandRow& row : Game::Me->getRowSet("letter_tiles"))
    missing.insert(missing.end(), size_t(std::max(0, row.getInt("amount"))), row.getInt("id"));

  const std::vector<ClubTile*> newestFirst(_board.tilesHand.rbegin(), _board.tilesHand.rend());
  for (ClubTile* tile : newestFirst) {
    auto unit = std::ranges::find(missing, tile->letterId);
    // Each tile claims one unit of its letter: for units 5, 5, 9 and three tiles of letter 5, the
    // two newest claim theirs, the oldest is deleted and 9 stays missing.
    if (unit == missing.end())
      tile->deleteTile();
    else
      missing.erase(unit);
  }

  // The slots of tiles that lie on the board stay free for their return.
  missing.resize(std::min(missing.size(), slots.size() - _board.tilesHand.size()));
  // With 7 slots, 5 tiles and 4 missing units, 2 are created and 2 wait. The cap also leaves a
  // free slot for each new tile, which is why the search is dereferenced unchecked.
  for (int letterId : missing) {
    ClubTileSlot& slot = **std::ranges::find(order, false, &ClubTileSlot::full);
    ClubMediator::AssignTileToSlot(_board.addTileHand(letterId), slot, animation, false);
  }
}

void ClubBoardSlots::recall() {
  for (ClubTile* tile : _board.getPlacedTiles()) {
    ClubTileSlot* slot = getEmptySlot();
    if (slot) ClubMediator::AssignTileToSlot(*tile, *slot, TileAnimation::Normal, true);
  }
}

void ClubBoardSlots::shuffle() {
  SoundPlayer::PlaySound("sfxTileShuffle");
  std::vector<ClubTile*> hand = _board.tilesHand;
  RandomHelpers::Shuffle(hand);
  const auto order = centreOut();
  for (size_t i = 0; i < hand.size(); ++i)
    ClubMediator::AssignTileToSlot(*hand[i], *order[i], TileAnimation::Shuffle, true);
}
