/*
 * Shows after a match how its points have moved the player through the tiers, then offers the ways
 * on. Make() reads the reports from before and after the match out of the reply, and
 * doTierProgress() sets up the bar and picks one of two animations. Both lead to
 * showNextButtons(), as does a reply without a tier. Tapping a way on first closes the buttons;
 * later the panel is destroyed and the caller's callback runs.
 */
#include "economy/tournaments/SharedTierProgress.h"

#include "base/Numbers.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/TweenHelpers.h"
#include "core/root/Context.h"
#include "core/widgets/SharedItemSwapper.h"
#include "data/tables/TypeRow.h"
#include "data/texts/Localization.h"
#include "economy/ads/AdPlacement.h"
#include "economy/tournaments/TierReport.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "match/flow/MatchState.h"
#include "match/players/LocalPlayerManager.h"
#include "match_screen/challenges/SharedRematchButton.h"
#include "presentation/motion/CutOut.h"
#include "server/platform/PlatformHelpers.h"
#include "server/transport/ServerRequest.h"

void SharedTierProgress::describe(Class<SharedTierProgress>& c) {
  using T = SharedTierProgress;
  c.field("_rematchButton", &T::_rematchButton).field("_scoreIcon", &T::_scoreIcon);
  c.field("_progressArea", &T::_progressArea).field("_newTierArea", &T::_newTierArea);
  c.field("_newTierGlows", &T::_newTierGlows).field("_progressMask", &T::_progressMask);
  c.field("_newTierIcon", &T::_newTierIcon).field("_nextTierFrame", &T::_nextTierFrame);
  c.field("_newTierSpot", &T::_newTierSpot).field("_pointsToNext", &T::_pointsToNext);
  c.field("_newTierName", &T::_newTierName).field("_nextButtons", &T::_nextButtons);
  c.operation("tapPlayAgain", &T::tapPlayAgain).operation("tapLobby", &T::tapLobby);
  c.operation("returnLobby", &T::returnLobby);
}

Ref<SharedTierProgress> SharedTierProgress::Make(Held<ServerRequest> data, Action againCallback,
                                                 Action lobbyCallback, bool showTierProgress) {
  auto panel = FactoryHelpers::create<SharedTierProgress>("shared/sharedTierProgress");
  TransformExtensions::SetCanvasLayer(panel->node(), CanvasManager::Layer::Modal);
  panel->_againCallback = std::move(againCallback);
  panel->_lobbyCallback = std::move(lobbyCallback);
  // These areas are brought in by scaling them up, so one whose animation is not played stays out
  // of sight.
  for (const auto& part : {panel->_progressArea, panel->_newTierArea}) part->setScale(0);
  panel->_nextButtons->node().setScale(0);
  panel->_rematchButton->run({Context::Get<LocalPlayerManager>()->upperPlayer().userId()});

  const Map& reply = data->parsed();
  const TierReport now(reply["eventData"]);
  // The test of mine() is a precondition of doTierProgress(), which dereferences it without asking
  // again.
  if (showTierProgress && now.mine())
    panel->doTierProgress(now, TierReport(reply["oldTierInfo"]),
                          reply["pointsBefore"].toInt().value_or(0));
  else
    panel->showNextButtons();
  return panel;
}

// The bar runs from the points before the match to those after it, as shares of the way between the
// best tier that was reached and the next one.
void SharedTierProgress::doTierProgress(const TierReport& now, const TierReport& before,
                                        int pointsBefore) {
  const TierReport::Tier &best = *now.mine(), *next = now.next();
  // New when the report from before the match does not yet have the player in this tier.
  const bool isNew = !before.isIn(best.row->id());
  // Icon and model show the tier to aim for; at the top, where none follows, they show the best
  // tier itself.
  const TypeRow& goal = *(next ? *next : best).row;
  // With the best tier entered at 1,000 and the next at 1,500, a score of 1,200 gives 200 / 500 =
  // 0.4. The divisor is at least 1, even if both tiers begin at the same score. At the top the bar
  // is full.
  auto share = [&](int score) {
    return next ? float(score - best.enterScore) /
                      float(std::max(1, next->enterScore - best.enterScore))
                : 1;
  };
  _newTierIcon->setSprite(goal.getSprite("sprite"));
  _currentTierModal = CutOut::Place(goal.getString("model"), *_nextTierFrame);
  CutOut::TurnForEver(_currentTierModal, 32);
  _scoreIcon->show(next != nullptr);
  if (next)
    _pointsToNext->setText(
        localized(Localization::POINTS_TO_TIER,
                  {Numbers::Grouped(next->enterScore - now.score), goal.getString("name")}));
  else
    _pointsToNext->setText(isNew ? localized(Localization::FIRST_PLACE)
                                 : localized("In First Place"));
  _toProgress = share(now.score);
  // The points from before a new tier can lie below its start: in the example above, 900 would
  // give -0.2. The bar therefore begins empty.
  _progressMask->setFill(isNew ? 0 : share(pointsBefore));
  if (isNew)
    animateNewTier(*best.row);
  else
    animateProgress();
}

