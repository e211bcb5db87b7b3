/*
 * Stops touches at a block and hands its target those that the flags let through. Touches other
 * than clicks go by allowDown, clicks by allowClick; a click can then raise OnBlockHit or
 * OnBlockMiss, on which a waiting step can hang. In each frame the block also settles whether it
 * can be touched at all.
 */
#include "tutorial/guides/TutorialBlock.h"

#include <algorithm>

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "engine/names/Class.h"
#include "engine/ui/Control.h"
#include "engine/ui/Image.h"
#include "engine/ui/Input.h"
#include "engine/ui/Interface.h"
#include "engine/ui/TouchEvent.h"
#include "tutorial/guides/TutorialGivesWay.h"

void TutorialBlock::describe(Class<TutorialBlock>&) {}

TutorialBlock& TutorialBlock::Make(CanvasManager::Layer layer) {
  Ref<TutorialBlock> block = FactoryHelpers::create<TutorialBlock>("parts/tutorialBlock");
  block->node().name = "Tutorial Blocker";
  TransformExtensions::SetCanvasLayer(block->node(), layer);
  return *block;
}

void TutorialBlock::frame() {
  node().need<Image>().touchable = !TutorialGivesWay::ToADialog(_target.get());
}

// A target with a Control must be usable; for one without, the position alone decides.
bool TutorialBlock::isOnTarget(Vector at) const {
  if (auto* control = _target ? _target->get<Control>() : nullptr;
      !_target || (control && !control->usable()))
    return false;
  return std::ranges::any_of(Interface::Under(at),
                             [&](Node* under) { return under->below(*_target); });
}

bool TutorialBlock::touch(const TouchEvent& event) {
  if (event.kind != TouchEvent::Click) {
    if (allowDown && isOnTarget(event.at)) _target->touch(event);
  } else if (allowClick && (allowClickAnywhere || (!event.dragged && isOnTarget(event.at)))) {
    if (_target) _target->touch(event);
    OnBlockHit();
    Input::Tapped();
  } else if (allowClick && !event.dragged) {
    OnBlockMiss();
  }
  return true;
}

void TutorialClickListener::describe(Class<TutorialClickListener>&) {}

bool TutorialClickListener::touch(const TouchEvent& event) {
  // The callback is emptied before it runs, so it runs once and may set another or destroy this
  // listener.
  if (event.kind == TouchEvent::Click && callback) std::exchange(callback, {})();
  return event.kind == TouchEvent::Down;
}
