/*
 * Plays the tutorial by looking rather than by a script of his own. playThrough() repeats act()
 * and a short wait, and each act() answers the first thing that it finds to answer: a dialog
 * button, a field to fill in, a line to read, an arrow to follow, then his turn. What has not
 * worked is found again on the next pass. The touches go through the game and the table.
 */
#include "support/Newcomer.h"

#include <set>

#include "core/dialogs/MonoModal.h"
#include "core/root/Context.h"
#include "engine/ui/InputField.h"
#include "match/board/GameBoardManager.h"
#include "match/turns/LocalTurnManager.h"
#include "match/turns/TurnTimeManager.h"
#include "spells/cards/SharedSpell.h"
#include "spells/casting/SpellSlot.h"
#include "support/Left.h"
#include "tutorial/engine/Tutorial.h"
#include "tutorial/guides/TutorialArrow.h"

void Newcomer::playThrough(const std::function<void()>& atNewStep) {
  std::set<int> seen;
  // The 900 seconds run on the app's clock from the last step not seen before. Going back to an
  // earlier step does not extend them, so a circle of known steps ends in failure too.
  for (double since = Clock::App().utc; !Scene::Find("modalFreebie");) {
    if (auto script = Tutorial::Playing("mainTutorial");
        script && seen.insert(script->playingStep()).second) {
      lastStep = script->playingStep();
      // Lets go of the script before the callback, which may run frames or start the app anew.
      script = nullptr;
      if (atNewStep) atNewStep();
      since = Clock::App().utc;
    }
    if (Clock::App().utc - since > 900 || testing::Test::HasFailure()) {
      _game.picture("gave_up.png");
      FAIL() << "He gets no further than step " << lastStep << "; see "
             << leftIn("pictures") / "gave_up.png";
    }
    act();
    wait(0.2f);
  }
}

// Cuts off the part of a frame: 2.5 seconds are 37 frames, not 37.5.
void Newcomer::wait(float seconds) { _game.frame(int(seconds * 15), 1.0f / 15); }

void Newcomer::act() {
  EXPECT_FALSE(Scene::Find("sharedPreMinigame"));
  for (const char* button :
       {"accept", "guest", "modalConnectionError/buttons/retry", "modalMessage/buttons/okay",
        "modalInspiration/close", "modalSettingsInGame/close", "modalConfirm/buttons/cancel"})
    if (RealGame::CanTouch(button)) return look(), _game.tap(button);
  if (RealGame::CanTouch("modalSetField/buttons/save")) {
    if (InputField* input = InputField::Focused()) input->insert(name);
    return look(), _game.tap("modalSetField/buttons/save");
  }
  if (!MonoModal::OpenModals().empty()) return;
  if (Scene::Find("DialogTapBlocker")) {
    wait(readingTime);
    look();
    return _game.tap(Vector{540, 900});
  }
  if (Ref<TutorialArrow> arrow = Scene::First<TutorialArrow>()) {
    wait(1);
    // The arrow may have gone during that second.
    if (!arrow) return;
    look();
    return _game.tap(arrow->node().toScreen());
  }
  if (Table::IsMyTurn() && RealGame::CanTouch("submitArea/submit")) playTurn();
}

void Newcomer::playTurn() {
  const Ref<LocalTurnManager> turns = Context::Get<LocalTurnManager>();
  if (!firstTurn) firstTurn = Clock::App().utc;
  // While the timers run he does nothing, so that the clock can end his turn.
  if (!playsOnTime && Context::Get<TurnTimeManager>()->timersActive()) return;
  wait(2.5f);
  // The turn may have ended during the wait, so both are checked again.
  if (!turns || !RealGame::CanTouch("submitArea/submit")) return;
  look();
  if (Scene::Find("sharedTutorialSpellDrag"))
    return _table.drag(_table.me().spellSlots()[0]->spell->visual->node().toScreen(),
                       Table::At(_table.cell(4, 4)));
  if (Context::Get<GameBoardManager>()->isForceGhosting()) {
    _table.lay("MOON", 2, 4, Table::Down);
    wait(1);
    look();
  } else if (!findsWords) {
    return turns->forceOutOfTime();
  } else {
    turns->recallTiles(false);
    wait(1);
    if (!_table.layBestMove()) return;  // the coach or the clock ends it
  }
  if (RealGame::CanTouch("submitArea/submit")) _game.tap("submitArea/submit");
}

void Newcomer::look() {
  if (getenv("PICTURES")) _game.picture("onboarding_" + std::to_string(++_pictures) + ".png");
}
