/*
 * Shows a dialog on the topmost layer that sends the player to the app store.
 */
#include "core/dialogs/ModalOldVersion.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "engine/names/Class.h"
#include "server/platform/PlatformHelpers.h"

void ModalOldVersion::describe(Class<ModalOldVersion>& c) {
  c.operation("tapUpdate", &ModalOldVersion::tapUpdate);
}

Ref<ModalOldVersion> ModalOldVersion::Make() {
  auto dialog = FactoryHelpers::create<ModalOldVersion>("modal/modalOldVersion");
  dialog->make();
  return dialog;
}

void ModalOldVersion::make() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::TopMost);
  // Nothing here calls stopInsisting(), so each dialog that is removed is followed by a new one in
  // the next frame.
  insist([] { Make(); });
}

void ModalOldVersion::tapUpdate() { PlatformHelpers::OpenAppStore(); }
