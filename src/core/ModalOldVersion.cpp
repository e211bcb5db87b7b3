#include "core/ModalOldVersion.h"

#include "core/FactoryHelpers.h"
#include "core/TransformExtensions.h"
#include "engine/system/Log.h"
#include "engine/values/Class.h"

void ModalOldVersion::describe(Class<ModalOldVersion>& c) { c.operation("tapUpdate", &ModalOldVersion::tapUpdate); }

Ref<ModalOldVersion> ModalOldVersion::Make() {
  auto dialog = FactoryHelpers::create<ModalOldVersion>("modal/modalOldVersion");
  dialog->make();
  return dialog;
}

void ModalOldVersion::make() { TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::TopMost); }

void ModalOldVersion::tapUpdate() { Log::Debug("App Store"); }
