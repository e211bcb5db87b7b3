/*
 * Keeps the view of a tile in step with its model. make() listens to the model's events and
 * applies the current values once, while frame() works out face, height and trail anew from the
 * model and from where the tile is. Flights are tween sequences towards home(), which is asked
 * when a flight is built. They are held in _movement and _arrival, and fastToHome(), pickUp() and
 * sendToGrave() stop both before the tile goes elsewhere. The animations from explode() on return
 * their Sequence, so that a caller can chain them.
 */
#include "match_screen/board/SharedTile.h"

#include <cmath>

#include "core/assets/FactoryHelpers.h"
#include "core/helpers/RandomHelpers.h"
#include "core/helpers/TweenHelpers.h"
#include "core/lists/MonoPooler.h"
#include "core/root/Context.h"
#include "engine/effects/Particles.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "engine/ui/SpriteRenderer.h"
#include "engine/ui/Stack.h"
#include "engine/ui/Text.h"
#include "match/board/GameBoard.h"
#include "match/board/GameBoardManager.h"
#include "match/board/Letters.h"
#include "match/board/Tile.h"
#include "match/board/TileSlot.h"
#include "match/players/LocalPlayerManager.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "match_screen/assembly/SharedBackground.h"
#include "match_screen/board/SharedGameBoard.h"
#include "match_screen/board/SharedTileSlot.h"
#include "presentation/sound/SoundPlayer.h"

// Angles of the rotator in degrees: half a turn about the y axis shows the back.
static constexpr Vector tileFaceUp{}, tileFaceDown{0, 180, 0};

// The timer belongs to the effect and not to the tile, so an effect that stands on its own is
// cleared away even when its tile has gone first.
static void destroyAfter(float seconds, Ref<Node> effect) {
  Timer::After(effect.get(), seconds, [effect] { destroy(effect); });
}

// Compares addresses: it must be the very object that the manager holds, not an equal one.
static bool isLower(const Player& player) {
  return &player == &Context::Get<LocalPlayerManager>()->lowerPlayer();
}

// --- Glows ---

class SharedTile::ParentStateGlow : public MonoState {
 public:
  // StateNoGlow never calls shine(), so both members may be empty here. An effect that is already
  // being destroyed must not go back to the pool, where the next tile would get it.
  void exit() override {
    if (_art) Tween::Fade(_art, 0, 0.5f);
    if (_effect && !_effect->dying()) MonoPooler::Return(_effect);
  }

 protected:
  // The glow machine has to lie below the tile in the scene, since the result is used unchecked.
  SharedTile& tile() const { return *node().above<SharedTile>(); }
  // Remembers what it turned on, so that exit() can undo just that without knowing which glow it
  // was.
  void shine(Ref<SpriteRenderer> art, float alpha, const char* effect = nullptr) {
    Tween::Fade(_art = art, alpha, 0.5f);
    if (!effect) return;
    _effect = MonoPooler::Get(effect);
    _effect->setParent(tile()._effectContainer.get());
    // A pooled effect may still have the position that its last user gave it.
    _effect->setPosition({});
  }

 private:
  Ref<SpriteRenderer> _art;
  Ref<Node> _effect;
};

class SharedTile::StateNoGlow : public ParentStateGlow {};
class SharedTile::StateLightGlow : public ParentStateGlow {
  void enter(const Map&) override { shine(tile()._validGlow, 0.75f); }
};
class SharedTile::StateTurnGlow : public ParentStateGlow {
  void enter(const Map&) override { shine(tile()._turnGlow, 0.75f, "effects/effect_invalid"); }
};
class SharedTile::StateValidGlow : public ParentStateGlow {
  void enter(const Map&) override { shine(tile()._validGlow, 1, "effects/effect_valid"); }
};
class SharedTile::StateInvalidGlow : public ParentStateGlow {
  void enter(const Map&) override {
    shine(tile()._invalidGlow, 1, "effects/effect_invalid");
    // Bound to this state, not to the tile: an invalid tile shakes when the player tries to end
    // the turn.
    Context::Get<HumanInterfaceManager>()->onTapEndTurn.listen(this, [this] { tile().refuse(); });
  }
};

