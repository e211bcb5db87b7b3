/*
 * Holds one player's tiles, spells, points and turn flags, and turns the match's turn events into
 * events of this player alone. The constructor starts listening at once, so it looks up the match
 * state and the round manager at that moment. New tiles, spells and slots all pass through make,
 * which stores the owner in one list and a plain pointer in another. Tiles and spells are put into
 * their slots before their event tells listeners of them.
 */
#include "match/players/Player.h"

#include <algorithm>

#include "core/root/Context.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeRow.h"
#include "match/board/Tile.h"
#include "match/board/TileMediator.h"
#include "match/board/TileSlot.h"
#include "match/events/SocketQueue.h"
#include "match/flow/MatchState.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/RoundManager.h"
#include "match_screen/board/SharedTile.h"
#include "match_screen/board/SharedTileSlot.h"
#include "spells/casting/SpellManager.h"
#include "spells/casting/SpellMediator.h"
#include "spells/casting/SpellSlot.h"

Player::Player(int playerId, Controllability controllability, std::string userId,
               std::shared_ptr<const RoomMember> roomMember)
    : _playerId(playerId),
      _controllability(controllability),
      _userId(std::move(userId)),
      _who(OstrandAuthorityServer::Singleton().get<User>(_userId)),
      _roomMember(std::move(roomMember)) {
  followTurns();
}

void Player::followTurns() {
  Ref<MatchState> match = Context::Get<MatchState>();
  // Both players hear of every turn and compare addresses to find out whether it is theirs. The
  // flag is set before onTurnBegan, so listeners already see isMyTurn() as true.
  match->onPreTurn.listen(this, [this](Turn& turn) {
    _isMyTurn = &turn.player() == this;
    if (_isMyTurn) onTurnBegan();
  });
  // With 7 slots and 3 tiles in hand, 4 are due; giveTile counts them down.
  Context::Get<RoundManager>()->onPostTurnEntered.listen(this, [this](Turn& turn) {
    if (&turn.player() != this) return;
    // Counted before the refill, which the device that plays this player sends.
    _tilesDue = int(_tileSlots.size()) - int(tilesInHand().size());
    onPostTurnBegan();
  });
  match->onPostTurn.listen(this, [this](Turn& turn) {
    // Cleared at the end of either player's turn, while only the turn's own player fires
    // onTurnEnded.
    _isMyTurn = false;
    if (&turn.player() == this) onTurnEnded();
  });
}

Player& Player::opponent() const {
  // 3 - id swaps the two ids: 1 gives 2, and 2 gives 1.
  return Context::Get<LocalPlayerManager>()->getPlayer(3 - _playerId);
}

// The lists only point to what lives here: a tile can move to the other player's list.
template <class T, class... Args>
T& Player::make(std::vector<T*>& list, Args&&... args) {
  // The object has its own place on the heap, so the plain pointers stay valid when either vector
  // grows and moves its contents.
  auto made = std::make_shared<T>(std::forward<Args>(args)...);
  _made.push_back(made);
  list.push_back(made.get());
  return *made;
}

std::vector<Tile*> Player::tilesInHand() const {
  std::vector<Tile*> hand;
  std::ranges::copy_if(_tiles, std::back_inserter(hand), &Tile::inHand);
  return hand;
}

TileSlot& Player::addTileSlot() {
  // The index is the size before the slot is added, so the first slot gets 0 and indexes match
  // places in the list.
  TileSlot& slot = make(_tileSlots, *this, int(_tileSlots.size()));
  onNewTileSlot(slot);
  return slot;
}

Tile& Player::giveTile(int slotIndex, char16_t letter, int value) {
  // A bad index throws here, before a tile has been made; a negative one becomes a huge size_t and
  // throws too.
  TileSlot* slot = _tileSlots.at(size_t(slotIndex));
  Tile& tile = make(_tiles, letter, value, *this);
  // A shuffle or a spell may have filled that slot since the tile was sent.
  TileMediator::PlaceTileIn(tile, slot->tile() ? findASlot() : slot);
  // Stops at 0, so tiles that come outside a refill cannot push the count below it.
  if (_tilesDue > 0) --_tilesDue;
  onNewTile(tile);
  return tile;
}

TileSlot* Player::findASlot() const {
  // Compares what tile() returns with null, so this finds the first slot that holds nothing.
  auto empty = std::ranges::find(_tileSlots, nullptr, &TileSlot::tile);
  return empty == _tileSlots.end() ? nullptr : *empty;
}

TileSlot* Player::nearestEmptySlot(const Tile& tile) const {
  auto distance = [&](const TileSlot* slot) {
    // Without views all are equally near, and the first one is taken.
    if (!slot->visual || !tile.visual) return 0.f;
    return (slot->visual->node().worldPosition() - tile.visual->node().worldPosition()).length();
  };
  TileSlot* nearest = nullptr;
  // The comparison is strict, so of two equally near slots the earlier one wins. The result is
  // null when other tiles fill all the slots.
  for (TileSlot* slot : _tileSlots)
    if ((!slot->tile() || slot->tile() == &tile) &&
        (!nearest || distance(slot) < distance(nearest)))
      nearest = slot;
  return nearest;
}

void Player::addSpellSlot() { onNewSpellSlot(make(_spellSlots, *this)); }

SpellSlot* Player::emptySpellSlot() const {
  auto empty = std::ranges::find(_spellSlots, nullptr, &SpellSlot::spell);
  return empty == _spellSlots.end() ? nullptr : *empty;
}

Spell& Player::spellToSlot(int typeId, SpellSlot* slot, bool freebie,
                           Spell::DrawReason drawReason) {
  Spell& spell = make(_spells, typeId, this, freebie, drawReason);
  SpellMediator::PlaceIn(spell, slot ? slot : emptySpellSlot());
  onNewSpell(spell);
  return spell;
}

// Makes no spell itself: it only sends a GiveSpell message with the player, the slot and the
// spell's type. Without a swap option nothing is sent.
void Player::drawFromSwaps(const SpellSlot& slot) {
  Held<OstrandRow> option = Context::Get<SpellManager>()->swapOption(*this);
  if (!option) return;
  RoomValue::List spell{_playerId, slot.id(), option->type()->id(), false,
                        int(Spell::DrawReason::Default)};
  Context::Get<SocketQueue>()->send(SocketQueue::EventCode::GiveSpell, spell, true);
}

// The total is raised while the arguments are evaluated, so points() is already up to date inside
// the listeners: 10 points and a turn of 7 give 17 in both.
void Player::earnedPoints(Turn& turn) { onPointsEarned(turn, _points += turn.points()); }

bool Player::hasPlayedLastTurn() const {
  Ref<RoundManager> rounds = Context::Get<RoundManager>();
  if (!rounds->isFinalRound()) return false;
  // In the final round with turn 2 running, player 1 is done, and player 2 is done only once the
  // post-turn has been entered. With turn 1 running, player 2 is not done in any case.
  return _playerId < rounds->currentTurn() ||
         (_playerId == rounds->currentTurn() && rounds->postTurnEntered());
}

// Penalties add up until popTimePenalty takes the sum and sets it back to 0.
void Player::timePenalty(int seconds) { _timePenalty += seconds; }
void Player::inspireViewing(bool open) { onInspireViewing(_isViewingInspire = open); }
