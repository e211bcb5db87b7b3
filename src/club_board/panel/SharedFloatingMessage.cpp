/*
 * Runs the beginner's hint on the club board as one object with up to two steps. Make enters
 * StateDrawTiles while tiles are still to be drawn, and StatePlayWord otherwise. The drawing step
 * blocks the board's input, watches two row sets and moves on to the word step when nothing is
 * left to draw. animateOut ends either step through StateDestory, which fades the hint and
 * destroys its node. The steps share one group, so each fades from the alpha that the last one
 * left.
 */
#include "club_board/panel/SharedFloatingMessage.h"

#include <algorithm>

#include "base/Numbers.h"
#include "club_board/board/ClubBoardManager.h"
#include "club_board/board/ClubBoardSlots.h"
#include "club_board/panel/SharedPanelClub.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/CanvasManager.h"
#include "core/canvas/TransformExtensions.h"
#include "core/machines/MonoStateMachine.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "engine/ui/Text.h"
#include "main_screen/shell/MainUserInterface.h"
#include "main_screen/shell/SharedMainNavigator.h"

// A hand that gifts have filled takes no more, so nobody is asked for that.
static int tilesStillToDraw() {
  // The larger figure counts. With a maximum of 10, 4 tiles converted and 6 in hand, 4 are left to
  // draw; with 12 converted the result is -2. Callers therefore test for more than 0 and not for
  // equality.
  return ClubBoardSlots::HandMaximum() -
         std::max(Game::Me->statistic("club_tiles_converted"), ClubBoardSlots::HandTotal());
}

class SharedFloatingMessage::StateDestory : public MonoState {
  void enter(const Map&) override {
    auto m = machine<SharedFloatingMessage>();
    // Touch goes first, so that a hint on its way out cannot be tapped. The stop ends any fade
    // still running on the group before the last one begins.
    m->_group->touchable = false;
    Tween::Stop(m->_group);
    Tween::Fade(m->_group, 0, 0.5f).then([m] { destroy(m->node()); });
  }
};

class SharedFloatingMessage::StatePlayWord : public MonoState {
  void enter(const Map&) override {
    auto m = machine<SharedFloatingMessage>();
    // Coming from the drawing step, the group has already faded to 0, so the jump to the other
    // place is not seen.
    node().setWorldPosition(m->_floatingPosition);
    m->_message->setText(localized(Localization::PLAY_CLUB_WORD, {4}));
    m->_gotItButton->show();
    Tween::Fade(m->_group, 1, 0.5f);
  }
};

// Nothing else on the board can be touched until the hand is full. A hand taps at its button.
class SharedFloatingMessage::StateDrawTiles : public MonoState {
  void enter(const Map&) override {
    _m = machine<SharedFloatingMessage>();
    _manager = Context::Get<ClubBoardManager>();
    // This is paired with exit, which gives the input back however the state is left, be it for
    // the next step or by animateOut.
    _manager->setInputActive(false);
    node().setWorldPosition(_m->_drawingPosition);
    // tilesStillToDraw reads a statistic and the hand, so a change in either set of rows may
    // finish the step.
    _drawn = Game::Me->getRowSet("stats").OnFrameAfterChange.add(this, [this] { updateCounter(); });
    _given = Game::Me->getRowSet("letter_tiles").OnFrameAfterChange.add(this, [this] {
      updateCounter();
    });
    // Both subscriptions report later changes only; this writes the first number.
    updateCounter();
    Timer::After(this, 0.5f, [this] { dotap(); });
  }

  void exit() override {
    // When the scene is ending, or no manager was found, there is nothing to give the input back
    // to.
    if (Scene::Ending() || !_manager) return;
    _m->_tapMachine->toState<TapNone>();
    _manager->setInputActive(true);
  }

  void updateCounter() {
    if (tilesStillToDraw() > 0) {
      _m->_message->setText(
          localized(Localization::DRAW_CLUB_TILES, {Numbers::Grouped(tilesStillToDraw())}));
      return;
    }
    // Both subscriptions end before the fade. Otherwise another change during that half second
    // would start a second fade and a second move to StatePlayWord.
    _drawn.end();
    _given.end();
    Tween::Fade(_m->_group, 0, 0.5f).then(later(this, [this] { toState<StatePlayWord>(); }));
  }

  // The button has another place when the window has another size.
  void frame() override {
    // Until _points is set, the tween in dotap moves the pointer; setting its place here as well
    // would cut that journey short.
    if (_points) _m->_tapagtator->setWorldPosition(button());
  }

  static Vector button() {
    const auto panel = MainUserInterface::Navigator()->clubPanel();
    // The panel may still be sliding, so the place is taken as it will be when the panel has come
    // to rest.
    return panel->atRest(*panel->convertorLocation());
  }

  void dotap() {
    // The hand may have filled up in the half second before this call. The subscription has ended
    // then, and the group must not be faded in again.
    if (_drawn) Tween::Fade(_m->_group, 1, 0.5f);
    Tween::Move(_m->_tapagtator, button(), 0.5f).then(later(this, [this] { _points = true; }));
    changeTap();
    Timer::Every(this, 0.5f, [this] { changeTap(); });
  }

  void changeTap() {
    MonoStateMachine& pointer = *_m->_tapMachine;
    // Whatever is not down goes down, so the first call presses at once and the timer then
    // alternates every half second.
    if (pointer.state<TapDown>())
      pointer.toState<TapUp>();
    else
      pointer.toState<TapDown>();
  }

  Ref<SharedFloatingMessage> _m;
  Ref<ClubBoardManager> _manager;
  Subscription _drawn, _given;
  bool _points = false;  // the hand has reached the button
};

void SharedFloatingMessage::describe(Class<SharedFloatingMessage>& c) {
  using F = SharedFloatingMessage;
  c.field("_message", &F::_message)
      .field("_group", &F::_group)
      .field("_gotItButton", &F::_gotItButton);
  c.field("_tapMachine", &F::_tapMachine).field("_tapagtator", &F::_tapagtator);
  c.operation("tapHelp", &F::tapHelp).states<StateDrawTiles, StatePlayWord, StateDestory>();
}

bool SharedFloatingMessage::Needed() {
  // Someone who has drawn enough but has no word to his name still needs the second step.
  return tilesStillToDraw() > 0 || Game::Me->statistic("club_words") == 0;
}

Ref<SharedFloatingMessage> SharedFloatingMessage::Make(Vector drawingPosition,
                                                       Vector floatingPosition) {
  auto hint = FactoryHelpers::create<SharedFloatingMessage>("shared/sharedFloatingMessage");
  TransformExtensions::SetCanvasLayer(hint->node(), CanvasManager::Layer::UI);
  hint->_drawingPosition = drawingPosition;
  hint->_floatingPosition = floatingPosition;
  // This is the same test as in Needed, so a player with nothing left to draw starts at the word.
  if (tilesStillToDraw() > 0)
    hint->toState<StateDrawTiles>();
  else
    hint->toState<StatePlayWord>();
  return hint;
}

void SharedFloatingMessage::animateOut() {
  // A second call would restart the fade and with it the wait for the node to be destroyed.
  if (!state<StateDestory>()) toState<StateDestory>();
}
