/*
 * Holds a letter tile's own side of things: its links to slot or cell, its view, and its ways out
 * of the hand. A move comes from the ClubMediator and is passed on to the view. A tile leaves by
 * submit, which hands it to the board, or by discard, which waits for the server's consent before
 * deleteTile.
 */
#include "club_board/board/ClubTile.h"

#include <utility>

#include "base/Utf8.h"
#include "club_board/board/ClubBoard.h"
#include "club_board/board/ClubBoardCell.h"
#include "club_board/board/ClubBoardSlots.h"
#include "club_board/board/ClubMediator.h"
#include "club_board/hand/ClubDropTarget.h"
#include "club_board/views/SharedClubBoardCell.h"
#include "club_board/views/SharedClubBoardTiles.h"
#include "club_board/views/SharedClubTile.h"
#include "data/tables/TypeRow.h"
#include "server/commands/Server.h"
#include "social/people/Refusal.h"

ClubTile::ClubTile(const TypeRow& type, int userId, ClubBoard& board, bool inHand)
    : letterId(type.id()),
      letter(Utf8::Cut(type.getString("letter"), 1)),
      value(type.getInt("value")),
      userId(userId),
      inHand(inHand),
      _board(board) {
  sharedTile = SharedClubTile::Make(*this, board);
}

void ClubTile::setSlot(ClubTileSlot& to, TileAnimation animation, bool playSound) {
  slot = to;
  sharedTile->moveToSlot(*to.sharedSlot, animation, playSound);
}

void ClubTile::setCell(ClubBoardCell& to, TileAnimation animation, float delay) {
  cell = to;
  sharedTile->moveToCell(*to.sharedCell, animation, delay);
}

void ClubTile::sendHome() {
  // The link stays as it was; setting it again just sends the view back there.
  if (slot) setSlot(*slot, TileAnimation::Normal, true);
  if (cell) setCell(*cell, TileAnimation::Normal, 0);
}

void ClubTile::submit() {
  inHand = false;
  _board.submit(*this);
  onHandChange();
}

void ClubTile::discard() {
  // A second call while the first is unanswered does nothing; afterDiscard lowers the flag.
  if (std::exchange(busy, true)) return;
  Server::ClubTileDiscard(letterId, [tile = Ref(this)](const Held<ServerRequest>& reply) {
    const bool refused = toldOfRefusal(reply);
    if (tile) tile->afterDiscard(refused);
  });
}

void ClubTile::afterDiscard(bool refused) {
  busy = false;
  if (refused) return sendHome();
  _board.clubBoardDiscard->onDiscard();
  deleteTile();
}

void ClubTile::deleteTile() {
  sharedTile->discard();
  ClubMediator::DiscardTile(*this);
  // Comes last, because the board owns the tile and may destroy it here.
  _board.discardTile(*this);
}
