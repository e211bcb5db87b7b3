/*
 * Plays the short scenes of spells on the board: pieces falling on cells, specials carried across,
 * and tiles that pop, burst or change hands. Most of the work sits in callbacks that run after a
 * delay or at the end of a movement. Where a cell or tile has no visual, a scene is skipped
 * without a word, and DropOn() and Explode() then do not run their callers' callbacks either.
 */
#include "spells/moments/SpellMoments.h"

#include "base/Random.h"
#include "base/Sorted.h"
#include "core/assets/FactoryHelpers.h"
#include "core/root/Context.h"
#include "core/widgets/SharedWorldText.h"
#include "match/board/GameBoardCell.h"
#include "match/board/Tile.h"
#include "match/players/Player.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "match_screen/board/SharedGameBoard.h"
#include "match_screen/board/SharedTile.h"
#include "presentation/flights/ABAnimation.h"
#include "presentation/sound/SoundPlayer.h"

static constexpr Vector inFront{0, 0, -1};

void SpellMoments::DropOn(GameBoardCell& cell, Drop drop) {
  if (!cell.visual) return;
  Node& place = cell.visual->transform();
  // It falls in the world, and belongs to the board from the moment at which it lands.
  Ref<Node> art = FactoryHelpers::create("3D/bonusCell" + std::to_string(Random::App().whole(1, 4)),
                                         cell.origin() + Vector{0, drop.height, 1});
  // The caller's landed action is copied in, as drop is gone when the piece lands. It runs at the
  // impact, and settled only after the piece has vanished.
  auto land = [&place, art, landed = drop.landed] {
    FactoryHelpers::create("effects/effect_tileImpact", place.worldPosition())
        ->setParent(&place, Keep::World);
    // Keeping the world position avoids a jump; being attached before the shake lets the piece
    // move with the board.
    art->setParent(&place, Keep::World);
    SoundPlayer::PlaySound("sfxBookSlam");
    if (landed) landed();
  };
  auto settle = [art, settled = drop.settled] {
    destroy(art);
    if (settled) settled();
  };
  // With no delay the piece lands at 1, the board shakes, the piece shrinks for 0.1, and settle
  // comes last.
  Sequence()
      .wait(drop.delay)
      .append(Tween::Move(art, cell.origin(), 1).ease(Ease::InCirc))
      .call(later(&place, land))
      .append(Context::Get<HumanInterfaceManager>()->board()->shake())
      .append(Tween::Scale(art, 0, 0.1f))
      .then(later(&place, settle));
}

void SpellMoments::CarrySpecial(GameBoardCell& from, GameBoardCell& to, float delay) {
  if (!from.visual || !to.visual) return;
  auto reveal = [](GameBoardCell& cell) {
    return later(&cell, [&cell] { cell.visual->revealSpecial(); });
  };
  auto mover = [] { return FactoryHelpers::create("3D/spellMover"); };
  Sequence flight =
      ABAnimation::Burst(Sequence(), ABAnimation::Anim_ArcUp, mover, from.origin() + inFront,
                         to.origin() + inFront, 1, distance(from.origin(), to.origin()) / 30, 0.1f);
  // The first cell is redrawn as the special sets off, and the second only when it has arrived.
  Sequence().wait(delay).call(reveal(from)).append(flight).then(reveal(to));
}

std::vector<Tile*> SpellMoments::LeftToRight(std::vector<Tile*> tiles) {
  auto x = [](const Tile* tile) {
    // A tile without a visual counts as standing at 0, so it is sorted in among the others and not
    // dropped.
    return tile->visual ? tile->visual->node().worldPosition().x : 0;
  };
  return sorted(std::move(tiles), [x](const Tile* a, const Tile* b) { return x(a) < x(b); });
}

void SpellMoments::Pop(const Tile& tile, const std::string& text, float delay) {
  if (!tile.visual) return;
  // The tile is captured by reference and must outlive the delay.
  tile.visual->after(delay, [&tile, text] {
    tile.visual->popAnimation();
    Say(tile, text);
    SoundPlayer::PlaySound("sfxCheckmarkSoundEffect", 0.6f);
  });
}

void SpellMoments::Say(const Tile& tile, const std::string& text) {
  // The text stands one unit above the tile and one in front of it. There is no check for a visual
  // here; Pop() makes it beforehand.
  Vector place = tile.visual->node().worldPosition() + inFront + Vector{0, 1};
  SharedWorldText::Make(text)->node().setWorldPosition(place);
}

void SpellMoments::Explode(const Tile& tile, float delay, Action then) {
  // The view is held by the callbacks themselves, so they do not have to ask the tile for it
  // again.
  Ref<SharedTile> view = tile.visual;
  if (!view) return;
  view->after(delay, [view, then] {
    SoundPlayer::PlaySound("sfxBurst");
    view->explode().then(later(view.get(), [view, then] {
      view->sendToGrave();
      // Called after the view has gone to the grave, so what follows finds the tile cleared away.
      if (then) then();
    }));
  });
}

void SpellMoments::HandOver(const Tile& tile) {
  if (!tile.visual || !tile.inHand()) return;  // it may have been laid since
  tile.flyHome();
  // The tile must already belong to its new player, whose side decides whether its face is shown
  // or hidden on this device.
  if (tile.player().isLocallyControlled())
    tile.visual->forceReveal(true);
  else
    tile.visual->forceHide(true);
}
