// From the winner's bonus to the way out.
#include "base/Random.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/TweenHelpers.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/rows/OstrandRowSet.h"
#include "dice/rules/MinigameManager.h"
#include "economy/ads/AdPlacement.h"
#include "economy/leaderboard/ChickletAnimatedLeaderboard.h"
#include "economy/leaderboard/SharedAnimatedLeaderboard.h"
#include "economy/tournaments/SharedTierProgress.h"
#include "economy/tournaments/TierReport.h"
#include "engine/scene/Scene.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Button.h"
#include "match_screen/controls/SharedScoreboard.h"
#include "match_screen/results/SharedPostGame.h"
#include "match_screen/results/SharedWinGifts.h"
#include "presentation/counters/PolishingTextTween.h"
#include "presentation/flights/ABAnimation.h"
#include "presentation/motion/Jolt.h"
#include "server/commands/Server.h"
#include "server/socket/SocketManager.h"

static constexpr int bonusStars = 5, doublingPlacement = 9;

static void liftToTop(Node& art) {
  Tween::Stop(&art);
  TransformExtensions::SetCanvasLayer(art, CanvasManager::Layer::TopMost, true);
}

// --- The winner's bonus ---

void SharedPostGame::centerWinner() {
  _resultIsTold = true;
  if (_result != GameResult::Win) return doneAvatars(step(&SharedPostGame::next));
  _meBurst->show();
  Tween::Scale(_meBurst, 1, 1);
  centerMyArea();
  Sequence s;
  TweenHelpers::AppendSound(s.wait(0.75f), "sfxVictoryBonus");
  s.append(Tween::Scale(_mePopup, 1, 1).ease(Ease::OutElastic))
      .wait(0.75f)
      .then(later(this, [this] {
        for (int i = 0; i < bonusStars; ++i) burst(i);
      }));
}

void SharedPostGame::centerMyArea() {
  lift(*_meArea);
  Tween::AnchoredX(_meArea, 0, 0.75f).ease(Ease::InOutQuad);
  Tween::Scale(_meArea, 1.1f, 0.75f).ease(Ease::InOutQuad);
  Tween::Scale(_themArea, 0.9f, 0.75f).ease(Ease::InOutQuad);
  Tween::AnchoredX(_themArea, offScreen(), 0.75f).ease(Ease::InQuad);
}

// The stars fan out below the ribbon, and strike the score one after the other.
void SharedPostGame::burst(int i) {
  Ref<Node> star = ABAnimation::SpriteMaker("sprites/icons/tournament_points_icon");
  const Vector from = _mePopupIcon->worldPosition();
  const Vector tilt{0, 0, float(Random::App().whole(-20, 20))};
  Sequence s = ABAnimation::SetUpArt(star, from);
  TweenHelpers::AppendSound(s, "sfxRuneAllocation");
  s.append(Tween::MoveX(star, from.x + 0.5f * float(i) - 5, 0.75f).ease(Ease::InCirc));
  s.join(Tween::MoveY(star, from.y - 1.5f, 0.75f).ease(Ease::OutCirc));
  s.join(Tween::Turn(star, tilt, 1.5f).ease(Ease::OutCirc))
      .join(Tween::Scale(star, 1.75f, 0.75f).ease(Ease::OutCirc));
  s.wait(0.375f).append(
      Tween::Move(star, _mePointsIcon->worldPosition(), 0.375f).ease(Ease::InCirc));
  s.join(Tween::Scale(star, 1, 0.375f).ease(Ease::InCirc));
  TweenHelpers::AppendSound(s, "sfxRuneSlam")
      .call(later(this, [this, star] { tweenPoints(star); }))
      .wait(1.5f);
  s.delay(0.5f * float(i)).rate(1.35f);
  if (i == bonusStars - 1)
    s.then(later(this, [this] { doneAvatars(step(&SharedPostGame::next)); }));
}

