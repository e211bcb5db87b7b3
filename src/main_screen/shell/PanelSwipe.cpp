/*
 * Follows one touch from frame to frame and moves the current panel with it. step() adopts a touch
 * that began on the main screen, calls follow() while that same touch is held, and release() once
 * it is not. The touch is kept until then because release() still reads its distance, duration and
 * speed to decide between turning the page and springing back.
 */
#include "main_screen/shell/PanelSwipe.h"

#include <algorithm>
#include <cmath>

#include "core/dialogs/MonoModal.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "engine/ui/Interface.h"
#include "main_screen/shell/MainUserInterface.h"
#include "main_screen/shell/Panel.h"
#include "main_screen/shell/SharedMainNavigator.h"
#include "main_screen/shell/SharedMetaTopBar.h"

// Not on what covers it: the chat, a celebration, a tutorial's block.
static bool landsOnMainScreen(Vector at) {
  const auto under = Interface::Under(at);
  if (under.empty()) return true;
  const Node& top = *under.front();
  return top.above<Panel>() || top.above<SharedMainNavigator>() || top.above<SharedMetaTopBar>();
}

void PanelSwipe::step(const std::shared_ptr<BaseTouchManager::Touch>& held) {
  if (!_touch && held && landsOnMainScreen(held->origin())) _touch = held;
  auto nav = _touch ? MainUserInterface::Navigator() : nullptr;
  if (!nav) return;
  if (_touch == held)
    follow(*nav);
  else
    release(*nav);
}

// With a limit of 100, a move of 120 across and 25 down passes (120 > 4 * 25), while 120 across
// and 40 down does not. An open modal rules out both.
bool PanelSwipe::sideways(float pixels) const {
  const Vector moved = _touch->delta();
  return MonoModal::OpenModals().empty() && std::abs(moved.x) > pixels &&
         std::abs(moved.x) > 4 * std::abs(moved.y);
}

// Left of the shop there is nothing to come.
void PanelSwipe::follow(SharedMainNavigator& nav) {
  if (!sideways(100)) return;
  float share = _touch->delta().x / 800;
  if (nav.currentPanelIndex() == SharedMainNavigator::Shop) share = std::min(0.0f, share);
  // There the finger pans the board.
  if (nav.currentPanelIndex() == SharedMainNavigator::Club) share = 0;
  Node& panel = *nav.currentPanel();
  // The anchors are shares of the screen: 200 pixels to the right give 0.25, so the panel spans
  // 0.25 to 1.25.
  panel.setAnchors({share, 0}, {share + 1, 1});
  if (!_dragged) _dragged = panel.getOrAdd<Group>();
  _dragged->touchable = false;
}

// A slow drag springs back, a quick one turns the page.
void PanelSwipe::release(SharedMainNavigator& nav) {
  using Direction = SharedMainNavigator::SwipeDirection;
  const int before = nav.currentPanelIndex();
  const bool flick = _touch->duration() < 0.2f && std::abs(_touch->delta().y) < 50;
  if ((before != SharedMainNavigator::Club || flick) && sideways(200) &&
      _touch->movementSpeed() > 500)
    nav.swiped(_touch->delta().x >= 0 ? Direction::Right : Direction::Left);
  if (_dragged) {
    _dragged->touchable = true;
    // If swiped() has changed the panel, the navigator is already sliding this one out. Otherwise,
    // as after a swipe beyond the shop, it has to be brought back here.
    if (nav.currentPanel() == &_dragged->node())
      Tween::Anchors(_dragged->node(), {0, 0}, {1, 1}, 0.25f);
  }
  _dragged = nullptr;
  _touch = nullptr;
}
