/*
 * Runs the life of nodes and components frame by frame over one shared state. A shown component
 * enters a waiting list, StartNew starts it and moves it to the list of its frame stage, and Step
 * calls frame() on that list. Destroyed nodes and components are only noted in two more lists;
 * EndFrame ends them and then changes the scene when Load has left a name. Find walks down from
 * the roots, past hidden nodes.
 */
#include "engine/scene/Scene.h"

#include <algorithm>

#include "base/Global.h"
#include "engine/names/ClassInfo.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"

namespace {
struct State {
  std::vector<Node*> roots;
  std::vector<Ref<Node>> kept;
  // By frame stage, in the order started; none where one has gone.
  std::vector<Component*> stepping[3];
  std::vector<Component*> waiting;  // shown, not started
  std::vector<Ref<Node>> dyingNodes;
  std::vector<Ref<Component>> dyingParts;
  bool ending = false;
  std::string wished;
  uint32_t born = 0;
};
}  // namespace
static Global<State> state;

// As Node::find, past everything hidden.
static Node* findShown(Node& node, std::string_view path) {
  if (path.empty()) return &node;
  size_t slash = path.find('/');
  std::string_view rest = slash == path.npos ? "" : path.substr(slash + 1);
  for (Node* child : node.children())
    if (child->shown() && child->name == path.substr(0, slash))
      if (Node* found = findShown(*child, rest)) return found;
  return nullptr;
}

// Here or farther down: any shown node may begin the path.
static Node* findFrom(Node& node, std::string_view first, std::string_view rest) {
  if (!node.shown()) return nullptr;
  if (node.name == first)
    if (Node* found = findShown(node, rest)) return found;
  for (Node* child : node.children())
    if (Node* found = findFrom(*child, first, rest)) return found;
  return nullptr;
}

Node* Scene::Find(std::string_view path) {
  size_t slash = path.find('/');
  // "menu/list/row" is cut into "menu" and the rest "list/row"; without a slash the rest is empty,
  // which findShown answers with the node itself.
  std::string_view rest = slash == path.npos ? "" : path.substr(slash + 1);
  for (Node* root : Roots())
    if (Node* found = findFrom(*root, path.substr(0, slash), rest)) return found;
  return nullptr;
}

const std::vector<Node*>& Scene::Roots() { return state->roots; }
void Scene::Load(std::string name) { state->wished = std::move(name); }
bool Scene::Ending() { return state->ending; }
void Scene::Keep(Node& root) { state->kept.emplace_back(root); }

void Scene::addRoot(Node& node) { state->roots.push_back(&node); }
void Scene::removeRoot(Node& node) { std::erase(state->roots, &node); }
void Scene::created(Component& part) { part._born = ++state->born; }
void Scene::destroyed(Node& node) { state->dyingNodes.emplace_back(node); }
void Scene::destroyed(Component& part) { state->dyingParts.emplace_back(part); }

void Scene::waiting(Component& part) {
  if (part._started || std::exchange(part._waits, true)) return;
  state->waiting.push_back(&part);
}

void Scene::forget(Component& part) {
  if (part._waits) std::erase(state->waiting, &part);
  if (!part._started) return;
  auto& list = state->stepping[size_t(part.info().frameStage())];
  // Only emptied, not erased: Step may be walking this list by index, and it drops the empty
  // places when it next begins.
  if (auto here = std::find(list.begin(), list.end(), &part); here != list.end()) *here = nullptr;
}

static bool runs(const Component& part) { return part.node().shown() && !part.node().dying(); }

bool Scene::StartNew() {
  // Taken out first, so what start() shows lands in a fresh list for the next call. The order is
  // by birth, not by when a part was shown.
  std::vector<Component*> waiting = std::exchange(state->waiting, {});
  std::sort(waiting.begin(), waiting.end(),
            [](Component* a, Component* b) { return a->_born < b->_born; });
  bool any = false;
  for (Component* part : waiting) {
    part->_waits = false;
    if (!part->node().shown() || part->_dying) continue;  // one that is shown again comes again
    if (part->node().dying()) {
      Scene::waiting(*part);  // it may be moved out before the end of the frame
      continue;
    }
    // Set before start(), so one that throws is not started again yet still gets its frames.
    any = part->_started = true;
    try {
      part->start();
    } catch (...) {
      logCaught(part);
    }
    state->stepping[size_t(part->info().frameStage())].push_back(part);
  }
  return any;
}

void Scene::Step(FrameStage stage) {
  auto& list = state->stepping[size_t(stage)];
  std::erase(list, nullptr);
  // The count is fixed here: a part that is added during the pass has its first frame in a later
  // one.
  for (size_t i = 0, count = list.size(); i < count; ++i) {
    Component* part = list[i];
    if (!part || !part->enabled || part->_dying || !runs(*part)) continue;
    try {
      part->frame();
    } catch (...) {
      logCaught(part);
    }
  }
}

// Until nothing more is destroyed by what goes.
static void endDestroyed() {
  while (!state->dyingNodes.empty() || !state->dyingParts.empty()) {
    // Each list is swapped for an empty one, so what remove() and end() destroy in turn waits for
    // the next round.
    for (const Ref<Component>& part : std::exchange(state->dyingParts, {}))
      if (part) part->node().remove(*part);
    for (const Ref<Node>& node : std::exchange(state->dyingNodes, {})) {
      if (!node) continue;
      if (node->parent() && node->parent()->dying())
        state->dyingNodes.push_back(node);  // after its parents
      else
        node->end();
    }
  }
}

void Scene::EndFrame() {
  endDestroyed();
  if (state->wished.empty()) return;
  // Cleared before the old scene goes, so a Load() made meanwhile holds for the next EndFrame.
  std::string name = std::exchange(state->wished, {});
  auto goes = [](Node* root) {
    return std::find(state->kept.begin(), state->kept.end(), root) == state->kept.end();
  };
  state->ending = true;
  // Again and again, since what goes may open something as it does.
  for (int round = 0; round < 100 && std::ranges::any_of(state->roots, goes); ++round) {
    for (Node* root : std::vector(state->roots))
      if (goes(root)) destroy(root);
    endDestroyed();
  }
  state->ending = false;
  // For "scenes/menu" the root is named "menu"; without a slash npos + 1 wraps to 0 and the whole
  // name stays.
  if (auto scene = Resources::Get<Template>(name))
    scene->make(nullptr, [&](Node& root) { root.name = name.substr(name.rfind('/') + 1); });
}

// Kept roots go too, and no new scene follows.
void Scene::EndAll() {
  state->ending = true;
  for (Node* root : std::vector(state->roots)) destroy(root);
  endDestroyed();
  state->ending = false;
}
