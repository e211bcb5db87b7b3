/*
 * Shows the club's score and tile count in a bar that fades in and out. Two state machines work
 * side by side: the bar's own is hidden or active, and that of the info button picks its icon or
 * hides it. Make wires up the score, sets the total and leaves the bar hidden until show is
 * called. The score then follows its row, while the tile count has to be handed in.
 */
#include "club_board/panel/SharedClubBoardTopBar.h"

#include "base/Numbers.h"
#include "club_board/board/ClubBoardManager.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/CanvasManager.h"
#include "core/canvas/TransformExtensions.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/rows/OstrandRow.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/names/ClassInfo.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "presentation/counters/PolishingTextTween.h"
#include "social/clubs/Alliance.h"

void ClubInfoButtonMachine::describe(Class<ClubInfoButtonMachine>& c) {
  c.states<StateInfo, StateBack, StateIdle>();
}

static void fadeBar(Group& group, bool shown) {
  // Touch changes at once, ahead of the fade: a bar on its way out takes no more taps, and one on
  // its way in takes them before it can be seen.
  group.touchable = shown;
  // Showing waits a second before it fades. Without this stop, a hide during that second would be
  // followed by the late fade in.
  Tween::Stop(&group);
  Tween::Fade(group, shown ? 1 : 0, 0.5f).delay(shown ? 1 : 0);
}

class SharedClubBoardTopBar::StateHidden : public MonoState {
  void enter(const Map&) override { fadeBar(*machine<SharedClubBoardTopBar>()->_group, false); }
};

class SharedClubBoardTopBar::StateActive : public MonoState {
  void enter(const Map&) override { fadeBar(*machine<SharedClubBoardTopBar>()->_group, true); }
};

class SharedClubBoardTopBar::InfoButtonState : public MonoState {
 protected:
  void show(float info, float back) const {
    // These states run on the info button's machine, so the bar has to be looked up among the
    // nodes above.
    auto* bar = node().above<SharedClubBoardTopBar>();
    // The button stays as long as either icon is wanted: (1, 0) and (0, 1) show it, (0, 0) hides
    // it.
    bar->_infoButton->show(info + back > 0);
    Tween::Fade(bar->_infoIcon, info, 0.5f);
    Tween::Fade(bar->_backIcon, back, 0.5f);
  }
};

class SharedClubBoardTopBar::StateInfoButton : public InfoButtonState {
  void enter(const Map&) override { show(1, 0); }
};

class SharedClubBoardTopBar::StateBackButton : public InfoButtonState {
  void enter(const Map&) override { show(0, 1); }
};

class SharedClubBoardTopBar::StateHide : public InfoButtonState {
  void enter(const Map&) override { show(0, 0); }
};

void SharedClubBoardTopBar::describe(Class<SharedClubBoardTopBar>& c) {
  using B = SharedClubBoardTopBar;
  c.field("_scoreText", &B::_scoreText)
      .field("_tilesCount", &B::_tilesCount)
      .field("_tilesTotal", &B::_tilesTotal)
      .field("_group", &B::_group);
  c.field("_infoButtonMachine", &B::_infoButtonMachine).field("_infoButton", &B::_infoButton);
  c.field("_infoIcon", &B::_infoIcon).field("_backIcon", &B::_backIcon);
  c.operation("tapClose", &B::tapClose)
      .operation("tapBoardInfo", &B::tapBoardInfo)
      .operation("show", &B::show)
      .operation("hide", &B::hide);
  c.global("Make", &B::Make)
      .states<StateHidden, StateActive, StateInfoButton, StateBackButton, StateHide>();
}

Ref<SharedClubBoardTopBar> SharedClubBoardTopBar::Make(int boardType) {
  auto bar = FactoryHelpers::create<SharedClubBoardTopBar>("shared/sharedClubBoardTopBar");
  TransformExtensions::SetCanvasLayer(bar->node(), CanvasManager::Layer::UI);
  // The player must be in a club by now, as its stats are read straight away. A club without an
  // event score gets a row, so there is something to listen to.
  auto score = Game::Me->alliance()->getRowSet("stats").getOrCreate("event_score");
  auto updateScore = [bar](OstrandRow& row) { bar->_scoreText->setValue(row.getInt("c")); };
  score->onUpdate.listen(bar.get(), updateScore);
  // The row reports changes only, so the present score is set by hand once.
  updateScore(*score);
  const int mostTiles = TypeSelect::Select("gameboards_club", boardType)->getInt("max_tiles");
  // The limit depends on the type of board: a max_tiles of 200 reads "/200" behind the count.
  bar->_tilesTotal->setText("/" + Numbers::Grouped(mostTiles));
  bar->_infoButtonMachine->toState<StateInfoButton>();
  bar->hide();
  // hide takes half a second to fade. Setting the alpha as well keeps a new bar from being seen
  // during that time.
  bar->_group->alpha = 0;
  return bar;
}

void SharedClubBoardTopBar::show() {
  // Entering the state again would stop a running fade and begin the one-second wait anew.
  if (!state<StateActive>()) toState<StateActive>();
}

void SharedClubBoardTopBar::hide() {
  if (!state<StateHidden>()) toState<StateHidden>();
}

// The bar does not listen for tiles, so whoever owns it must call this when the number changes.
void SharedClubBoardTopBar::setTileCount(int count) { _tilesCount->setValue(count); }
void SharedClubBoardTopBar::tapBoardInfo() { Context::Get<ClubBoardManager>()->toBoardInfo(); }
