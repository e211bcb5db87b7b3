/*
 * Plays a climb as a chain of steps: slide in, scroll to the old row, lift it, scroll to the new
 * place, lower it, put it back, slide out. Make prepares the data, start fills the grid, and
 * populated picks the rows that the later steps use. Most steps hand the next one to afterHook, so
 * outside code can hold the chain at those points. Two invisible rows keep the layout steady while
 * the real one travels.
 */
#include "economy/leaderboard/SharedAnimatedLeaderboard.h"

#include "base/Log.h"
#include "base/Numbers.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "economy/leaderboard/ChickletAnimatedLeaderboard.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/commands/ServerBase.h"

// The container is wider than any screen; its pivot says where the sheet on it lies.
static constexpr Vector onScreen{1, 0.25f}, offScreen{0, 0.25f};

void SharedAnimatedLeaderboard::describe(Class<SharedAnimatedLeaderboard>& c) {
  c.field("grid", &SharedAnimatedLeaderboard::_grid)
      .field("container", &SharedAnimatedLeaderboard::_container);
}

void SharedAnimatedLeaderboard::MakeForCurrentEvent(
    int eventTypeId, float pointsEarned, std::function<void(SharedAnimatedLeaderboard&)> callback,
    Action afterLeaderboardCallback) {
  ServerBase::EventAnimatedLeaderboard(
      eventTypeId, pointsEarned, [=, asked = Game::Context()](const auto& request) {
        // The context is taken when the request is sent and tested when the reply arrives.
        if (!asked) return;  // the player has gone to another screen
        const Map& reply = request->parsed();
        auto board = Make(reply["scores"].list(), reply["prevScore"].toFloat().value_or(0),
                          reply["currentScore"].toFloat().value_or(0), textForm(reply["objectId"]),
                          textForm(reply["name"]), afterLeaderboardCallback);
        if (callback) callback(*board);
      });
}

Ref<SharedAnimatedLeaderboard> SharedAnimatedLeaderboard::Make(
    const List& scores, float myPreviousScore, float myNewScore, const std::string& myUserId,
    const std::string& myName, Action afterPopulates) {
  Log::Debug("Previous Score: " + Numbers::Shortest(myPreviousScore));
  Log::Debug("New Score: " + Numbers::Shortest(myNewScore));
  auto board =
      FactoryHelpers::create<SharedAnimatedLeaderboard>("shared/SharedAnimatedLeaderboard");
  // An empty list must not reach Climb, which would still add the player's two rows. The default
  // Climb has no rows and equal places, so populated goes straight to done.
  if (!scores.empty()) board->_climb = Climb(scores, myPreviousScore, myNewScore, myUserId, myName);
  board->_myNewScore = myNewScore;
  board->_afterPopulateCallback = std::move(afterPopulates);
  return board;
}

void SharedAnimatedLeaderboard::start() {
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::Modal);
  _grid->fillWithAsync(_climb.rows, later(this, [this] { populated(); }));
}

// The player's row may be on another layer, where nobody else would remove it.
void SharedAnimatedLeaderboard::destroyed() {
  if (_myChicklet) destroy(_myChicklet->node());
}

// Wraps a step so that the hook runs first and is given the step as its continuation. The hook is
// captured by value when the action is built, at the start of the preceding step, not when it
// fires.
Action SharedAnimatedLeaderboard::afterHook(Hook& hook, Phase phase) {
  return later(this, [this, hook, phase]() mutable {
    hook.run(later(this, [this, phase] { (this->*phase)(); }), {});
  });
}

void SharedAnimatedLeaderboard::populated() {
  if (!_climb.rows.empty()) {
    _myChicklet = _grid->chicklets().child(_climb.oldPlace)->get<ChickletAnimatedLeaderboard>();
    _myChicklet->node().name = "myChicklet";
  }
  if (!_climb.noChange()) {
    // The row at the new place exists already but is transparent, so it reserves the space where
    // the player's row will land.
    _myNewChicklet = _grid->chicklets().child(_climb.newPlace);
    _myNewChicklet->need<Group>().alpha = 0;
  }
  afterHook(hookBeforeSlideIn,
            _myChicklet ? &SharedAnimatedLeaderboard::slideIn : &SharedAnimatedLeaderboard::done)();
  if (_afterPopulateCallback) _afterPopulateCallback();
}

