/*
 * Judges whether a challenge is too short or too poor to count, and puts a counter on an avatar's
 * trophies.
 */
#include "match_screen/results/MatchEnd.h"

#include "core/root/Context.h"
#include "main_screen/avatars/SharedAvatar.h"
#include "match/flow/PlayState.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/RoundManager.h"
#include "presentation/counters/PolishingTextTween.h"

bool MatchEnd::IsBadChallenge() {
  constexpr int fewestPoints = 40;
  const auto play = Context::Get<PlayState>();
  if (!play || !play->isChallenge()) return false;
  int points = 0;
  for (const Player* player : Context::Get<LocalPlayerManager>()->players())
    points += player->points();
  // Either shortfall is enough. 25 and 14 points make 39, which is too few however long the match;
  // with 10 rounds, 17 turns would be too few and 18 enough.
  return points < fewestPoints ||
         Context::Get<RoundManager>()->turnsEnded() < 2 * (RoundManager::Rounds - 1);
}

PolishingTextTween& MatchEnd::TrophyCounter(const SharedAvatar& avatar, int trophies) {
  auto& counter = avatar.trophyText()->add<PolishingTextTween>();
  counter.setDuration(1);
  counter.setValue(trophies);
  return counter;
}
