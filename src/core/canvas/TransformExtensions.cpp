/*
 * Moves nodes to a canvas layer or a render layer. SetCanvasLayer() goes through GetLayer(), so
 * placing a view also marks its layer as used.
 */
#include "core/canvas/TransformExtensions.h"

#include "engine/scene/Scene.h"

void TransformExtensions::SetCanvasLayer(Node& t, CanvasManager::Layer layer,
                                         bool worldPositionStays) {
  if (Scene::Ending()) return;  // the layers are going
  t.setParent(&CanvasManager::GetLayer(layer), worldPositionStays ? Keep::World : Keep::Local);
}
void TransformExtensions::SetLayer(Node& t, int layer) { t.setLayer(layer); }
