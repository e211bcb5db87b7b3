/*
 * Keeps one queue of parked views for each template path. Return() tells the view, moves it below
 * the hidden container and queues it. Get() takes from the front, skips what can't be used, and
 * makes a new view when nothing is left.
 */
#include "core/lists/MonoPooler.h"

#include <map>

#include "core/assets/FactoryHelpers.h"
#include "core/lists/MonoPoolable.h"
#include "data/texts/LocalizationLoader.h"
#include "engine/scene/Scene.h"

std::deque<Ref<MonoPoolable>>& MonoPooler::Pool(const std::string& path) {
  static Global<std::map<std::string, std::deque<Ref<MonoPoolable>>>> parked;
  return (*parked)[path];
}

Node& MonoPooler::PoolContainer() {
  static Global<Ref<Node>> container;
  if (!container) {
    container = Node::Make("Pooling");
    container->hide();
    Scene::Keep(*container.get());
  }
  return *container.get();
}

Ref<Node> MonoPooler::Get(const std::string& path) {
  const int language = LocalizationLoader::MyLanguage();
  auto& queue = Pool(path);
  while (!queue.empty()) {
    Ref<MonoPoolable> view = queue.front();
    queue.pop_front();
    if (!view || view->node().dying()) continue;
    // The fixed texts of a view stay in the language it was made in, so after a switch it is
    // destroyed, not reused.
    if (view->language != language) {
      destroy(view->node());
      continue;
    }
    view->node().setParent(nullptr);
    view->didExitPool();
    return view->node();
  }
  Ref<Node> made = FactoryHelpers::create(path);
  if (!made) return made;
  // The marker records the path, by which Return() finds the right queue.
  auto& poolable = made->add<MonoPoolable>();
  poolable.source = path;
  poolable.language = language;
  return made;
}

void MonoPooler::Return(const Ref<Node>& view) {
  auto* poolable = view ? view->get<MonoPoolable>() : nullptr;
  if (!poolable || view->parent() == &PoolContainer()) return;
  poolable->didEnterPool();
  view->setParent(&PoolContainer());
  Pool(poolable->source).emplace_back(poolable);
}