template <class State>
static void glowLike(MonoStateMachine& glow) {
  // Entering the same state again would restart its fade and swap its effect, so repeated calls
  // with one glow change nothing.
  if (!glow.state<State>()) glow.toState<State>();
}

void SharedTile::updateGlow(Glow glow) {
  switch (glow) {
    case Glow::Off:
      return glowLike<StateNoGlow>(*_glow);
    case Glow::Invalid:
      return glowLike<StateInvalidGlow>(*_glow);
    case Glow::Valid:
      return glowLike<StateValidGlow>(*_glow);
    case Glow::LightGlow:
      return glowLike<StateLightGlow>(*_glow);
    case Glow::TurnStart:
      return glowLike<StateTurnGlow>(*_glow);
  }
}

// --- Following the model ---

void SharedTile::describe(Class<SharedTile>& c) {
  // Registered are the parts and the settings. What changes in play, such as _revealed, _trail or
  // _movement, is left out.
  c.field("_BottomHomeApproxY", &SharedTile::_BottomHomeApproxY)
      .field("_TopHomeApproxY", &SharedTile::_TopHomeApproxY);
  c.field("_validGlow", &SharedTile::_validGlow).field("_invalidGlow", &SharedTile::_invalidGlow);
  c.field("_turnGlow", &SharedTile::_turnGlow).field("_glow", &SharedTile::_glow);
  c.field("_value", &SharedTile::_value).field("_letter", &SharedTile::_letter);
  c.field("_selected", &SharedTile::_selected).field("_rotator", &SharedTile::_rotator);
  c.field("_lifter", &SharedTile::_lifter).field("_effectRotator", &SharedTile::_effectRotator);
  c.field("_effectContainer", &SharedTile::_effectContainer)
      .field("_dustyMcDustface", &SharedTile::_dustyMcDustface);
  c.field("_body", &SharedTile::_body)
      .field("_face", &SharedTile::_face)
      .field("_shadow", &SharedTile::_shadow);
  c.field("_inRackFace", &SharedTile::_inRackFace).field("_laidFace", &SharedTile::_laidFace);
  c.field("_lowerPlayerFace", &SharedTile::_lowerPlayerFace)
      .field("_upperPlayerFace", &SharedTile::_upperPlayerFace);
}

Ref<SharedTile> SharedTile::Make(Tile& tile) {
  auto view = FactoryHelpers::create<SharedTile>("shared/sharedTile");
  view->make(tile);
  return view;
}

void SharedTile::make(Tile& tile) {
  _tile = tile;
  tile.visual = this;
  tile.onPointValueChanged.listen(this, [this](int value) { onPointValueChanged(value); });
  tile.onLetterChanged.listen(this, [this](char16_t letter) { onLetterChanged(letter); });
  tile.onLockStatusChanged.listen(this, [this](int turns) { onLockStatusChanged(turns); });
  tile.onSelectionStateChanged.listen(this, [this](bool) { setCheckmark(); });
  tile.onPlayed.listen(this, [this] { onPlayed(); });
  // The events tell only of changes, so the values that the tile already has are applied by hand.
  onPointValueChanged(tile.value());
  onLetterChanged(tile.letter());
  onLockStatusChanged(tile.turnsLockedRemaining());
  setCheckmark();
  showFace();

  node().setParent(Scene::First<SharedBackground>()->worldHolder());
  // Comes after setParent(), because a world position is turned into a local one by the parent.
  // Every tile starts from the spawn point; its first flight is up to the caller.
  node().setWorldPosition(Scene::Find("tileSpawn")->worldPosition());
  if (tile.discarded()) node().hide();
  updateGlow(Glow::Off);
  // Set directly and without a turn, so a new tile never shows its letter for a moment to the
  // wrong player. A tile of the opponent starts face down unless it was played.
  _revealed = tile.player().isLocallyControlled() || tile.played();
  _rotator->setAngles(_revealed ? tileFaceUp : tileFaceDown);
  showLetter(_revealed);
  setTrail(TrailColor::Default);
}

