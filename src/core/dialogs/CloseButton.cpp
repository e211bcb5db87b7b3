/*
 * Passes a tap on to the dialog found above the button; without one, nothing happens.
 */
#include "core/dialogs/CloseButton.h"

#include "core/dialogs/MonoModal.h"
#include "engine/names/Class.h"

void CloseButton::describe(Class<CloseButton>& c) {
  c.operation("tapClose", &CloseButton::tapClose);
}

void CloseButton::tapClose() {
  if (auto* modal = node().above<MonoModal>()) modal->leave();
}
