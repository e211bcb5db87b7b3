/*
 * Puts a choice between switching and keeping on the UI layer; either tap removes it and runs the
 * action that the caller gave for it.
 */
#include "spells/cards/SharedBestOfBoth.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "engine/names/Class.h"
#include "engine/ui/Group.h"

void SharedBestOfBoth::describe(Class<SharedBestOfBoth>& c) {
  c.operation("tapSwitch", &SharedBestOfBoth::tapSwitch)
      .operation("tapKeep", &SharedBestOfBoth::tapKeep);
}

Ref<SharedBestOfBoth> SharedBestOfBoth::Make(Action callbackSwitch, Action callbackLeave) {
  auto choice = FactoryHelpers::create<SharedBestOfBoth>("shared/sharedBestOfBoth");
  TransformExtensions::SetCanvasLayer(choice->node(), CanvasManager::Layer::UI);
  choice->_callbackSwitch = std::move(callbackSwitch);
  choice->_callbackLeave = std::move(callbackLeave);
  // The buttons are made to react only after this delay.
  choice->after(2, [choice] { choice->node().need<Group>().interactable = true; });
  return choice;
}

void SharedBestOfBoth::tapSwitch() {
  // The action is read from this object afterwards, so the object has to outlast this call.
  destroy(node());
  _callbackSwitch();
}

void SharedBestOfBoth::tapKeep() {
  destroy(node());
  _callbackLeave();
}