void SharedTile::onPointValueChanged(int value) { _value->setText(std::to_string(value)); }
void SharedTile::onLetterChanged(char16_t letter) { _letter->setText(Letters::Text(letter)); }
void SharedTile::setCheckmark() { _selected->node().show(_tile->selected()); }

void SharedTile::onLockStatusChanged(int turns) {
  // The exchange empties _lockArt at once, so lockArt() reports no lock even if the node itself
  // lives a little longer. Later counts above zero keep the art that is there.
  if (turns <= 0) return destroy(std::exchange(_lockArt, nullptr));
  if (_lockArt) return;
  _lockArt = FactoryHelpers::create("3D/tileLock");
  _lockArt->setParent(_lifter.get());
  _lockArt->setPosition({0, 0, -1});
}

void SharedTile::frame() {
  showFace();
  showHeight();
  leaveTrail();
}

// A played tile has the colour of its player along its edge.
void SharedTile::showFace() {
  // An unplayed tile looks different on a cell and off it. Once played, only its player decides,
  // wherever it lies.
  const auto& face = !_tile->played()           ? (_tile->cell() ? _laidFace : _inRackFace)
                     : isLower(_tile->player()) ? _lowerPlayerFace
                                                : _upperPlayerFace;
  if (face != _face->sprite()) _face->setSprite(face);
}

// The camera has no perspective, so nearness has to be acted: the tile grows, and its shadow drops
// away from it.
void SharedTile::showHeight() {
  // Nearer means a smaller z. The limit is half of the lift to -1, and as it is a world height it
  // also catches jumps and the deal, which raise the outer node instead of the lifter.
  const bool inAir = _lifter->worldPosition().z < -0.5f;
  // While the shadow can be seen it turns with the tile, or its outline would not fit a tumbling
  // one.
  if (_shadow->alpha() > 0) _shadow->node().setWorldRotation(_rotator->matrix().rotation());
  // The rest runs only in the frame in which the tile leaves or reaches the ground; otherwise its
  // tweens would start afresh every frame.
  if (inAir == std::exchange(_inAir, inAir)) return;
  _lifter->need<Stack>().setSortingLayer(inAir ? "Dragged" : "Tiles");
  // A short hop may land while the body is still growing, and two scales would then pull at it.
  Tween::Stop(_body);
  Tween::Scale(_body, inAir ? 1.12f : 1, inAir ? 0.1f : 0.14f)
      .ease(inAir ? Ease::OutQuad : Ease::OutBack);
  Tween::Fade(_shadow, inAir ? 0.35f : 0, 0.1f);
}

void SharedTile::leaveTrail() {
  const Vector place = node().position();
  // Measured per frame: at TileSpeed 30 and 60 frames a second a flying tile covers 0.5, far above
  // the limit. Only the outer node counts, so a lift or a shake of the inner nodes leaves no
  // trail.
  const bool moving = distance(place, std::exchange(_lastPlace, place)) > 0.02f;
  if (moving == std::exchange(_trailing, moving)) return;
  for (Particles* particles : _trail->allBelow<Particles>()) particles->emitting = moving;
}

// _trailing is set to true for the new trail, whether the tile moves or not. If it rests, the next
// leaveTrail() sees a difference and stops the particles; with false they would go on.
void SharedTile::setTrail(TrailColor color) {
  static constexpr const char* trails[] = {"effects/effect_tileTrail_green",
                                           "effects/effect_tileTrail_red",
                                           "effects/effect_tileTrail_generic"};
  destroy(_trail);
  _trail = FactoryHelpers::create(trails[int(color)]);
  _trail->setParent(_effectContainer.get());
  _trailing = true;
}

// --- Flights ---

std::optional<Vector> SharedTile::home() const {
  // A cell comes before a slot. Without either, or while the slot has no view yet, there is no
  // home and callers leave the tile where it is.
  if (_tile->cell()) return _tile->cell()->origin();
  if (!_tile->slot() || !_tile->slot()->visual) return {};
  return node().parent()->toLocal(_tile->slot()->visual->node().worldPosition());
}

