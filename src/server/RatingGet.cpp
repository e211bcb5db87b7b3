/*
 * Decides whether to ask the player for a rating now, and runs the callback either way: when the
 * popup closes, or at once if none is shown. The platform, the time since launch and an optional
 * requirement are checked first, then the player's earlier answers.
 */
#include "server/RatingGet.h"

#include "core/Game.h"
#include "core/SettingHelpers.h"
#include "core/User.h"
#include "data/OstrandML.h"
#include "engine/scene/Clock.h"
#include "engine/values/Class.h"
#include "server/Config.h"
#include "server/ModalRating.h"
#include "server/ServerBase.h"
#include "server/ServerTime.h"

void RatingGet::describe(Class<RatingGet>& c) {
  c.field("_doNotPopupWithingSecondsOfLaunch", &RatingGet::_doNotPopupWithingSecondsOfLaunch);
}

bool RatingGet::platformAcceptsRatings() {
  auto distribution = Config::DistributionPlatform();
  return distribution != PublishingEngine::DistributionPlatform::FacebookCanvas &&
         distribution != PublishingEngine::DistributionPlatform::Kongregate;
}

void RatingGet::run(std::function<void()> callback) {
  auto requirement = SettingHelpers::settingOML("rating_ask_req_ml");
  // A missing requirement counts as met.
  bool possible = platformAcceptsRatings() && Clock::App().real >= _doNotPopupWithingSecondsOfLaunch &&
                  (!requirement || requirement->canAfford());
  // isDue comes last because it may send a state update to the server, which must not happen when
  // no popup is possible anyway.
  if (possible && isDue())
    ModalRating::Make()->onClose.listen(nullptr, callback);
  else
    callback();
}

bool RatingGet::isDue() const {
  constexpr int64_t day = 86400;
  auto personal = Game::Me->personal();
  // In seconds: an answer 100000 seconds old is past one day (86400), but not past the three days
  // (259200) that NotEnjoying waits.
  int64_t sinceAnswer = ServerTime::Now() - personal->getInt("rating_time");
  switch (personal->getInt("rating_state")) {
    case ModalRating::NeverAsked: {
      // Any one of these fields being set means the matter is settled: the state moves to
      // AlreadyDone and no popup comes.
      bool fresh = personal->getInt("rating") <= 0 && personal->getInt("rating_done") != 1 &&
                   personal->getInt("rating_next_popup_time") <= 0;
      if (!fresh) ServerBase::RatingStateUpdate(ModalRating::AlreadyDone, -1);
      return fresh;
    }
    case ModalRating::NotEnjoying:
      return sinceAnswer > 3 * day;
    case ModalRating::Enjoying:
    case ModalRating::FiveStars:
    case ModalRating::Later:
      return sinceAnswer > day;
    default:
      return false;
  }
}
