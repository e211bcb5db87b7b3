#include "core/canvas/TransformExtensions.h"

void TransformExtensions::SetCanvasLayer(Node& t, CanvasManager::Layer layer, bool worldPositionStays) {
  t.setParent(&CanvasManager::GetLayer(layer), worldPositionStays ? Keep::World : Keep::Local);
}
void TransformExtensions::SetLayer(Node& t, int layer) { t.setLayer(layer); }
