/*
 * Maps a world point to canvas units: the viewport value less a half, times the canvas size, so
 * 0.75 across a canvas 1000 wide gives 250.
 */
#include "core/canvas/CanvasExtensions.h"

#include "core/canvas/CameraFinder.h"
#include "engine/scene/Node.h"

Vector CanvasExtensions::WorldToCanvas(const Node& canvas, Vector worldPosition,
                                       const Camera* camera) {
  Vector seen = camera ? camera->worldToViewport(worldPosition)
                       : CameraFinder::Main()->worldToViewport(worldPosition);
  Vector size = canvas.sizeDelta();
  return {(seen.x - 0.5f) * size.x, (seen.y - 0.5f) * size.y};
}
