/*
 * Shows a card that counts down from 3 and tells its caller how it ended. Show hands the two
 * callbacks to the new card, start sends it the first texts and then new ones with each tick, and
 * tapClose removes it and reports.
 */
#include "services/local/Advertisement.h"

#include "core/assets/FactoryHelpers.h"
#include "data/binding/TieInDispatcher.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"

void Advertisement::describe(Class<Advertisement>& c) {
  c.operation("tapClose", &Advertisement::tapClose);
}

void Advertisement::Show(std::function<void()> watched, std::function<void()> closed) {
  auto card = FactoryHelpers::create<Advertisement>("services/advertisement");
  card->_watched = std::move(watched);
  card->_closed = std::move(closed);
  Scene::Keep(card->node());
}

void Advertisement::start() {
  countDown();
  every(1, [this] {
    --_secondsLeft;
    // The timer goes on after the end, so the number drops below 0 while the thanks stay.
    if (_secondsLeft >= 0) countDown();
  });
}

void Advertisement::countDown() {
  bool over = _secondsLeft == 0;
  auto source = std::make_shared<TieInDataSource>();
  source->set("left", over ? localized("Thank you for watching!")
                           : localized("Your reward in {0}", {_secondsLeft}));
  source->set("close", localized(over ? Localization::CLOSE : "Skip"));
  node().need<TieInDispatcher>().dispatch(source);
}

void Advertisement::tapClose() {
  // A second tap on a card that is already going would report twice.
  if (node().dying()) return;
  destroy(node());
  if (_secondsLeft <= 0) _watched();  // not before: the game would show the reward behind this card
  // Runs whether or not it was watched, and after the reward.
  _closed();
}