void SharedAnimatedLeaderboard::slideIn() {
  SoundPlayer::PlaySound("sfxEndGameLadderSequenceStart");
  Tween::Pivot(_container, onScreen, 1)
      .ease(Ease::OutCubic)
      .then(afterHook(hookBeforeScrollToOldScore, &SharedAnimatedLeaderboard::scrollToOldScore));
}

void SharedAnimatedLeaderboard::scrollToOldScore() {
  _grid->scrollToChicklet(_myChicklet->node(), MonoTray::PlacementType::Center,
                          afterHook(hookBeforeLift, &SharedAnimatedLeaderboard::lift), false, 1);
}

// An unseen row keeps its place meanwhile.
void SharedAnimatedLeaderboard::lift() {
  Node& row = _myChicklet->node();
  _dummy = _grid->addDefaultChicklet(
      std::make_shared<TieInDataSource>(_climb.rows[_climb.oldPlace].map()));
  _dummy->setIndex(row.index());
  _dummy->need<Group>().alpha = 0;
  TransformExtensions::SetCanvasLayer(row, CanvasManager::Layer::TopMost, true);
  Tween::Turn(row, {0, 0, 5}, 1);
  // Turn and scale both last one second, so only one of them needs to continue the chain.
  Tween::Scale(row, 1.1f, 1)
      .then(afterHook(hookBeforeScrollToNewScore, &SharedAnimatedLeaderboard::scrollToNewScore));
}

void SharedAnimatedLeaderboard::scrollToNewScore() {
  _myChicklet->animateScore(_myNewScore);
  _myChicklet->animateRank(_climb.myNewRank);
  // The sound needs more than three ranks: from 12 to 8 it plays, from 12 to 9 it does not.
  if (std::abs(_climb.myNewRank - _climb.myOldRank) > 3)
    SoundPlayer::PlaySound("sfxEndGameLadderSequenceScoreCount");
  const Action arrived = afterHook(hookBeforeLower, &SharedAnimatedLeaderboard::lower);
  if (!_myNewChicklet) {  // nobody was overtaken: only the numbers count up
    after(1.2f, arrived);
    return;
  }

  constexpr float unitsPerSecond = 5;
  auto carry = [this, arrived] {
    // The distance sets the duration: ten units take two seconds. The target's position is read
    // only here, after scrolling has stopped, because scrolling moves it.
    Tween::Move(_myChicklet->node(), _myNewChicklet->worldPosition(), unitsPerSecond)
        .speed()
        .then(arrived);
  };
  _grid->scrollToChicklet(_myNewChicklet, MonoTray::PlacementType::Center,
                          later(this, [this, carry] { after(0.2f, carry); }), false, 1);
}

void SharedAnimatedLeaderboard::lower() {
  Tween::Turn(_myChicklet->node(), {}, 0.5f);
  Tween::Scale(_myChicklet->node(), 1, 0.5f).then(later(this, [this] { putBack(); }));
}

void SharedAnimatedLeaderboard::putBack() {
  Node& place = _myNewChicklet ? *_myNewChicklet : *_dummy;
  _myChicklet->node().setParent(place.parent(), Keep::World);
  // Parent and index must be read from the placeholder before it is removed and destroyed.
  _myChicklet->node().setIndex(place.index());
  _grid->remove(place);
  destroy(place);
  SoundPlayer::PlaySound("sfxEndGameLadderSequenceSlam");
  after(0.5f, afterHook(hookBeforeSlideOut, &SharedAnimatedLeaderboard::slideOut));
}

void SharedAnimatedLeaderboard::slideOut() {
  SoundPlayer::PlaySound("sfxAvatarScoreboardSwoosh");
  Tween::Pivot(_container, offScreen, 1).ease(Ease::InCubic).then(later(this, [this] { done(); }));
}

// Reached after sliding out, or directly from populated when there are no rows.
void SharedAnimatedLeaderboard::done() {
  destroy(node());
  if (callback) callback();
}