// The first star stands for the score itself, each further one adds it again.
void SharedPostGame::tweenPoints(Ref<Node> item) {
  _myPoints += _pointsTemp;
  _polishMePoints->setValue(_myPoints);
  if (_pointsTemp == 0) _pointsTemp = _myPoints;
  Jolt::Give(*_mePointsIcon, 0.75f);
  destroy(item);
}

// Comes again when the offer is through, which goes on with what was to follow.
void SharedPostGame::doneAvatars(Action then) {
  _doneCallback = std::move(then);
  Tween::Scale(_mePopup, 0, 0.25f).ease(Ease::InBack);
  if (offersAd())
    doCenterForAd();
  else
    withLeaderboard(_myPoints, &SharedPostGame::finishAvatars);
}

// --- The offer to double the points ---

bool SharedPostGame::offersAd() const {
  const bool isTaught = Game::Me->personal()->getInt("mainTutorial") == 1;
  if (!_counted || _myPoints == 0 || _finishedAdStep || !isTaught) return false;
  const auto placement = AdPlayer::IsReady() ? AdPlayer::GetPlacement(doublingPlacement) : nullptr;
  return placement && placement->isAvailable();
}

void SharedPostGame::doCenterForAd() {
  centerMyArea();
  _postGameAdArea->show();
  Tween::Scale(_burst, 100, 0.5f).delay(0.75f);
  Tween::AnchoredY(_postGameAdArea, 450, 0.5f).delay(0.75f);
}

void SharedPostGame::tapCancelAd() {
  if (!std::exchange(_adChosen, true)) doneAdStep();
}

// The opponent shall not wait for a rematch through a whole advertisement.
void SharedPostGame::tapWatchAd() {
  if (std::exchange(_adChosen, true)) return;
  _buttonWatchAd->setInteractable(false);
  SocketManager::P2PSendMessage(_them.who->id(), "REM_DECLINE");
  AdPlayer::GetPlacement(doublingPlacement)->play(later(this, [this](AdPlayer::ViewResult result) {
    watchedAd(result == AdPlayer::ViewResult::Watched);
  }));
}

void SharedPostGame::watchedAd(bool watched) {
  if (!watched) return doneAdStep();
  Server::TournamentPointsDoubled(later(this, [this](const Held<ServerRequest>& reply) {
    if (reply->code() != 1) return doneAdStep();
    Map report = _req->parsed();
    report.set("eventData", reply->field("eventData"));
    _req->setParsed(std::move(report));
    withLeaderboard(2 * _myPoints, &SharedPostGame::animDoublePoints);
  }));
}

void SharedPostGame::animDoublePoints() {
  liftToTop(*_adPointsSprite);
  Sequence s;
  s.wait(0.2f).append(
      Tween::Move(_adPointsSprite, _mePointsIcon->worldPosition(), 0.375f).ease(Ease::InCirc));
  s.join(Tween::Scale(_adPointsSprite, 0, 0.375f).ease(Ease::InCirc));
  TweenHelpers::AppendSound(s, "sfxRuneSlam").call(later(this, [this] {
    _myPoints *= 2;
    _polishMePoints->setValue(_myPoints);
  }));
  s.wait(1.5f).then(step(&SharedPostGame::doneAdStep));
}

void SharedPostGame::doneAdStep() {
  Tween::AnchoredY(_postGameAdArea, -300, 0.5f).delay(0.25f).then(later(this, [this] {
    _postGameAdArea->hide();
  }));
  Tween::Scale(_burst, 0, 0.5f);
  _finishedAdStep = true;
  doneAvatars(_doneCallback);
}

// --- The standings ---

// Goes on when the board is ready to slide in; at once when it is there already, or there is to be
// none.
void SharedPostGame::withLeaderboard(int points, void (SharedPostGame::*then)()) {
  if (!_counted || !ShowTournament || _leaderboard) return (this->*then)();
  auto created =
      later(this, [this](SharedAnimatedLeaderboard& board) { leaderboardCreated(board); });
  SharedAnimatedLeaderboard::MakeForCurrentEvent(TierReport::DailyTournament, float(points),
                                                 created, step(then));
}

