/*
 * Switches between the five panels and keeps the club button's counter. Taps, swipes and jumps to
 * a shop category all go through toIndex(), which makes the panel if needed, tells the old and the
 * new one about the focus, starts the slide and sets a timer that later hides what is out of
 * sight. Panels stay in _panels once made, at the position of their Index value. make() must run
 * before currentPanel() is asked for, since _index is -1 until then.
 */
#include "main_screen/shell/SharedMainNavigator.h"

#include "club_board/board/ClubBoardSlots.h"
#include "club_board/panel/SharedPanelClub.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "economy/shop/SharedPanelShop.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Button.h"
#include "engine/ui/Group.h"
#include "main_screen/arrival/MainQueue.h"
#include "main_screen/shell/SharedPanelPlay.h"
#include "main_screen/shell/SharedPanelSpells.h"
#include "presentation/counters/PolishingTextTween.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/reports/AnalyticsWrapper.h"
#include "social/friends/SharedPanelFriends.h"

using Navigator = SharedMainNavigator;

void SharedMainNavigator::describe(Class<SharedMainNavigator>& c) {
  c.field("_clubButton", &Navigator::_clubButton).field("_highlights", &Navigator::_highlights);
  c.field("_clubCounter", &Navigator::_clubCounter)
      .field("_clubCounterText", &Navigator::_clubCounterText);
  c.operation("tapShop", &Navigator::tapShop).operation("tapSpells", &Navigator::tapSpells);
  c.operation("tapPlay", &Navigator::tapPlay).operation("tapFriends", &Navigator::tapFriends);
  c.operation("tapClub", &Navigator::tapClub).operation("toIndex", &Navigator::toIndex);
  c.operation("toShopCategory", &Navigator::toShopCategory);
  c.event("onOpenClub", &Navigator::onOpenClub).event("onLeaveClub", &Navigator::onLeaveClub);
}

Ref<SharedMainNavigator> SharedMainNavigator::Make() {
  auto navigator = FactoryHelpers::create<SharedMainNavigator>("shared/sharedMainNavigator");
  navigator->make();
  return navigator;
}

void SharedMainNavigator::make() {
  // No panel precedes this one, so it is not slid in from a side.
  toIndex(Play);
  updateClubCounter();
}

void SharedMainNavigator::start() {
  for (const char* rows : {"currencies", "letter_tiles", "users"})
    Game::Me->getRowSet(rows).OnFrameAfterChange.listen(this, [this] { updateClubCounter(); });
  // The club cannot be tapped until the arrival queue is through.
  _clubButton->setInteractable(false);
  MainQueue::WhenComplete(this, [this] { unlockClub(); });
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::UI);
}

void SharedMainNavigator::unlockClub() { _clubButton->setInteractable(true); }

// What waits there: tiles to be drawn and a full hand, or the invitation to find a club.
void SharedMainNavigator::updateClubCounter() {
  // Three tiles and a full hand make 4. Without a club the counter shows 1 whatever the player
  // holds, and at 0 it fades out.
  int waiting = Game::Me->amountOf(Currency::ClubTiles) +
                (ClubBoardSlots::HandTotal() >= ClubBoardSlots::HandMaximum());
  if (!Game::Me->alliance()) waiting = 1;
  _clubCounterText->setValue(waiting);
  Tween::Fade(_clubCounter, waiting ? 1 : 0, 0.25f);
}

// Each at its first visit.
Ref<Panel> SharedMainNavigator::MakePanel(int index) {
  switch (index) {
    case Shop:
      return SharedPanelShop::Make(-1);
    case Spells:
      return SharedPanelSpells::Make();
    case Play:
      return SharedPanelPlay::Make();
    case Friends:
      return SharedPanelFriends::Make();
    default:
      return SharedPanelClub::Make();
  }
}

// Quick taps may leave several panels on their way; timeout() hides all but the last.
void SharedMainNavigator::toIndex(int index) {
  // Swipes beyond either end stop here too: from Shop a swipe to the right asks for -1, from Club
  // one to the left asks for 5.
  if (index == _index || index < Shop || index > Club) return;
  const int before = _index;
  // Raised while _index is still Club; onOpenClub comes after _index has changed. Listeners that
  // ask for the current panel find the club in both cases.
  if (before == Club) onLeaveClub();
  if (before >= 0) highlight(before, 0);
  highlight(index, 1);
  if (index == Shop)
    AnalyticsWrapper::StoreOpened(AnalyticsWrapper::StoreType::Premium, "main", "shop");

  Ref<Panel> previous = before >= 0 ? _panels[size_t(before)] : nullptr;
  // A reference, so that a panel made here stays in the array for later visits.
  Ref<Panel>& panel = _panels[size_t(index)];
  if (!panel) panel = MakePanel(index);
  _index = index;
  if (index == Club) onOpenClub();
  panel->node().show();
  panel->onFocus();
  if (previous) previous->onLeaveFocus();
  slide(previous.get(), *panel, index < before ? -1 : 1);

  SoundPlayer::PlaySound("sfxSwoosh");
  ++_timeoutCount;
  after(1.25f, [this] { timeout(); });
}

void SharedMainNavigator::highlight(int index, float alpha) {
  Tween::Fade(_highlights[size_t(index)], alpha, 0.25f).ease(Ease::Linear);
}

// The new panel comes from that side, in screen widths, and pushes the old one out at the other.
void SharedMainNavigator::slide(Panel* from, Panel& to, float side) {
  // From Play to Friends, side is 1: the new panel starts at 1 to 2, just off the right edge, and
  // the old one ends at -1 to 0. Going back, side is -1 and both are mirrored.
  constexpr float seconds = 0.5f;
  if (from) {
    to.node().setAnchors({side, 0}, {side + 1, 1});
    Tween::Anchors(from->node(), {-side, 0}, {1 - side, 1}, seconds);
  }
  Tween::Anchors(to.node(), {0, 0}, {1, 1}, seconds).then(later(this, [this] {
    _panels[size_t(_index)]->onCentered();
  }));
}

// Only after the last of several changes.
void SharedMainNavigator::timeout() {
  // Changes at 0 and 0.3 seconds bring the count to 2. The timer at 1.25 lowers it to 1 and
  // leaves; the one at 1.55 reaches 0 and hides the rest, well after the half second that a slide
  // takes.
  if (--_timeoutCount) return;
  for (const Ref<Panel>& panel : _panels)
    if (panel) panel->node().show(panel == _panels[size_t(_index)]);
}

void SharedMainNavigator::toShopCategory(int categoryId) {
  toIndex(Shop);
  // toIndex() comes first because it makes the shop if this is the first visit. If the shop is
  // already shown it does nothing, and the panel is there anyway.
  static_cast<SharedPanelShop&>(*_panels[Shop]).toCategory(categoryId);
}

// The finger pulls the neighbour in: moving right from Play (2) leads to Spells (1).
void SharedMainNavigator::swiped(SwipeDirection direction) {
  toIndex(direction == SwipeDirection::Right ? _index - 1 : _index + 1);
}

Ref<Node> SharedMainNavigator::currentPanel() const { return _panels[size_t(_index)]->node(); }

Ref<SharedPanelClub> SharedMainNavigator::clubPanel() const {
  return static_cast<SharedPanelClub*>(_panels[Club].get());
}
