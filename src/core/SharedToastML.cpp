/*
 * Creates a toast from its template and fills it with an OstrandML and a text. The values reach
 * the template as a data source, and start puts the toast on the topmost layer.
 */
#include "core/SharedToastML.h"

#include "core/FactoryHelpers.h"
#include "core/TransformExtensions.h"
#include "data/OstrandML.h"
#include "data/TieInDispatcher.h"
#include "engine/values/Class.h"

void SharedToastML::describe(Class<SharedToastML>&) {}

Ref<SharedToastML> SharedToastML::Make(Held<OstrandML> ml, const std::string& text) {
  auto toast = FactoryHelpers::create<SharedToastML>("shared/sharedToastML");
  toast->make(std::move(ml), text);
  return toast;
}

void SharedToastML::make(Held<OstrandML> ml, const std::string& text) {
  // The template must read the keys "ml" and "text", and its node must carry a TieInDispatcher.
  node().get<TieInDispatcher>()->dispatch(std::make_shared<TieInDataSource>(Map{{"ml", ml}, {"text", text}}));
}

void SharedToastML::start() { TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::TopMost); }
