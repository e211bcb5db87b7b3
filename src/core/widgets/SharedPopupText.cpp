/*
 * Shows a short text that pops up, rests and shrinks away, after which its node is destroyed. Make
 * creates the view and calls make, which picks the state, hands the text to the bindings and
 * starts the animation; start puts the node on the UI layer.
 */
#include "core/widgets/SharedPopupText.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "data/binding/TieInDispatcher.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"

static constexpr float secondsOfPop = 0.75f, secondsOfRest = 1;

class SharedPopupText::StatePositive : public MonoState {};
class SharedPopupText::StateNegative : public MonoState {};

void SharedPopupText::describe(Class<SharedPopupText>& c) {
  c.states<StatePositive, StateNegative>();
}

Ref<SharedPopupText> SharedPopupText::Make(const std::string& text, bool negative) {
  auto popup = FactoryHelpers::create<SharedPopupText>("shared/sharedPopupText");
  popup->make(text, negative);
  return popup;
}

void SharedPopupText::make(const std::string& text, bool negative) {
  if (negative)
    toState<StateNegative>();
  else
    toState<StatePositive>();
  node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(Map{{"text", text}}));
  // Grows from nothing in 0.75 seconds, slightly past full size and back, rests for 1 and shrinks
  // in 0.75: 2.5 seconds in all.
  node().setScale(0);
  Sequence()
      .append(Tween::Scale(node(), 1, secondsOfPop).ease(Ease::OutBack))
      .wait(secondsOfRest)
      .append(Tween::Scale(node(), 0, secondsOfPop))
      .then([popup = Ref<Node>(node())] { destroy(popup); });
}

void SharedPopupText::start() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::UI);
}
