/*
 * Runs the celebration of a cleared board from loading to fading out. Make puts the view on the UI
 * layer and waits in the loading state until onBoardLoaded hands the statistics to the stats
 * machine. animateIn then queues one sequence of fades, moves and counters, and keeps it so that a
 * tap can speed it up. The end of that sequence and the tap on the button share one countdown, and
 * onNextBoard fires when both have happened.
 */
#include "club_board/standings/SharedBoardClearedStats.h"

#include "base/Random.h"
#include "club_board/board/ClubBoardLoader.h"
#include "club_board/standings/BoardStatsMachine.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/CanvasManager.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/TweenHelpers.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "presentation/sound/SoundPlayer.h"

void SharedBoardClearedStats::describe(Class<SharedBoardClearedStats>& c) {
  using S = SharedBoardClearedStats;
  c.field("_statsMachine", &S::_statsMachine)
      .field("_boardArea", &S::_boardArea)
      .field("_nextBoardButton", &S::_nextBoardButton);
  c.field("_scenery", &S::_scenery)
      .field("_glory", &S::_glory)
      .field("_hill", &S::_hill)
      .field("_sheet", &S::_sheet);
  c.field("_boardLine", &S::_boardLine)
      .field("_statsLine", &S::_statsLine)
      .field("_yourStats", &S::_yourStats);
  c.field("_bestPlayArea", &S::_bestPlayArea)
      .field("_longestWordArea", &S::_longestWordArea)
      .field("_mostPointsArea", &S::_mostPointsArea);
  c.field("_emiters", &S::_emiters).field("_fireworks", &S::_fireworks);
  c.operation("tapNextBoard", &S::tapNextBoard).states<StateLoading, StateStats>();
}

Ref<SharedBoardClearedStats> SharedBoardClearedStats::Make(ClubBoardLoader& loader) {
  auto view = FactoryHelpers::create<SharedBoardClearedStats>("shared/sharedBoardClearedStats");
  TransformExtensions::SetCanvasLayer(view->node(), CanvasManager::Layer::UI);
  view->_loader = loader;
  view->toState<StateLoading>();
  return view;
}

void SharedBoardClearedStats::onBoardLoaded() {
  // Later calls are ignored, so the statistics are not set up again, and the counters not put back
  // to 0, in the middle of the show.
  if (!state<StateLoading>()) return;
  toState<StateStats>();
  // Without board information the machine gets an empty map and shows its vacant state.
  _statsMachine->init(_loader->boardInfo ? _loader->boardInfo->stats : Map());
}

// The board in the middle with fireworks, then on its sheet, which fills up award by award.
void SharedBoardClearedStats::animateIn() {
  Sequence steps;
  // Returns the sequence itself, so that a caller can join a further fade to the one just
  // appended, as the lines beside the first and last areas do.
  auto reveal = [&](const Ref<Group>& group) -> Sequence& {
    return TweenHelpers::AppendSound(steps, "sfxTournyStatsAppearing")
        .append(Tween::Fade(group, 1, 0.5f));
  };
  // The counter starts when the sequence gets to this step and not while the sequence is being
  // built. The wait gives it half a second before the next award.
  auto count = [&](void (BoardStatsMachine::*tween)()) {
    steps.call(later(this, [this, tween] { (*_statsMachine.*tween)(); })).wait(0.5f);
  };

  steps.wait(0.25f).call(later(this, [this] { _emiters->show(); })).wait(0.2f);
  TweenHelpers::AppendSound(steps, "sfxFirstClubWordBonus");
  steps.append(Tween::Scale(_boardArea, 1.5f, 0.75f).ease(Ease::OutBack))
      .join(Tween::Fade(_scenery, 1, 0.75f));
  steps.call(later(this, [this] { fireworks(); })).wait(2.5f);
  steps.append(Tween::Anchored(_boardArea, {}, 0.75f)).join(Tween::Scale(_boardArea, 1, 0.75f));
  // The glory moves together with the board. The board ends at zero within its parent, so the
  // parent's own position is where the two meet.
  steps.join(Tween::Anchored(_glory, _boardArea->parent()->anchored(), 0.75f));
  steps.join(Tween::Fade(_hill, 0, 0.75f)).join(Tween::Fade(_sheet, 1, 0.75f)).wait(0.25f);
  reveal(_bestPlayArea).join(Tween::Fade(_boardLine, 1, 0.5f));
  count(&BoardStatsMachine::tweenBestPlay);
  reveal(_longestWordArea);
  count(&BoardStatsMachine::tweenLongestWord);
  reveal(_mostPointsArea);
  count(&BoardStatsMachine::tweenMostPoints);
  reveal(_yourStats).join(Tween::Fade(_statsLine, 1, 0.5f)).wait(0.5f);
  // The sequence is kept because doNext changes its speed while it runs.
  _seq = steps.then(later(this, [this] { doNext(); }));
}

void SharedBoardClearedStats::fireworks() {
  // The delay grows with the index, so the rockets go up one after another: the first after 0.15
  // to 0.35, the fourth after 0.6 to 1.4.
  for (size_t i = 0; i < _fireworks.size(); ++i) {
    const float delay = float(Random::App().real(0.15, 0.35)) * float(i + 1);
    after(delay - 0.2f, [] { SoundPlayer::PlaySound("sfxFirework"); });
    after(delay, [this, i] { _fireworks[i]->show(); });
  }
}

void SharedBoardClearedStats::tapNextBoard() {
  // Hidden at once, so that a second tap cannot count in place of the end of the show.
  _nextBoardButton->hide();
  doNext();
}

// Called at the end of the show and by the player's tap, in either order: the second time goes on.
// After a tap the rest runs at double speed.
void SharedBoardClearedStats::doNext() {
  // The count starts at 2. The first call leaves 1 and speeds up the sequence, the second leaves 0
  // and raises the event.
  if (--_treads > 0)
    _seq.rate(2);
  else
    onNextBoard();
}

void SharedBoardClearedStats::animateOut() {
  // The node is destroyed after the fade, as the fade still needs its group.
  Tween::Fade(node().get<Group>(), 0, 0.5f).then(later(this, [this] { destroy(node()); }));
}
