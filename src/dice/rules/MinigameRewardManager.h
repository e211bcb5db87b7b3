#pragma once
#include <functional>
#include <vector>

#include "base/Ref.h"
#include "data/Forward.h"

class Minigame;
class ServerRequest;

// The score, the prizes that it reaches, and their claim.
class MinigameRewardManager : public Object {
 public:
  explicit MinigameRewardManager(Minigame& m);  // puts the prizes on the board

  static int lengthToScore(int wordLength);
  void giveScore(int wordLength);
  void claim();
  void doRewards(std::function<void()> callback);  // shows what the claim has brought

  int score() const { return _score; }
  int scoreTarget() const { return _scoreTarget; }
  bool winning() const { return _score >= _scoreTarget; }
  // As it was right after that word, for the moment at which its points land.
  float getScoreAtId(int scoreId) const;
  float getProgressAtId(int scoreId) const { return getScoreAtId(scoreId) / float(_scoreTarget); }

 private:
  void checkRewards();
  void reveal();

  Minigame& _m;
  std::vector<Held<TypeRow>> _rewards;  // the smallest first
  size_t _rewardIndex = 0;              // of the next one
  int _score = 0, _scoreTarget;
  std::vector<float> _scoreMap;  // by score id
  Held<ServerRequest> _reply;    // to the claim
  std::function<void()> _release, _onRewardsGiven;
};
