/*
 * Shows one tile and animates its glow and its ways between hand, finger and board. A move first
 * hangs the tile under its new holder without a jump and then tweens it to the holder's origin.
 * The effect machine follows the glow, except while the tile is dragged; hanging it under a holder
 * gives the effect back to the glow.
 */
#include "club_board/views/SharedClubTile.h"

#include <utility>

#include "base/Numbers.h"
#include "club_board/board/ClubBoard.h"
#include "club_board/board/ClubTile.h"
#include "club_board/hand/ClubTileConverter.h"
#include "club_board/views/SharedClubBoard.h"
#include "club_board/views/SharedClubBoardTiles.h"
#include "core/assets/FactoryHelpers.h"
#include "core/helpers/TweenHelpers.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/SpriteRenderer.h"
#include "engine/ui/Text.h"

void ClubTileEffectMachine::describe(Class<ClubTileEffectMachine>& c) {
  c.states<StateIdle, StateMoving, StateInvalid, StateValid>();
}

void SharedClubTile::describe(Class<SharedClubTile>& c) {
  using T = SharedClubTile;
  c.field("_validGlow", &T::_validGlow)
      .field("_invalidGlow", &T::_invalidGlow)
      .field("_dimmer", &T::_dimmer);
  c.field("_effectsMachine", &T::_effectsMachine)
      .field("_letter", &T::_letter)
      .field("_value", &T::_value);
  c.field("_tileObj", &T::_tileObj).field("_starObj", &T::_starObj).field("_ripples", &T::_ripples);
}

Ref<SharedClubTile> SharedClubTile::Make(ClubTile& tile, ClubBoard& board) {
  auto view = FactoryHelpers::create<SharedClubTile>("shared/sharedClubTile");
  view->tile = tile;
  view->_board = board;
  // Must be read before the next line clears it, as updateHand() fades back to this value once the
  // tile leaves the hand.
  view->_dimmerOrigin = view->_dimmer->alpha();
  if (tile.inHand) view->_dimmer->setAlpha(0);
  view->_letter->setText(tile.letter);
  view->_value->setText(Numbers::Grouped(tile.value));
  for (const auto& text : {view->_letter, view->_value})
    text->layout();  // or all would, when the board is first shown
  tile.onHandChange.listen(view.get(), [view] { view->updateHand(); });
  return view;
}

void SharedClubTile::updateHand() { Tween::Fade(_dimmer, tile->inHand ? 0 : _dimmerOrigin, 0.5f); }

// --- Glow ---

void SharedClubTile::glow(Glow glow) {
  // Stores the new glow and compares the old one with it, so an unchanged glow does not restart
  // the fades.
  if (std::exchange(_glow, glow) == glow) return;
  Tween::Fade(_validGlow, glow == Glow::Valid ? 1 : glow == Glow::Subtle ? 0.5f : 0, 0.5f);
  Tween::Fade(_invalidGlow, glow == Glow::Invalid ? 1 : 0, 0.5f);
  updateEffects();
}

// A locked tile in a valid word shines without an effect.
void SharedClubTile::updateEffects() {
  if (_glow == Glow::None) _effectsMachine->toState<ClubTileEffectMachine::StateIdle>();
  if (_glow == Glow::Valid) _effectsMachine->toState<ClubTileEffectMachine::StateValid>();
  if (_glow == Glow::Invalid) _effectsMachine->toState<ClubTileEffectMachine::StateInvalid>();
}

// --- Moves ---

void SharedClubTile::setMove(Vector pos) {
  using Moving = ClubTileEffectMachine::StateMoving;
  // The depth is fixed at -2, whatever the point passed in has.
  node().setWorldPosition({pos.x, pos.y, -2});
  // Called in every frame of a drag, so the state is entered only once.
  if (!_effectsMachine->state<Moving>()) _effectsMachine->toState<Moving>();
}

// During a drag the tile hangs under neither tray nor grid, so it has to copy their scale. The
// grid's changes with zooming.
void SharedClubTile::matchScaleSlot() {
  Tween::Scale(node(), _board->slots->sharedSlots->node().scale(), 0.1f);
}
void SharedClubTile::matchScaleBoard() {
  Tween::Scale(node(), _board->sharedClubBoard->node().scale(), 0.1f);
}

void SharedClubTile::hangUnder(const Component& holder) {
  // Running tweens aim at positions local to the old parent and would lead astray under the new
  // one.
  Tween::Stop(&node());
  node().setParent(&holder.node(), Keep::World);
  updateEffects();
}

