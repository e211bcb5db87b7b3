/*
 * Looks a camera up only while its kept reference is empty, so one that was not found is searched
 * for again at the next call.
 */
#include "core/canvas/CameraFinder.h"

#include "engine/scene/Scene.h"

static Ref<Camera> kept(Global<Ref<Camera>>& camera, const char* name) {
  if (!camera)
    if (Node* node = Scene::Find(name)) camera = node->get<Camera>();
  return camera;
}

Ref<Camera> CameraFinder::Main() {
  if (!_Main) _Main = Camera::Main();
  return _Main;
}
Ref<Camera> CameraFinder::UI() { return kept(_UI, "UI Camera"); }
Ref<Camera> CameraFinder::Overlay() { return kept(_Overlay, "Overlay Camera"); }
