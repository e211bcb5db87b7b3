/*
 * Builds the payout notice from its template and hands payout and text, as one data source, to the
 * dispatcher on its node. The dispatcher keeps that source, so a target that registers later still
 * gets it. At start the notice moves its canvas to the topmost layer.
 */
#include "core/widgets/SharedToastML.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "data/binding/TieInDispatcher.h"
#include "data/expressions/OstrandML.h"
#include "engine/names/Class.h"

void SharedToastML::describe(Class<SharedToastML>&) {}

Ref<SharedToastML> SharedToastML::Make(Held<OstrandML> ml, const std::string& text) {
  auto toast = FactoryHelpers::create<SharedToastML>("shared/sharedToastML");
  toast->make(std::move(ml), text);
  return toast;
}

void SharedToastML::make(Held<OstrandML> ml, const std::string& text) {
  node().need<TieInDispatcher>().dispatch(
      std::make_shared<TieInDataSource>(Map{{"ml", ml}, {"text", text}}));
}

void SharedToastML::start() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::TopMost);
}
