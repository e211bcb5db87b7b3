/*
 * Follows the finger over the dice and feeds it to a Minigame: the end of the line, and the
 * letters of the dice that are met. Control passes through three states: disabled until activate()
 * hands over a game, idle until a die is touched, dragging until the finger is lifted. Both idle
 * and dragging find their die through dieAt().
 */
#include "dice/views/MinigameTouchManager.h"

#include "core/canvas/CameraFinder.h"
#include "dice/rules/Minigame.h"
#include "dice/views/SharedMinigameBoard.h"
#include "dice/views/SharedMinigameDie.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/ui/Input.h"
#include "engine/ui/Interface.h"

struct MinigameTouchManager::StateDisabled : MonoState {};

struct MinigameTouchManager::StateDragDice : MonoState {
  void frame() override;
  void exit() override {
    // Runs however the drag ends, so deactivate() in the middle of a word clears the selection as
    // well.
    if (!Scene::Ending()) machine<MinigameTouchManager>()->_minigame->selection().clear();
  }
};

struct MinigameTouchManager::StateIdle : MonoState {
  void frame() override {
    // In the same frame, so that a quick finger does not lose its first letter.
    if (machine<MinigameTouchManager>()->touchedDie()) toState<StateDragDice>()->frame();
  }
};

void MinigameTouchManager::StateDragDice::frame() {
  Ref<MinigameTouchManager> m = machine<MinigameTouchManager>();
  if (!m->currentTouch()) {
    toState<StateIdle>();
    return;
  }
  // The line follows the finger between the dice too, while a die is offered again in each frame
  // that the finger rests on it.
  m->_minigame->setLine(CameraFinder::Overlay()->screenToWorld(m->currentTouch()->position()));
  if (SharedMinigameDie* die = m->touchedDie()) m->_minigame->selection().tryAddLetter(*die);
}

void MinigameTouchManager::describe(Class<MinigameTouchManager>& c) {
  c.stage(FrameStage::Touch);
  c.states<StateDisabled, StateIdle, StateDragDice>();
}

void MinigameTouchManager::create() {
  BaseTouchManager::create();
  deactivate();
}

void MinigameTouchManager::activate(Minigame& m) {
  // Set before the idle state begins, since dieAt() finds no die without a game.
  _minigame = m;
  toState<StateIdle>();
}

// _minigame stays set, because the exit of a running drag still needs it.
void MinigameTouchManager::deactivate() { toState<StateDisabled>(); }

bool MinigameTouchManager::touchesSomething(const Finger& finger) const { return dieAt(finger.at); }

SharedMinigameDie* MinigameTouchManager::touchedDie() const {
  return currentTouch() ? dieAt(currentTouch()->position()) : nullptr;
}

// The board itself takes touches, to keep them from the match below;
// only what lies over it hides the dice.
SharedMinigameDie* MinigameTouchManager::dieAt(Vector at) const {
  if (!_minigame) return nullptr;
  const auto under = Interface::Under(at);
  // With nothing of the interface under the point, the search goes on to the ray.
  if (!under.empty() && !under.front()->below(_minigame->board()->node())) return nullptr;
  for (const Physics::Meeting& hit : Physics::Hits(CameraFinder::Overlay()->ray(at)))
    if (auto* die = hit.node->above<SharedMinigameDie>()) return die;
  return nullptr;
}
