// Spells that move tiles from one hand to the other.
#include <algorithm>

#include "core/helpers/RandomHelpers.h"
#include "match/board/Tile.h"
#include "match/board/TileMediator.h"
#include "match/players/Player.h"
#include "spells/cards/SharedBestOfBoth.h"
#include "spells/casting/SpellImpact.h"
#include "spells/moments/LiftedHand.h"
#include "spells/moments/SpellMoments.h"
#include "spells/moments/StatePicking.h"

namespace {
// Each tile goes to the other player, into the first empty slot there.
void changeSides(const std::vector<Tile*>& tiles) {
  // All tiles leave their holders before any is placed. In a single loop, a tile bound for a full
  // hand would find no slot, because the tiles going the other way would still be in theirs.
  for (Tile* tile : tiles) {
    TileMediator::RemoveTileFromHolder(*tile);
    TileMediator::ChangeOwner(*tile, tile->player().opponent());
  }
  for (Tile* tile : tiles) TileMediator::PlaceTileIn(*tile, tile->findASlot());
}

// Shows the opponent's hand while the caster chooses.
class HandShowing : public SpellImpact {
 protected:
  HandShowing() {
    // Neither call touches the state of the match: they just raise and lower the hand on the
    // screen.
    answer("liftOpponentTiles", &HandShowing::liftOpponentTiles, Times::OnceForShow);
    answer("returnTiles", &HandShowing::returnTiles, Times::OnceForShow);
  }

  void liftOpponentTiles() {
    // The timer is kept so that returnTiles can still stop a lift that has not happened yet.
    _lifting = show([this] { _hand.lift(spell()); });
  }
  void returnTiles() {
    // Cancelled before lowering, or a pending lift could raise the hand again afterwards.
    _lifting.cancel();
    _hand.lower();
  }

  LiftedHand _hand;

 private:
  Timer _lifting;
};

class Spell_BestOfBoth : public HandShowing {
 public:
  Spell_BestOfBoth() { answer("switchHands", &Spell_BestOfBoth::switchHands); }

 private:
  void begin() override {
    auto thinking = toState<StatePicking>();
    // Makes the callback for a button. The inner lambda copies the name of the call, so it can
    // outlive begin(), while the outer one is used only in here.
    auto sending = [&](const char* call) {
      return later(thinking.get(), [this, call] {
        rpc(call);
        done();
      });
    };
    rpc("liftOpponentTiles");
    thinking->keep(SharedBestOfBoth::Make(sending("switchHands"), sending("returnTiles"))->node());
    thinking->onAbandoned.listen(this, [this] { rpc("returnTiles"); });
    // Runs without waiting for the choice, so the card is spent even if the hands stay as they
    // are.
    consume();
  }

  void switchHands() {
    // With 7 and 9 slots the first player gets two more; then both have 9 and the other turn of
    // the loop adds nothing.
    for (Player* player : {&caster(), &opponent()})
      // Whoever gets the longer hand needs as many places.
      while (player->tileSlots().size() < player->opponent().tileSlots().size())
        player->addTileSlot();
    // Both hands are listed before anything moves, since changeSides alters what tilesInHand()
    // gives.
    auto tiles = opponent().tilesInHand();
    for (Tile* tile : caster().tilesInHand()) tiles.push_back(tile);
    changeSides(tiles);

    // Has to be asked before returnTiles() lowers the hand.
    for (Tile* tile : tiles)
      if (!_hand.holds(*tile)) show([tile] { SpellMoments::HandOver(*tile); });
    returnTiles();
    sound("sfxTileShuffle");
  }
};

class Spell_Theft : public HandShowing {
 public:
  Spell_Theft() { answer("pickedTile", &Spell_Theft::pickedTile); }

 private:
  void begin() override {
    consume();
    // An empty hand ends the spell without a call, though the card is already used up.
    if (opponent().tilesInHand().empty()) return done();
    auto picking = toState<StatePicking>();
    rpcInstant("liftOpponentTiles");
    picking->instruct();
    picking->onAbandoned.listen(this, [this] { rpcInstant("returnTiles"); });
    picking->askForTile(opponent().tilesInHand(), [this](Tile& tile) {
      // The cast matches the uint8_t that pickedTile takes, so ids have to stay within 0 to 255.
      rpc("pickedTile", {uint8_t(tile.id())});
      done();
    });
  }

  void pickedTile(uint8_t tileId) {
    Tile& tile = handTileAt(opponent(), tileId);
    TileMediator::RemoveTileFromHolder(tile);
    // The stolen tile gets a slot of its own, so a full rack can take it and the hand grows by
    // one.
    TileSlot& slot = caster().addTileSlot();
    TileMediator::ChangeOwner(tile, caster());
    TileMediator::PlaceTileIn(tile, &slot);

    // When the hand was lifted before this device came back.
    if (!_hand.holds(tile)) show([&tile] { SpellMoments::HandOver(tile); });
    returnTiles();
    sound("sfxSwoosh");
  }
};

class Spell_RandomTileSwap : public SpellImpact {
 public:
  Spell_RandomTileSwap() { answer("doSwap", &Spell_RandomTileSwap::doSwap); }

 private:
  void begin() override {
    consume();
    Ints theirs = shuffledHand(opponent()), mine = shuffledHand(caster());
    // Parameter 3 against hands of 5 and 2 tiles gives 2. The max keeps a negative parameter from
    // becoming a huge size_t. Both lists end up equally long, as doSwap demands.
    size_t count = std::min({size_t(std::max(getParameter(0), 0)), theirs.size(), mine.size()});
    theirs.resize(count);
    mine.resize(count);
    rpc("doSwap", {theirs, mine});
    done();
  }

  static Ints shuffledHand(const Player& player) {
    Ints ids;
    for (Tile* tile : player.tilesInHand()) ids.push_back(tile->id());
    RandomHelpers::Shuffle(ids);
    return ids;
  }

  void doSwap(const Ints& toMeIds, const Ints& toThemIds) {
    require(toMeIds.size() == toThemIds.size() && int(toMeIds.size()) <= getParameter(0),
            "numbers of tiles");
    std::vector<Tile*> tiles;
    for (int id : toMeIds) tiles.push_back(&handTileAt(opponent(), id));
    for (int id : toThemIds) tiles.push_back(&handTileAt(caster(), id));
    // A repeated id would send the same tile through changeSides twice.
    requireDistinct(tiles);

    changeSides(tiles);
    // The list is copied into the lambda, which may run after this method has returned.
    show([tiles] {
      for (Tile* tile : tiles) SpellMoments::HandOver(*tile);
    });
    sound("sfxTileShuffle");
  }
};

const SpellImpact::Kinds exchangeEffects{
    SpellImpact::KindOf<Spell_BestOfBoth>("BestOfBoth"),
    SpellImpact::KindOf<Spell_Theft>("Theft"),
    SpellImpact::KindOf<Spell_RandomTileSwap>("RandomTileSwap", "n"),
};
}  // namespace
