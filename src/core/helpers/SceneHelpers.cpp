/*
 * Finds nodes by path or name, and carries points from one camera's view to another's. findByPath
 * chooses among three searches by how the path begins: from a named root down, below an anchor, or
 * by plain name. The path searches take their path apart with cutFirst, and a miss comes back as
 * an empty reference.
 */
#include "core/helpers/SceneHelpers.h"

#include <charconv>

#include "base/Json.h"
#include "core/canvas/CameraFinder.h"
#include "engine/scene/Scene.h"
#include "engine/system/Device.h"
#include "engine/ui/Camera.h"
#include "engine/ui/Group.h"

// --- Finding ---

static std::string_view cutFirst(std::string_view& path) {
  // Takes the first piece and shortens the caller's path: "a/b" gives "a" and leaves "b", then
  // gives "b" and leaves "". Both clamps serve a path without a slash, where cutting beyond the
  // end would be undefined.
  size_t slash = std::min(path.find('/'), path.size());
  std::string_view first = path.substr(0, slash);
  path.remove_prefix(std::min(slash + 1, path.size()));
  return first;
}

static Node* childOf(const Node& node, std::string_view part) {
  size_t place = 0;
  auto [end, error] = std::from_chars(part.data(), part.data() + part.size(), place);
  // The whole part must be digits to count as a place: "2" is a place, "2nd" a name.
  bool number = error == std::errc() && end == part.data() + part.size();
  return number ? node.child(place) : node.find(part);
}

static Node* findFromRoot(std::string_view path) {
  Node* node = Scene::Find(cutFirst(path));
  while (node && !path.empty()) node = childOf(*node, cutFirst(path));
  return node;
}

static Node* findBelowAnchor(Node& node, std::string_view anchor, std::string_view rest) {
  // An anchor that lacks the rest does not end the search, which goes on among its shown children.
  if (node.name == anchor)
    if (Node* found = node.find(rest)) return found;
  for (Node* child : node.children())
    if (child->shown())
      if (Node* found = findBelowAnchor(*child, anchor, rest)) return found;
  return nullptr;
}

Ref<Node> SceneHelpers::findByPath(std::string_view path) {
  if (path.empty()) return {};
  if (path.starts_with("@")) return findFromRoot(path.substr(1));
  return isPatialPath(path) ? findByPartialPath(path) : Scene::Find(path);
}

Ref<Node> SceneHelpers::findByPartialPath(std::string_view path) {
  const std::string anchor = extractPartialFirstPath(path), rest = extractPartialRestPath(path);
  for (Node* root : Scene::Roots())
    if (Node* found = root->shown() ? findBelowAnchor(*root, anchor, rest) : nullptr) return found;
  return nullptr;
}

std::string SceneHelpers::extractPartialFirstPath(std::string_view path) {
  // Drops the "?", so "?/Panel/List/Row" has the anchor "Panel" and the rest "List/Row".
  cutFirst(path);
  return std::string(cutFirst(path));
}
std::string SceneHelpers::extractPartialRestPath(std::string_view path) {
  cutFirst(path);
  cutFirst(path);
  return std::string(path);
}

Ref<Node> SceneHelpers::FindByName(const std::string& name) {
  auto names = name.starts_with("[") && name.ends_with("]") ? Json::Read(name) : std::nullopt;
  // A bracketed name that is no JSON list is still looked up as a plain name.
  if (!names || !names->isList()) return Scene::Find(name);
  for (const Value& each : names->list())
    if (Node* found = Scene::Find(each.toText().value_or(""))) return found;
  return {};
}

// --- Everything else ---

bool SceneHelpers::IsBigScreen() {
  if (Device::Platform == Device::Kind::Browser || Device::Platform == Device::Kind::Windows)
    return true;
  const Camera* camera = Camera::Main();
  // Elsewhere the shape decides: 4:3 (1.33) is big, 16:9 (1.78) is not.
  return camera && camera->aspect() >= 1 && camera->aspect() <= 1.7f;
}

Vector SceneHelpers::PositionCameraRelative(Vector position, const Camera& current,
                                            const Camera& target, bool atZero) {
  position.z = atZero ? 0 : position.z - current.node().worldPosition().z;
  return target.viewportToWorld(current.worldToViewport(position));
}

Vector SceneHelpers::OnCanvas(Vector place) {
  return PositionCameraRelative(place, *CameraFinder::Main(), *CameraFinder::UI());
}

void SceneHelpers::SetLayerRecursively(Node& object, int layer) { object.setLayer(layer); }

void SceneHelpers::IgnoreTouches(Node& node, float seconds) {
  Ref<Group> untouchable = node.add<Group>();
  untouchable->touchable = false;
  // The callback holds its own reference to the group, whose removal lets touches in again.
  untouchable->after(seconds, [untouchable] { destroy(untouchable); });
}