void SharedTierProgress::animateNewTier(const TypeRow& tier) {
  Ref<Node> model = CutOut::Place(tier.getString("model"), *_newTierSpot);
  _newTierName->setText(localized("{0} Tier", {tier.getString("name")}));
  _newTierGlows->node().show();
  Tween::Fade(_newTierGlows, 1, 1);

  Sequence s;
  s.append(Tween::Scale(_newTierArea, 1, 1).ease(Ease::OutElastic))
      .join(Tween::Scale(model, 0.4f, 1).ease(Ease::OutElastic));
  TweenHelpers::AppendSound(s, "stingRankUp")
      .append(Tween::Turn(model, {0, 720, 0}, 3, Spin::Add).ease(Ease::InOutQuad));
  s.append(Tween::Scale(_newTierArea, 0, 0.5f)).join(Tween::Scale(model, 0, 0.4f));
  s.append(Tween::Fade(_newTierGlows, 0, 0.5f));
  // Appended, so the progress area grows only after the new tier's area and its glow have gone.
  s.append(Tween::Scale(_progressArea, 1, 1).ease(Ease::OutBack))
      .append(Tween::Scale(_currentTierModal, 0.3f, 1));
  const Action goOn = later(this, [this] { showNextButtons(); });
  // Here the buttons begin to appear together with the filling of the bar; the player has already
  // waited through the celebration.
  s.call(goOn).append(Tween::Fill(_progressMask, _toProgress, 0.5f));
}

void SharedTierProgress::animateProgress() {
  // Runs on its own beside the sequence, so the model grows while the area around it is still
  // coming in.
  Tween::Scale(_currentTierModal, 0.3f, 0.4f);
  Sequence s;
  TweenHelpers::AppendSound(s, "sfxEndGameTournamentRank")
      .append(Tween::Scale(_progressArea, 1, 1).ease(Ease::OutBack));
  const Action goOn = later(this, [this] { showNextButtons(); });
  // The bar fills for half a second and rests for one more before the buttons appear.
  s.append(Tween::Fill(_progressMask, _toProgress, 0.5f)).wait(1).then(goOn);
}

void SharedTierProgress::showNextButtons() {
  Tween::Scale(_nextButtons->node(), 1, 0.5f).ease(Ease::OutBack);
  // Each branch of Make() leads here, so the match state gets its report whether or not there was
  // a tier to show.
  Context::Get<MatchState>()->reportPostGameDone();
}

// The panel stays for a while yet, through a whole advertisement perhaps: no rematch shall pull the
// player back.
void SharedTierProgress::closeButtons() {
  // Also keeps a second tap from starting another way out while the first is still under way.
  _nextButtons->touchable = false;
  node().below<SharedRematchButton>()->decline();
}

void SharedTierProgress::tapPlayAgain() {
  closeButtons();
  Tween::Scale(node(), 0, 0.5f).then(later(this, [this] {
    destroy(node());
    _againCallback();
  }));
}

// The log tells why there was no advertisement: nobody could see it otherwise.
void SharedTierProgress::tapLobby() {
  constexpr int interstitial = 7;
  PlatformHelpers::Log("Tap Lobby pressed");
  closeButtons();
  // If the player of advertisements is not ready, the placement is null. The chain below tests for
  // that first, so the later tests can use the placement.
  const auto placement = AdPlayer::IsReady() ? AdPlayer::GetPlacement(interstitial) : nullptr;
  const char* obstacle = nullptr;
  if (!placement)
    obstacle = "Interstitial not set.";
  else if (!placement->isAvailable())
    obstacle = "Interstitial not available";
  else if (!AdPlayer::CanWatchInterstitial(interstitial))
    obstacle = "Interstitial cant be watched right now";
  PlatformHelpers::Log(obstacle ? obstacle : "We can watch an ad!");
  // Any obstacle leads straight to the lobby; the advertisement is no condition for leaving.
  if (obstacle) return returnLobby();
  // The result is ignored: however the viewing ended, the way goes on to the lobby.
  placement->play(later(this, [this](AdPlayer::ViewResult) { returnLobby(); }));
}

void SharedTierProgress::returnLobby() {
  destroy(node());
  _lobbyCallback();
}