void SharedClubTile::moveToSlot(const Component& slot, TileAnimation anim, bool playSound) {
  // Comes before hangUnder(), which ends the moving effect again through updateEffects().
  if (anim == TileAnimation::Normal) setMove(node().worldPosition());
  hangUnder(slot);
  // A local scale of 1 is the slot's own size, whatever the tile had on the board.
  Tween::Scale(node(), 1, 0.1f);
  if (anim == TileAnimation::Creation) return moveToSlotCreation();
  // With Special the tile only changes its scale and stays where it is.
  if (anim == TileAnimation::Special) return;
  Sequence move;
  // A laid tile slides and straightens at the same time; in the other cases it straightens after
  // the slide, from 0.1 s on.
  move.append(Tween::LocalMove(node(), {}, 0.1f))
      .insert(anim == TileAnimation::Normal ? 0 : 0.1f, Tween::Turn(node(), {}, 0.1f));
  if (playSound && anim != TileAnimation::Shuffle)
    TweenHelpers::AppendSound(move, "sfxPutBackTileSound");
}

// A new tile flies up from the button that draws it, and falls into its slot.
void SharedClubTile::moveToSlotCreation() {
  // The tile already hangs under its slot, so it is put at the button in world space while the
  // flight below aims at the slot's local origin.
  node().setWorldPosition(_board->slots->sharedSlots->convertor()->node().worldPosition() +
                          Vector{0, 0, -1});
  Sequence flight;
  // Sideways the flight takes a full second, while the height rises to 2 in the first half and
  // falls to 0 in the second, which makes an arc. The tile spins twice.
  flight.append(Tween::Turn(node(), {0, 0, 720}, 1, Spin::Full))
      .join(Tween::LocalMoveX(node(), 0, 1))
      .join(Tween::LocalMoveZ(node(), 0, 1))
      .join(Tween::LocalMoveY(node(), 2, 0.5f))
      .insert(0.5f, Tween::LocalMoveY(node(), 0, 0.5f).ease(Ease::InQuad));
  TweenHelpers::AppendSound(flight, "sfxPutBackTileSound");
}

void SharedClubTile::moveToCell(const Component& cell, TileAnimation anim, float animationDelay) {
  hangUnder(cell);
  if (anim == TileAnimation::Special) return moveToCellSpecial(animationDelay);
  if (anim == TileAnimation::Creation) {
    // A created tile does not travel: it grows from nothing in its cell, and stays invisible at
    // scale 0 until the delay is over.
    node().setPosition({});
    node().setAngles({});
    node().setScale(0);
    Tween::Scale(node(), 1, 0.5f).ease(Ease::OutBack).delay(animationDelay);
  } else if (anim == TileAnimation::Normal) {
    Sequence move;
    move.append(Tween::LocalMove(node(), {}, 0.1f))
        .join(Tween::Turn(node(), {}, 0.1f))
        .delay(animationDelay);
    TweenHelpers::AppendSound(move, "sfxTilePlayThud", 1, 1, true);
    Tween::Scale(node(), 1, 0.1f);
  }
}

// Another member's tile comes as a star, and turns over once it has landed.
void SharedClubTile::moveToCellSpecial(float delay) {
  _tileObj->hide();
  _starObj->show();
  // Set at once, so with a delay the star waits at this point. From the start of the flight it
  // takes 1 s to arrive, lands at 1.15 s, rests 0.35 s and turns over in two steps of 0.25 s, 2 s
  // in all.
  node().setPosition({8, 10, -5});
  node().setAngles({0, 180, 0});
  Sequence()
      .append(Tween::LocalMoveX(node(), 0, 1).ease(Ease::InQuad))
      .join(Tween::LocalMoveY(node(), 0, 1))
      .join(Tween::LocalMoveZ(node(), 0, 1))
      .join(Tween::Scale(node(), 1, 1))
      .join(Tween::Turn(node(), {0, 180, 720}, 1, Spin::Full).ease(Ease::InOutQuad))
      .append(Tween::LocalMove(node(), {}, 0.15f))
      .call(later(this, [this] { land(); }))
      .wait(0.35f)
      .append(Tween::LocalMove(node(), {0, 0, -2}, 0.25f))
      .join(Tween::Turn(node(), {0, 90, 0}, 0.25f))
      .append(Tween::LocalMove(node(), {}, 0.25f))
      .join(Tween::Turn(node(), {}, 0.25f))
      .delay(delay);
}

// Swaps star for tile while the node is still turned by 180 degrees; the flip to 0 follows in the
// sequence.
void SharedClubTile::land() {
  _tileObj->show();
  _starObj->hide();
  for (const Ref<Node>& ripple : _ripples) {
    ripple->show();
    // Place and size are reset because the last run left the ripple moved out and at full size.
    ripple->setPosition({});
    ripple->setScale(0.1f);
    // Each ripple goes one unit along its own upward direction, so their rotations spread them:
    // one turned by 180 degrees moves down.
    Tween::LocalMove(ripple, ripple->rotation() * Vector{0, 1, 0}, 0.5f);
    Tween::Scale(ripple, 1, 0.5f).then([ripple] { ripple->hide(); });
  }
}
