/*
 * Shows a notice with the upper player's avatar, then removes it and calls back. Make starts the
 * whole sequence at once through make, while start only sets the canvas layer. The end of the
 * sequence leads to cleanUp, the one place where the callback runs.
 */
#include "match_screen/results/SharedOpponentSurrendered.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/TweenHelpers.h"
#include "core/root/Context.h"
#include "core/widgets/SharedItemSwapper.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "match/players/LocalPlayerManager.h"

void SharedOpponentSurrendered::describe(Class<SharedOpponentSurrendered>& c) {
  c.field("_avater", &SharedOpponentSurrendered::_avater);
}

Ref<SharedOpponentSurrendered> SharedOpponentSurrendered::Make(std::function<void()> callback) {
  auto notice =
      FactoryHelpers::create<SharedOpponentSurrendered>("shared/sharedOpponentSurrendered");
  notice->make(std::move(callback));
  return notice;
}

// The callback must not be empty, as cleanUp calls it without asking. Growing, waiting and
// shrinking take 0.25 + 2 + 0.25 = 2.5 seconds.
void SharedOpponentSurrendered::make(std::function<void()> callback) {
  _callback = std::move(callback);
  _avater->run({Context::Get<LocalPlayerManager>()->upperPlayer().userId()});
  // The notice starts at nothing, so that the first tween has something to grow from.
  node().setScale(0);
  Sequence s;
  TweenHelpers::AppendSound(s, "stingOpponentSurrender")
      .append(Tween::Scale(node(), 1, 0.25f).ease(Ease::OutBack))
      .wait(2);
  s.append(Tween::Scale(node(), 0, 0.25f)).then(later(this, [this] { cleanUp(); }));
}

void SharedOpponentSurrendered::start() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::UI);
}

void SharedOpponentSurrendered::cleanUp() {
  destroy(node());
  _callback();
}
