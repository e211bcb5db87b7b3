/*
 * Closes a MonoModal found above the button's node; without one, a tap does nothing.
 */
#include "core/CloseButton.h"

#include "core/MonoModal.h"
#include "engine/values/Class.h"

void CloseButton::describe(Class<CloseButton>& c) { c.operation("tapClose", &CloseButton::tapClose); }

void CloseButton::tapClose() {
  if (auto* modal = node().above<MonoModal>()) modal->close();
}