// The time follows from the way left at the moment of the call: from 0 to -1 it is 1/30 of a
// second, and nothing if the lifter is there already. A lowering that is built while the tile is
// still down therefore takes no time when its turn comes.
Tween SharedTile::setLift(LiftState state) {
  const float z = state == LiftState::Lifted ? -1 : 0;
  return Tween::LocalMoveZ(_lifter, z, std::abs(z - _lifter->position().z) / TileSpeed)
      .ease(Ease::Linear);
}

void SharedTile::pickUp() {
  _movement.stop();
  endArrival();
  setLift(LiftState::Lifted);
}

void SharedTile::endArrival() {
  // Without this check the turn below would also undo the tilt of a tile that is shown in the
  // middle.
  if (!_arrival.running()) return;
  _arrival.stop();
  // The deal may be cut off in mid-tumble, so the rotator is at some odd angle and has to be set
  // upright.
  Tween::Turn(_effectRotator, {}, 0.1f);
}

void SharedTile::fastToHome(bool playEntrySound, bool playExitSound) {
  // Asked before anything is stopped: a tile without a home finishes the flight it is on.
  const auto to = home();
  if (!to) return;
  _movement.stop();
  endArrival();  // it would carry the tile on to the home that it had when it was dealt
  Sequence flight;
  if (playEntrySound) TweenHelpers::AppendSound(flight, "sfxTilePickup");
  // Reads the position of the tile, so the old flights must have been stopped by now.
  route(flight, *to);
  if (playExitSound)
    TweenHelpers::AppendSound(flight, _tile->cell() ? "sfxTilePlayThud" : "sfxPutBackTileSound");
  _movement = flight;
}

// A rack is entered and left from above, or the tile would slide through the others. Four ways lead
// home: into a rack from below it; out of the rack at the top; along a rack; and straight, lifted,
// everywhere else. All times are measured from where the tile is now, also those of the later parts
// of a way.
void SharedTile::route(Sequence& flight, Vector home) {
  const Vector from = node().position();
  auto flyTo = [&](Vector to) {
    return Tween::LocalMove(node(), to, distance(from, to) / TileSpeed);
  };
  auto straighten = [&](float seconds) { return Tween::Turn(node(), {}, seconds); };
  const bool inRack = _tile->slot();
  // Without a slot this is the height of the upper rack, so the second way below applies only to
  // tiles leaving that one, from 7.1 - 0.25 = 6.85 upwards. A tile from the lower rack goes
  // straight.
  const float rackY =
      inRack && isLower(_tile->slot()->player()) ? _BottomHomeApproxY : _TopHomeApproxY;

  if (inRack && from.y < rackY) {
    // For the upper rack this is y = 8.1. A tile at y = 0 right below its home needs 8.1 / 30 =
    // 0.27 seconds to get there, and waits another 0.27.
    const Vector above{home.x, rackY + 1};
    flight.append(setLift(LiftState::Lifted)).append(flyTo(above));
    flight.append(flyTo(above)).append(flyTo(home));  // it waits there for as long as the way took
    flight.append(setLift(LiftState::Normal)).join(straighten(0.15f));
  } else if (!inRack && from.y > rackY - 0.25f) {
    flight.append(flyTo({from.x, rackY + 1, from.z}))
        .append(setLift(LiftState::Lifted))
        .append(flyTo(home));
    flight.append(setLift(LiftState::Normal)).join(straighten(0.15f));
  } else if (inRack && std::abs(from.y - home.y) < 0.25f) {
    // Reached only at or above the height of the rack, since lower tiles have taken the first way.
    // The tile is not lifted, it just slides to its new place.
    flight.append(flyTo(home)).join(straighten(0.15f)).append(setLift(LiftState::Normal));
  } else {
    flight.append(setLift(LiftState::Lifted)).join(flyTo(home).ease(Ease::Linear));
    flight.join(straighten(0.1f).ease(Ease::Linear)).append(setLift(LiftState::Normal));
  }
}

