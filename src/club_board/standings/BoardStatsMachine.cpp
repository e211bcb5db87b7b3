/*
 * Turns the "board" and "user" parts of the statistics into texts for the view and into the state
 * that fits them. init sets the counters to zero, keeps the board, chooses the state and sends the
 * texts out in one data source. The tween calls come later and read their points from the kept
 * board, so init has to run before them.
 */
#include "club_board/standings/BoardStatsMachine.h"

#include "base/Numbers.h"
#include "data/binding/TieInDataSource.h"
#include "data/binding/TieInDispatcher.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "presentation/counters/PolishingTextTween.h"

void BoardStatsMachine::describe(Class<BoardStatsMachine>& c) {
  c.field("_bestPlayTween", &BoardStatsMachine::_bestPlayTween)
      .field("_longestWordTween", &BoardStatsMachine::_longestWordTween);
  c.field("_mostPointsTween", &BoardStatsMachine::_mostPointsTween)
      .states<StateAwards, StateVacant>();
}

void BoardStatsMachine::init(const Map& stats) {
  // A value that gives no whole number is shown as 0, so the texts below can be built without
  // first asking whether the figure is there.
  auto number = [](const Value& value) { return Numbers::Grouped(value.toLong().value_or(0)); };
  auto quoted = [](const Value& word) { return localized("\"{0}\"", {word}); };
  _board = stats["board"];
  const Value& mine = stats["user"];
  for (const auto& counter : {_bestPlayTween, _longestWordTween, _mostPointsTween})
    // They count up when their turn comes.
    counter->setValue(0, PolishingTextTween::AnimationMode::Never);
  if (_board.isMap())
    toState<StateAwards>();
  else
    toState<StateVacant>();

  const std::string title = _board.isMap()
                                ? localized("Board #{0} Cleared!", {number(_board["board_id"])})
                                : localized("New Board");
  const std::string myWords =
      mine.isMap() ? localized(Localization::NUM_WORDS_PLAYED, {number(mine["word_count"])})
                   : localized(Localization::NO_WORDS_PLAYED);
  // One source serves both states: the award texts are sent for a vacant board as well.
  node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(
      Map{{"boardClearedTitle", title},
          {"totalPoints", number(_board["total_points"])},
          {"bestPlay", quoted(_board["best_play"])},
          {"longestWord", quoted(_board["longest_word"])},
          {"mostPointsWordCount",
           localized(Localization::WORDS_PLAYED, {number(_board["most_points_word_count"])})},
          {"bestPlayAvatar", textForm(_board["best_play_user"])},
          {"longestWordAvatar", textForm(_board["longest_word_user"])},
          {"mostPointsAvatar", textForm(_board["most_points_user"])},
          {"yourTotalPoints", localized(Localization::NUM_POINTS, {number(mine["points"])})},
          {"yourWordsPlayed", myWords}}));
}

// The target comes from the board kept by init. With 120 under the key the counter goes from 0 to
// 120; without a number there it is set to 0, where it already stands.
void BoardStatsMachine::count(PolishingTextTween& counter, const char* key) const {
  counter.setValue(_board[key].toDouble().value_or(0));
}
