/*
 * Recognises a match by the name of the current context and holds actions back until another
 * context is entered.
 */
#include "core/root/AfterMatch.h"

#include "core/root/Game.h"
#include "engine/scene/App.h"

bool inMatch() {
  const Ref<Node> screen = Game::Context();
  return screen && screen->name == "contextPlay";
}

void afterMatch(std::function<void()> action) {
  if (!inMatch()) return action();
  // Shared with the listener, which thereby can end its own subscription.
  auto waiting = std::make_shared<Subscription>();
  *waiting = Game::OnContextChange->add([waiting, action = std::move(action)](Node*, Node*) {
    if (inMatch()) return;  // a rematch
    nextFrame(action);
    waiting->end();
  });
}
