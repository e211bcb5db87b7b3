/*
 * Small helpers for views: one creates a dialog and puts it on the modal layer, the other fills a
 * badge.
 */
#pragma once

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/CanvasManager.h"
#include "core/canvas/TransformExtensions.h"
#include "engine/ui/Text.h"

template <class Dialog>
Ref<Dialog> openDialog(const std::string& path) {
  auto dialog = FactoryHelpers::create<Dialog>(path);
  TransformExtensions::SetCanvasLayer(dialog->node(), CanvasManager::Layer::Modal);
  return dialog;
}

// A badge shows while there is something to count.
inline void showCount(Node& badge, int count) {
  badge.below<Text>()->setText(std::to_string(count));
  // Zero and negative counts hide it.
  badge.show(count > 0);
}
