#pragma once
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/CanvasManager.h"
#include "core/canvas/TransformExtensions.h"

// A new dialog from its template, above all but what must never be covered. Every Make of a
// MonoModal begins with it.
template <class Dialog>
Ref<Dialog> openDialog(const std::string& path) {
  auto dialog = FactoryHelpers::create<Dialog>(path);
  TransformExtensions::SetCanvasLayer(dialog->node(), CanvasManager::Layer::Modal);
  return dialog;
}
