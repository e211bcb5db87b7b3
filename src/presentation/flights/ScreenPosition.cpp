/*
 * Tells where a flight begins or ends each time it is asked: at a node, at a fixed point, or at
 * the first default receiver found. When an output camera was given, the place is then carried
 * over from one camera's view to the other's.
 */
#include "presentation/flights/ScreenPosition.h"

#include <optional>
#include <string>
#include <vector>

#include "base/Global.h"
#include "base/Json.h"
#include "core/helpers/SceneHelpers.h"
#include "core/helpers/SettingHelpers.h"
#include "engine/scene/Scene.h"
#include "engine/ui/Camera.h"

static Global<std::optional<std::vector<std::string>>> DefaultFallbackLocation;

Ref<Node> ScreenPosition::Named(std::string_view name) {
  return SceneHelpers::FindByName(std::string(name));
}

// The setting is read at the first need and then kept. An empty list is kept too, as the optional
// is filled before the names are read.
static const std::vector<std::string>& fallbacks() {
  if (DefaultFallbackLocation.get()) return *DefaultFallbackLocation.get();
  auto& names = DefaultFallbackLocation.get().emplace();
  const Value setting = Json::ReadOrNone(SettingHelpers::settingString("atob_recevier_default"));
  for (const Value& name : setting.list()) names.push_back(name.toText().value_or(""));
  return names;
}

static Vector defaultPlace() {
  for (const std::string& name : fallbacks())
    if (Node* found = Scene::Find(name)) return found->worldPosition();
  return {};
}

// An output camera needs the other one with it, since both are dereferenced here.
Vector ScreenPosition::position() const {
  const Vector place = _useDefault ? defaultPlace() : _transform ? _transform->centre() : _raw;
  return _targetCam ? SceneHelpers::PositionCameraRelative(place, *_currentCam, *_targetCam)
                    : place;
}
