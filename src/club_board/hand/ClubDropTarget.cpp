/*
 * Runs the look and touch of a target for dragged tiles as a machine of three states. The enter of
 * each state calls look with the opacity of the closed and of the open art; look also moves the
 * lid, resets the scale and switches the collider. Callers change the state by toIdle, toAvailable
 * and toOver, while the discard and gift targets are created from assets of their own.
 */
#include "club_board/hand/ClubDropTarget.h"

#include "club_board/hand/SharedClubMaxTiles.h"
#include "core/assets/FactoryHelpers.h"
#include "data/texts/Localization.h"
#include "engine/effects/Particles.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Collider.h"
#include "engine/ui/Input.h"
#include "engine/ui/SpriteRenderer.h"
#include "engine/ui/TouchEvent.h"

class ClubDropTarget::StateIdle : public MonoState {
  void enter(const Map&) override { machine<ClubDropTarget>()->look(0, 0); }
};

class ClubDropTarget::StateAvailable : public MonoState {
  void enter(const Map&) override { machine<ClubDropTarget>()->look(0.65f, 0); }
};

class ClubDropTarget::StateOver : public MonoState {
  void enter(const Map&) override {
    machine<ClubDropTarget>()->look(0, 1);
    // look has just begun a tween of the scale back to 1 on this node, which would work against
    // the endless pulse.
    Tween::Stop(&node());
    Tween::Scale(node(), 1.1f, 1).ease(Ease::InOutQuad).loops(-1, Loop::Yoyo);
  }
};

void ClubDropTarget::describe(Class<ClubDropTarget>& c) {
  using T = ClubDropTarget;
  c.field("_closedSprite", &T::_closedSprite)
      .field("_openSprite", &T::_openSprite)
      .field("_openTopSprite", &T::_openTopSprite);
  c.field("_collider", &T::_collider)
      .field("_emitters", &T::_emitters)
      .field("_explanation", &T::_explanation);
  c.field("_lidDown", &T::_lidDown).field("_lidUp", &T::_lidUp);
  c.states<StateIdle, StateAvailable, StateOver>();
}

void ClubDropTarget::init() {
  // Hidden at once, since the idle look alone would let them fade out in plain sight.
  for (const auto& sprite : {_closedSprite, _openSprite, _openTopSprite}) sprite->setAlpha(0);
  toIdle();
}

void ClubDropTarget::toIdle() { toState<StateIdle>(); }
void ClubDropTarget::toAvailable() { toState<StateAvailable>(); }
void ClubDropTarget::toOver() { toState<StateOver>(); }

// How much of the closed and of the open target shows. An idle one takes no drop.
void ClubDropTarget::look(float closed, float open) {
  if (Scene::Ending()) return;
  // The state is read while it is being entered, so the collider is off for idle and on for the
  // other two.
  _collider->enabled = !state<StateIdle>();
  // Ends the pulse of StateOver, which loops without end.
  Tween::Stop(&node());
  Tween::Scale(node(), 1, 0.5f);
  Tween::Fade(_closedSprite, closed, 0.5f);
  Tween::Fade(_openSprite, open, 0.5f);
  Tween::Fade(_openTopSprite, open, 0.5f);
  Tween::LocalMoveY(_openTopSprite->node(), open > 0 ? _lidUp : _lidDown, 0.5f);
}

bool ClubDropTarget::touch(const TouchEvent& event) {
  if (event.kind == TouchEvent::Click) {
    SharedClubMaxTiles::Over(node(), {}, localized(_explanation));
    Input::Tapped();
  }
  // Down is answered with true as well, though just a Click opens the explanation.
  return event.kind == TouchEvent::Down || event.kind == TouchEvent::Click;
}

void ClubDropTarget::playEmitters() {
  for (const auto& emitter : _emitters) emitter->play();
}

void SharedClubBoardDiscard::describe(Class<SharedClubBoardDiscard>&) {}
Ref<SharedClubBoardDiscard> SharedClubBoardDiscard::Make() {
  return FactoryHelpers::create<SharedClubBoardDiscard>("shared/sharedClubBoardDiscard");
}

void SharedClubBoardGift::describe(Class<SharedClubBoardGift>&) {}
Ref<SharedClubBoardGift> SharedClubBoardGift::Make() {
  return FactoryHelpers::create<SharedClubBoardGift>("shared/sharedClubBoardGift");
}
