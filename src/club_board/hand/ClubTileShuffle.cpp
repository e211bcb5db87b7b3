/*
 * Keeps one button's icon in step with the board and passes its taps on. A change of play runs
 * updateIcon, which enters StateRecall while laid tiles are pending and StateShuffle otherwise;
 * the states do no more than scale the two icons. A tap goes to the SharedClubBoardTiles above in
 * either state, so nothing here decides between recalling and shuffling.
 */
#include "club_board/hand/ClubTileShuffle.h"

#include "club_board/board/ClubBoard.h"
#include "club_board/board/ClubBoardManager.h"
#include "club_board/views/SharedClubBoardTiles.h"
#include "club_board/words/ClubTurnValidation.h"
#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/TouchEvent.h"

class ClubTileShuffle::StateRecall : public MonoState {
  void enter(const Map&) override { machine<ClubTileShuffle>()->showIcon(true); }
};

class ClubTileShuffle::StateShuffle : public MonoState {
  void enter(const Map&) override { machine<ClubTileShuffle>()->showIcon(false); }
};

void ClubTileShuffle::describe(Class<ClubTileShuffle>& c) {
  c.field("_shuffleIcon", &ClubTileShuffle::_shuffleIcon)
      .field("_recallIcon", &ClubTileShuffle::_recallIcon);
  c.operation("tapShuffle", &ClubTileShuffle::tapShuffle).states<StateRecall, StateShuffle>();
}

void ClubTileShuffle::init() {
  Context::Get<ClubTurnValidation>()->whenPlayChanges(later(this, [this] { updateIcon(); }));
  // The listener hears of changes only, so the first icon is chosen here.
  updateIcon();
}

void ClubTileShuffle::updateIcon() {
  if (node().above<ClubBoard>()->slots->pendingTilesOnBoard())
    toState<StateRecall>();
  else
    toState<StateShuffle>();
}

void ClubTileShuffle::showIcon(bool recall) {
  Tween::Scale(_recallIcon, recall ? 1 : 0, 0.25f);
  Tween::Scale(_shuffleIcon, recall ? 0 : 1, 0.25f);
}

bool ClubTileShuffle::touch(const TouchEvent& event) {
  if (event.kind == TouchEvent::Click) tapShuffle();
  return event.kind == TouchEvent::Down || event.kind == TouchEvent::Click;
}

void ClubTileShuffle::tapShuffle() {
  // A refused tap returns before the lock is set. After an accepted one, further taps are dropped
  // for 0.1 seconds.
  if (!_able || !Context::Get<ClubBoardManager>()->inputActive()) return;
  _able = false;
  after(0.1f, [this] { _able = true; });
  node().above<SharedClubBoardTiles>()->tapShuffle();
}
