/*
 * Sets the glow of the board's tiles by the verdict on the current play. init ties the update to
 * the turn validation, so a change of play runs through the tiles again.
 */
#include "club_board/board/ClubBoardTiles.h"

#include <algorithm>

#include "club_board/board/ClubBoard.h"
#include "club_board/views/SharedClubTile.h"
#include "club_board/words/ClubTurnValidation.h"
#include "core/root/Context.h"
#include "engine/names/Class.h"

void ClubBoardTiles::describe(Class<ClubBoardTiles>&) {}

void ClubBoardTiles::init() {
  Context::Get<ClubTurnValidation>()->whenPlayChanges(
      later(this, [this] { updateClubTileGlows(); }));
}

void ClubBoardTiles::updateClubTileGlows() {
  using Glow = SharedClubTile::Glow;
  auto validation = Context::Get<ClubTurnValidation>();
  if (!validation) return;
  const bool valid = validation->validPlayOnBoard();
  // An invalid play leaves this list empty, so tiles already locked lose their subtle glow while
  // the ones being laid turn invalid.
  const auto inWords = valid ? validation->expandedTiles() : ClubTurnValidation::Tiles();
  for (const auto& tile : node().need<ClubBoard>().tiles) {
    if (tile->inHand && tile->cell)
      tile->sharedTile->glow(valid ? Glow::Valid : Glow::Invalid);
    else
      tile->sharedTile->glow(std::ranges::count(inWords, tile.get()) ? Glow::Subtle : Glow::None);
  }
}
