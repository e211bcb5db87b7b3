#pragma once
#include "core/canvas/CanvasManager.h"

class TransformExtensions {
 public:
  // Puts a view on a layer. It keeps its placement there, or its place as seen.
  static void SetCanvasLayer(Node& t, CanvasManager::Layer layer, bool worldPositionStays = false);
  static void SetLayer(Node& t, int layer);  // the render layer of the whole tree
};
