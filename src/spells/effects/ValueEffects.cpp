// Spells that change what tiles are worth.
#include "base/Numbers.h"
#include "match/board/Tile.h"
#include "match/players/Player.h"
#include "spells/casting/SpellImpact.h"
#include "spells/moments/SpellMoments.h"
#include "spells/moments/StatePicking.h"

namespace {
void popInTurn(const std::vector<Tile*>& tiles, const std::string& text, float gap) {
  // The delay grows with the index: three tiles with a gap of 0.15 pop at 0, 0.15 and 0.3.
  for (size_t i = 0; i < tiles.size(); ++i) SpellMoments::Pop(*tiles[i], text, float(i) * gap);
}

class Spell_AddPointsToAllMine : public SpellImpact {
 public:
  Spell_AddPointsToAllMine() { answer("boostPoints", &Spell_AddPointsToAllMine::boostPoints); }

 private:
  void begin() override {
    rpc("boostPoints", {getParameter(0)});
    consume();
    done();
  }

  void boostPoints(int amount) {
    require(amount == getParameter(0), "points");
    auto tiles = caster().tilesInHand();
    // The boosts are applied outside show(), so the points do not depend on whether or when the
    // pops are played.
    for (Tile* tile : tiles) tile->addPointBoost(amount);
    // The list is copied into the lambda, so the pops go to the tiles that were boosted, even if
    // the hand changes before they play.
    show([=] { popInTurn(SpellMoments::LeftToRight(tiles), "+" + std::to_string(amount), 0.15f); });
  }
};

class Spell_MultiplyBoth : public SpellImpact {
 public:
  Spell_MultiplyBoth() { answer("multiplyBoth", &Spell_MultiplyBoth::multiplyBoth); }

 private:
  void begin() override {
    rpc("multiplyBoth");
    consume();
    done();
  }

  void multiplyBoth() {
    float factor = getParameter<float>(0);
    // The hands are taken by seat and not by caster and opponent, so the order is the same whoever
    // cast. It is not sorted by position: if the first hand has 7 tiles, the second begins to pop
    // at 0.7.
    auto tiles = playerAt(1).tilesInHand();
    for (Tile* tile : playerAt(2).tilesInHand()) tiles.push_back(tile);
    for (Tile* tile : tiles) tile->addPointMultiplier(factor);
    show([=] { popInTurn(tiles, "x" + Numbers::Shortest(factor), 0.1f); });
  }
};

class Spell_SetAllTileValues : public SpellImpact {
 public:
  Spell_SetAllTileValues() { answer("setValues", &Spell_SetAllTileValues::setValues); }

 private:
  void begin() override {
    rpc("setValues");
    consume();
    done();
  }

  void setValues() {
    auto tiles = caster().tilesInHand();
    for (Tile* tile : tiles) tile->setPointValue(getParameter(0));
    // The parameter is read through this when the lambda runs, so the spell must still exist then;
    // the tiles are a copy.
    show([this, tiles] {
      popInTurn(SpellMoments::LeftToRight(tiles), std::to_string(getParameter(0)) + "!", 0.1f);
    });
  }
};

class Spell_SetTileValue : public SpellImpact {
 public:
  Spell_SetTileValue() { answer("setTileValue", &Spell_SetTileValue::setTileValue); }

 private:
  void begin() override {
    // The spell is consumed before a tile is picked, while rpc() and done() wait for the pick,
    // because the message needs the tile's id.
    consume();
    toState<StatePicking>()->askForTileInHand(caster(), [this](Tile& tile) {
      rpc("setTileValue", {tile.id(), getParameter(0)});
      done();
    });
  }

  void setTileValue(int tileId, int amount) {
    // The id is looked up in the caster's hand, and the amount is compared with the parameter
    // before the tile is changed.
    Tile& tile = handTileAt(caster(), tileId);
    require(amount == getParameter(0), "points");
    tile.setPointValue(amount);
    show([&tile, amount] { SpellMoments::Pop(tile, std::to_string(amount) + "!", 0); });
  }
};

const SpellImpact::Kinds valueEffects{
    SpellImpact::KindOf<Spell_AddPointsToAllMine>("AddPointsToAllMine", "n"),
    SpellImpact::KindOf<Spell_MultiplyBoth>("MultiplyBoth", "n"),
    SpellImpact::KindOf<Spell_SetAllTileValues>("SetAllTileValues", "n"),
    SpellImpact::KindOf<Spell_SetTileValue>("SetTileValue", "n"),
};
}  // namespace
