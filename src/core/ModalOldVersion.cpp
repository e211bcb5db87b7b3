/*
 * Shows a dialog whose tapUpdate operation opens the app store. Make creates it from its template
 * and puts it on the topmost canvas layer before the caller gets it.
 */
#include "core/ModalOldVersion.h"

#include "core/FactoryHelpers.h"
#include "core/TransformExtensions.h"
#include "engine/values/Class.h"
#include "server/PlatformHelpers.h"

void ModalOldVersion::describe(Class<ModalOldVersion>& c) { c.operation("tapUpdate", &ModalOldVersion::tapUpdate); }

Ref<ModalOldVersion> ModalOldVersion::Make() {
  auto dialog = FactoryHelpers::create<ModalOldVersion>("modal/modalOldVersion");
  dialog->make();
  return dialog;
}

void ModalOldVersion::make() { TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::TopMost); }

void ModalOldVersion::tapUpdate() { PlatformHelpers::OpenAppStore(); }
