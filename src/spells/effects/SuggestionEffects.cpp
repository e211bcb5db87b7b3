// Spells that lay a move for the caster, who may still change it and has to submit it.
#include "base/Log.h"
#include "core/dialogs/ModalMessage.h"
#include "core/root/Context.h"
#include "data/texts/Localization.h"
#include "match/board/GameBoard.h"
#include "match/board/Tile.h"
#include "match/board/TileMediator.h"
#include "match/computer/AIMove.h"
#include "match/events/SocketQueue.h"
#include "match/players/Player.h"
#include "match/turns/LocalTurnManager.h"
#include "spells/casting/SpellImpact.h"

namespace {
// Searches for a move and lays it out. Subclasses differ in method() alone, which picks the kind
// of search.
class Spell_SuggestBestMove : public SpellImpact {
  virtual MoveFinder::MoveType method() const { return MoveFinder::MoveType::AbsoluteBest; }

  void begin() override {
    consume();
    // Turn and tiles are noted before the search starts, because the answer may come when both
    // have changed.
    _turn = Context::Get<MatchState>()->currentTurn();
    _tiles = caster().tiles();
    AIMove::Suggest(caster(), method(), later(this, [this](const MoveFinder::PossibleMove* move) {
                      // A late answer is dropped, but done() runs all the same, so the spell ends
                      // either way.
                      if (stillInTime()) applyResults(move);
                      done();
                    }));
  }

  // The search has no time limit.
  bool stillInTime() const {
    // The match itself may be gone by now, hence the test before its turn is looked at.
    auto match = Context::Get<MatchState>();
    return match && match->currentTurnActive() && _turn == match->currentTurn() &&
           !Context::Get<LocalTurnManager>()->restrictTileMovement();
  }

  void applyResults(const MoveFinder::PossibleMove* move) {
    if (!move) {
      ModalMessage::Sorry(localized("There are no possible moves to make!"));
      return;
    }
    Log::Debug(move->toString());
    // Brings back what the caster has laid so far. Tiles still on the board would fail the
    // inHand() test below and be missing from the move.
    Context::Get<LocalTurnManager>()->recallTiles(false);
    for (auto [found, place] : move->data) {
      // The reference is an index into the list from the start of the search. The hand as it is
      // now could give another tile.
      Tile* tile = _tiles.at(size_t(found->reference));
      if (!tile->inHand() || &tile->player() != &caster())
        continue;  // a spell cast just before has taken it
      // Each tile is placed here and then sent, one by one, as if the caster had moved it.
      TileMediator::PlaceTileIn(*tile, board().getCell(place->col, place->row));
      Context::Get<SocketQueue>()->sendTileMove(*tile);
    }
    // Tiles that the move does not use go back to their places in the rack.
    for (Tile* tile : caster().tilesInHand()) tile->flyHome();
    soundAtOnce("sfxInspireCredits");
  }

  Ref<Turn> _turn;
  std::vector<Tile*> _tiles;  // by the ids that they had when the search began
};

// Inherits the time check and the laying, and asks for a random move instead of the best.
class Spell_SuggestAMove : public Spell_SuggestBestMove {
  MoveFinder::MoveType method() const override { return MoveFinder::MoveType::Random; }
};

const SpellImpact::Kinds suggestionEffects{
    SpellImpact::KindOf<Spell_SuggestBestMove>("SuggestBestMove"),
    SpellImpact::KindOf<Spell_SuggestAMove>("SuggestAMove"),
};
}  // namespace