void SharedTile::moveToHome() {
  const auto to = home();
  if (!to) return;
  auto anyAngle = [] { return float(RandomHelpers::Random(0, 720)); };
  Sequence arrival;
  // Each axis has an ease of its own, which bends the path. At z = -2 the tile counts as in the
  // air for showHeight().
  arrival.append(Tween::LocalMoveX(node(), to->x, 1).ease(Ease::OutBack))
      .join(Tween::LocalMoveZ(node(), -2, 0.1f));
  // Only tiles of a player on this device tumble, by up to two turns about each axis. The turn to
  // zero after the flight sets them upright again.
  if (_tile->player().isLocallyControlled())
    arrival.join(
        Tween::Turn(_effectRotator, {anyAngle(), anyAngle(), anyAngle()}, 0.5f, Spin::Add));
  _arrival = arrival.join(Tween::LocalMoveY(node(), to->y, 1).ease(Ease::InOutSine))
                 .append(Tween::Turn(_effectRotator, {}, 0.5f))
                 .append(Tween::LocalMoveZ(node(), 0, 0.1f));
}

void SharedTile::slotWasMoved() {
  // A tile in the middle stays there. returnFromMiddle() asks for its home anew and so finds the
  // moved slot.
  if (!_inMiddle) fastToHome(false, true);
}

void SharedTile::sendToGrave() {
  _movement.stop();
  endArrival();
  const Vector outOfSight = Scene::Find("tileSpawn")->worldPosition();
  // The node is hidden, not destroyed, just as make() hides a tile that had been discarded before.
  Tween::Move(node(), outOfSight, 0.5f).then(later(this, [this] { node().hide(); }));
}

void SharedTile::showInMiddle() {
  // From here on slotWasMoved() no longer pulls the tile home.
  _inMiddle = true;
  _movement.stop();
  _movement = Sequence()
                  .append(setLift(LiftState::Lifted))
                  .join(Tween::LocalMoveY(node(), 0, 0.25f).ease(Ease::OutBack))
                  .join(Tween::Turn(_effectRotator, {0, 0, 5}, 0.25f))
                  .append(forceReveal(false));
  updateGlow(Glow::TurnStart);
}

void SharedTile::returnFromMiddle() {
  _inMiddle = false;
  setLift(LiftState::Normal);
  // Must be set before updateTurny(), which reads it: a tile of the opponent turns its back again,
  // one's own stays face up.
  _revealed = _tile->player().isLocallyControlled();
  updateTurny(true);
  fastToHome(false, true);
  Tween::Turn(_effectRotator, {}, 0.1f);
  updateGlow(Glow::Off);
}

// --- Turning over ---

void SharedTile::setRevealed(bool revealed) {
  // Turns only on a change, whereas forceReveal() and forceHide() build a turn in any case and
  // hand it to the caller. Those two set _revealed at once, even if the turn comes late in a
  // longer sequence.
  if (revealed != std::exchange(_revealed, revealed)) updateTurny(true);
}

Sequence SharedTile::forceReveal(bool withLift) {
  _revealed = true;
  return updateTurny(withLift);
}

Sequence SharedTile::forceHide(bool withLift) {
  _revealed = false;
  return updateTurny(withLift);
}

// The letter is shown throughout the turn and goes only when the back is up, so it does not vanish
// before the eyes of the player. The angle is fixed when the sequence is built, but the last call
// reads _revealed when it runs, so after overlapping turns the newest wish decides.
Sequence SharedTile::updateTurny(bool withLift) {
  Sequence turn;
  if (withLift) turn.append(setLift(LiftState::Lifted));
  turn.call(later(this, [this] { showLetter(true); }))
      .append(Tween::Turn(_rotator, _revealed ? tileFaceUp : tileFaceDown, 0.5f))
      .call(later(this, [this] { showLetter(_revealed); }));
  if (withLift) turn.append(setLift(LiftState::Normal));
  return turn;
}

void SharedTile::showLetter(bool shown) {
  _letter->node().show(shown);
  _value->node().show(shown);
}

