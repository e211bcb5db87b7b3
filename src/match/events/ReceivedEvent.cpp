#include "match/events/ReceivedEvent.h"

#include "engine/scene/Node.h"
#include "match/board/GameBoardManager.h"
#include "match/board/Tile.h"
#include "match/events/SocketQueue.h"
#include "match/players/LocalPlayerManager.h"

void ReceivedEvent::Require(bool holds, const char* otherwise) {
  if (!holds) throw Refusal(otherwise);
}

ReceivedEvent::ReceivedEvent(const RoomEvent& event, Node& context, bool syncing)
    : context(context),
      content(event.data[SocketQueue::Content]),
      syncing(syncing),
      _sender(&player(as<uint8_t>(event.data[SocketQueue::Sender]))),
      _oneDevice(_sender->isLocal() && _sender->opponent().isLocal()) {
  Require(_oneDevice || _sender->playerId() == event.sender,
          "sent in the name of the other player");
}

bool ReceivedEvent::sentFor(const Player& player) const { return _oneDevice || &player == _sender; }

Player& ReceivedEvent::player(int playerId) const {
  Player* found = context.need<LocalPlayerManager>().findPlayer(playerId);
  Require(found, "unknown player");
  return *found;
}

Player& ReceivedEvent::ownPlayer(int playerId) const {
  Require(sentFor(player(playerId)), "not the sender's player");
  return player(playerId);
}

GameBoardCell& ReceivedEvent::cell(int cellId) const {
  return at(context.need<GameBoardManager>().gameBoard().cells(), cellId);
}

Tile& ReceivedEvent::tileInHand(const Player& owner, int tileId) {
  Tile& tile = at(owner.tiles(), tileId);
  Require(tile.inHand(), "the tile is out of the hand");
  return tile;
}
