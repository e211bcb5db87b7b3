/*
 * Holds a spell's effect open while its caster picks a cell or a tile. The effect puts up hints
 * through instruct, keep and the pulse calls, then asks through one of the askFor methods, and the
 * answer reaches the callback it passed. Hints are recorded in _views and _pulses, so exit can
 * take them down whichever way the state ends. The machine's SpellImpact is told to wait while a
 * choice is open and to expect the end once one is made.
 */
#include "spells/moments/StatePicking.h"

#include "core/root/Context.h"
#include "match/board/GameBoardManager.h"
#include "match/board/Tile.h"
#include "match/players/Player.h"
#include "match/turns/RoundManager.h"
#include "match_screen/board/SharedTile.h"
#include "match_screen/touch/SharedPickATile.h"
#include "spells/casting/SpellImpact.h"

void StatePicking::enter() {
  machine<SpellImpact>()->awaitAnswer();
  Context::Get<RoundManager>()->onPostTurnEntered.listen(this, [this](Turn&) {
    // Fetched before the event, because a listener may end the cast and leave this state.
    const auto impact = machine<SpellImpact>();
    onAbandoned();  // closing a dialog may end the cast already
    impact->done();
  });
}

void StatePicking::exit() {
  touch().toIdle();
  for (const auto& view : _views) destroy(view);
  // The endless pulse stops first, or it would fight the tween back to normal size.
  for (auto& [view, pulse] : _pulses) {
    pulse.stop();
    if (view) Tween::Scale(view, 1, 0.1f);
  }
  onLeft();
}

PlayTouchManager& StatePicking::touch() const { return *Context::Get<PlayTouchManager>(); }

void StatePicking::askForCell(std::function<void(GameBoardCell&)> picked) {
  machine<SpellImpact>()->awaitAnswer();
  touch().selectCell(later(this, [this, picked](GameBoardCell* cell) {
    machine<SpellImpact>()->expectEnd();
    picked(*cell);
  }));
}

void StatePicking::askForTile(const std::vector<Tile*>& candidates,
                              std::function<void(Tile&)> picked) {
  machine<SpellImpact>()->awaitAnswer();
  auto answered = [this, picked](Tile* tile) {
    // A null tile means that there was nothing to pick: the cast ends and picked is not called.
    if (!tile) return machine<SpellImpact>()->done();
    machine<SpellImpact>()->expectEnd();
    picked(*tile);
  };
  touch().selectTile(later(this, answered), candidates);
}

void StatePicking::askForTileInHand(const Player& owner, std::function<void(Tile&)> picked) {
  instruct();
  pulse(owner.tilesInHand());
  askForTile(owner.tilesInHand(), std::move(picked));
}

void StatePicking::instruct(const std::string& text) { keep(SharedPickATile::Make(text)->node()); }

void StatePicking::pulseEmptyCells() {
  for (GameBoardCell* cell : Context::Get<GameBoardManager>()->gameBoard().cells())
    if (!cell->tile() && cell->visual) pulse(cell->visual->transform(), 1.1f, 0.2f, Ease::OutQuad);
}

void StatePicking::pulse(const std::vector<Tile*>& tiles, float scale, float seconds, Ease ease) {
  for (Tile* tile : tiles)
    if (tile->visual) pulse(tile->visual->node(), scale, seconds, ease);
}

void StatePicking::pulse(Node& view, float scale, float seconds, Ease ease) {
  _pulses.emplace_back(view, Tween::Scale(view, scale, seconds).ease(ease).loops(-1, Loop::Yoyo));
}