// --- Showing off ---

void SharedTile::startOfTurn() {
  updateGlow(Glow::TurnStart);
  // Tiles follow each other along the rack: slot 3 starts 0.3 seconds after slot 0. The rotator is
  // scaled because showHeight() already scales the body.
  Sequence()
      .append(Tween::Scale(_rotator, 1.2f, 0.2f))
      .append(Tween::Scale(_rotator, 1, 0.2f))
      .delay(_tile->slot() ? float(_tile->slot()->id()) * 0.1f : 0);
}

// Shakes the rotator only, so the place of the tile and its flights are not touched.
void SharedTile::refuse() {
  SoundPlayer::PlaySound("sfxClubTileBuzzer", 0.6f);
  Sequence()
      .append(Tween::Shake(_rotator, 0.3f, Vector{0.1f, 0}, 20, 0))
      .append(Tween::LocalMove(_rotator, {}, 0));  // one shake may begin in the middle of another
}

Sequence SharedTile::explode() {
  auto blast = [this] {
    // Not a child of the tile, or it would shrink away with it. The centre is read when the blast
    // begins, so the tile may still move after the sequence is built.
    destroyAfter(2, FactoryHelpers::create("effects/effect_bombExplosion", node().centre()));
  };
  return Sequence().call(later(this, blast)).append(Tween::Scale(node(), 0, 0.25f));
}

// Takes 0.25 + 0.5 + 0.5 = 1.25 seconds. The burst begins at 0.25 and is destroyed at 2, so it
// outlasts the tile's own movement.
Sequence SharedTile::popAnimation() {
  auto burst = [this] {
    Ref<Node> effect = FactoryHelpers::create("effects/effect_pointsBurst_green");
    effect->setParent(&node());
    destroyAfter(1.75f, effect);
  };
  return Sequence()
      .append(Tween::Scale(node(), 1.1f, 0.25f).ease(Ease::InBack))
      .call(later(this, burst))
      .wait(0.5f)
      .append(Tween::Scale(node(), 1, 0.5f).ease(Ease::OutBack));
}

// Takes no time in a sequence: what is appended after it starts together with the dust.
Sequence SharedTile::blowDust() {
  auto puff = [this] { destroyAfter(3, _dustyMcDustface->make(_effectContainer.get())); };
  return Sequence().call(later(this, puff));
}

Sequence SharedTile::stomp(bool dance, bool slam) {
  return jump(0.2f, dance ? 1 : 0.3f, dance, slam ? 0.05f : 0.1f, slam);
}

// The three parts add up to the duration: for 2 seconds, 0.5 up, 1 of dancing and 0.5 down.
Sequence SharedTile::celebrate(float duration) {
  return jump(duration / 4, duration / 2, true, duration / 4, true);
}

// The node comes nearer while the lifter moves up and grows, and reach(0) takes all three back to
// rest. At z = -1.5 showHeight() treats the tile as in the air. The dance adds two whole turns and
// so ends at the angle where it began. The landing is heard in any case, but dust and the shaking
// of the board need slam.
Sequence SharedTile::jump(float up, float air, bool dance, float down, bool slam) {
  Sequence jump;
  auto reach = [&](float height, float seconds, Ease ease) {
    jump.append(Tween::LocalMoveZ(node(), -1.5f * height, seconds).ease(ease))
        .join(Tween::LocalMoveY(_lifter, height, seconds).ease(ease))
        .join(Tween::Scale(_lifter, 1 + 0.1f * height, seconds).ease(ease));
  };
  reach(1, up, Ease::InSine);
  if (dance)
    jump.append(Tween::Turn(_lifter, {0, 0, 720}, air, Spin::Add));
  else
    jump.wait(air);
  reach(0, down, Ease::OutSine);
  TweenHelpers::AppendSound(jump, "sfxFiftyPointTileSmash");
  if (!slam) return jump;
  return jump.append(blowDust()).call(later(this, [] {
    Context::Get<GameBoardManager>()->gameBoard().visual->shakeWorld();
  }));
}