void SharedPostGame::leaderboardCreated(SharedAnimatedLeaderboard& board) {
  _leaderboard = board;
  board.hookBeforeSlideIn.add(this, [this](Hook hook) { _leaderboardReady = hook; });
  board.hookBeforeScrollToNewScore.add(this, [this](Hook hook) { doPointsIn(hook); });
  board.callback = step(&SharedPostGame::doWinGifts);
}

// The icon of the points stays behind and drifts. The standings slide in over it; then the player's
// row takes it.
void SharedPostGame::finishAvatars() {
  if (_leaderboard && _leaderboard->myChicklet()) {
    // Who has not won stands on the left: further out it would show beside the standings.
    const Vector drift = _result == GameResult::Win ? Vector{-256, -256} : Vector{128, -128};
    Tween::Stop(_mePointsIcon);
    _mePointsIcon->setParent(&node(), Keep::World);
    Tween::AnchoredX(_mePointsIcon, drift.x, 5).by().ease(Ease::OutCirc).delay(1);
    Tween::AnchoredY(_mePointsIcon, drift.y, 5).by().ease(Ease::InCirc).delay(1);
    Tween::Turn(_mePointsIcon, {0, 0, 720}, 6, Spin::Full).ease(Ease::OutCirc).delay(1);
  }
  for (const auto& light : {_meBurst, _themBurst}) Tween::Scale(light, 0, 1);
  Tween::AnchoredX(_themArea, offScreen(), 0.5f).ease(Ease::InQuad).delay(1);
  Tween::AnchoredX(_meArea, -offScreen(), 0.5f)
      .ease(Ease::InQuad)
      .delay(1)
      .then(later(this, [this] {
        _meArea->hide();
        _themArea->hide();
        _doneCallback();
      }));
}

void SharedPostGame::next() {
  if (_leaderboard)
    doLeaderboard();
  else
    doWinGifts();
}

void SharedPostGame::doLeaderboard() {
  if (auto held = std::exchange(_leaderboardReady, std::nullopt)) held->resume();
}

void SharedPostGame::doPointsIn(Hook hook) {
  const Ref<ChickletAnimatedLeaderboard> row = _leaderboard->myChicklet();
  liftToTop(*_mePointsIcon);
  _mePointsIcon->setScale(0);
  Sequence s;
  ABAnimation::Anim_ArcDown(TweenHelpers::AppendSound(s, "sfxRuneAllocation"), _mePointsIcon,
                            row->pointsIcon(), 0.5f);
  s.insert(0, Tween::Scale(_mePointsIcon, 0.5f, 0.5f));
  TweenHelpers::AppendSound(s, "sfxRuneAllocation").then(later(this, [this, row, hook] {
    row->shakeIcon();
    destroy(_mePointsIcon);
    hook.resume();
  }));
}

// --- Gifts and the way out ---

void SharedPostGame::doWinGifts() {
  for (const auto& gift : Game::Me->getRowSet("win_gifts").toList()) _winGifts.push_back(gift);
  winGift();
}

void SharedPostGame::winGift() {
  if (_winGifts.empty()) return doNextTier();
  SharedWinGifts::Make(_winGifts.front(), step(&SharedPostGame::winGift));
  _winGifts.pop_front();
}

void SharedPostGame::doNextTier() {
  // Who wants to play again is held up only by dice that he has earned.
  auto playAgain = later(this, [this] {
    auto dice = Context::Get<MinigameManager>();
    done(_playAgainCallback, dice && dice->minigameUnlocked());
  });
  SharedTierProgress::Make(_req, playAgain, later(this, [this] { done(_lobbyCallback); }),
                           ShowTournament);
}

// What comes next begins while the results still cover the board, or that would flash up in
// between. The server has no dice prizes for a match that it has not counted.
void SharedPostGame::done(const Action& chosen, bool offersDice) {
  if (auto* scoreboard = Scene::First<SharedScoreboard>()) scoreboard->removeEmotes();
  if (chosen && _counted && offersDice)
    MinigameManager::PlayThen(chosen);
  else if (chosen)
    chosen();
  destroy(node());
}
