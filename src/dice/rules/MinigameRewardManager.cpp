/*
 * Keeps the score and brings the prizes from the word to the player. Each good word adds points
 * and may unlock the next prize on the board. At the end claim() sends the score to the server
 * while the board still animates, and doRewards() says that the outcome may be shown, which
 * reveal() does. claim() has to come before doRewards(), which copies the release that it stored.
 */
#include "dice/rules/MinigameRewardManager.h"

#include <algorithm>

#include "core/dialogs/ModalMessage.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "dice/rules/Minigame.h"
#include "dice/views/SharedMinigameBoard.h"
#include "dice/views/SharedMinigameDie.h"
#include "dice/views/SharedMinigamePointsDisplay.h"
#include "dice/views/SharedMinigameSelection.h"
#include "economy/rewards/ModalItemsReceived.h"
#include "server/commands/Server.h"

MinigameRewardManager::MinigameRewardManager(Minigame& m)
    : _m(m),
      _rewards(TypeSelect::Select("bonus_game_prizes")->sort("points")),
      _scoreTarget(_rewards.at(_rewards.size() - 1)->getInt("points")) {
  m.board()->populateRewards(_rewards);
}

int MinigameRewardManager::lengthToScore(int wordLength) {
  // Up to 3 letters score 1, 4 score 2, and 8 or more score 6.
  return std::clamp(wordLength - 2, 1, 6);
}

void MinigameRewardManager::giveScore(int wordLength) {
  const int points = lengthToScore(wordLength), scoreId = int(_scoreMap.size());
  _score += points;
  checkRewards();
  // Lands at index scoreId, which was taken before this push.
  _scoreMap.push_back(float(_score));
  const Node& lastDie = _m.selection().lastSelected()->sharedDie()->node();
  SharedMinigamePointsDisplay::Make(points, scoreId, _m.toCanvas(lastDie.toWorld({0, 1, 0})),
                                    _m.sharedSelection()->scoreReceiver()->worldPosition(), 0.5f);
}

// One prize a word.
void MinigameRewardManager::checkRewards() {
  if (_rewardIndex < _rewards.size() && _score >= _rewards[_rewardIndex]->getInt("points"))
    _m.board()->unlockReward(_rewardIndex++);
}

float MinigameRewardManager::getScoreAtId(int scoreId) const {
  return size_t(scoreId) < _scoreMap.size() ? _scoreMap[size_t(scoreId)] : 0;
}

void MinigameRewardManager::claim() {
  // Without a prize there is nothing to claim.
  if (_rewardIndex == 0) return;
  // The counters wait until the prizes have been shown.
  _release = ServerRequest::ProcessResponsesPause(10);
  Server::GameMinigameReward(_score, later(this, [this](const Held<ServerRequest>& reply) {
                               _reply = reply;
                               reveal();
                             }));
}

void MinigameRewardManager::doRewards(std::function<void()> callback) {
  if (_rewardIndex == 0) return callback();
  _onRewardsGiven = [release = _release, callback] {
    release();
    callback();
  };
  reveal();
}

// Called twice, by the board's end and by the server's reply: what comes later goes on.
void MinigameRewardManager::reveal() {
  if (!_reply || !_onRewardsGiven) return;
  if (_reply->code() == 1) {
    ModalItemsReceived::Make(OstrandML::Make(_reply->field("payout")), _onRewardsGiven);
    return;
  }
  auto message =
      ModalMessage::Sorry(localized("This gift could not be delivered. Please try again later."));
  // Closing the apology, too, must release the counters and let the game go on.
  message->onModalClose.listen(nullptr, _onRewardsGiven);
}
