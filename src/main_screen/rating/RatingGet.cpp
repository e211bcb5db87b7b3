/*
 * Decides whether to ask for a rating now and hands control back to the caller. run() checks the
 * platform, the time since launch and the requirement from the settings, and only then isDue(),
 * which goes by the state and time of the last answer in the player's personal row. The callback
 * runs with or without a dialog, so the caller can go on.
 */
#include "main_screen/rating/RatingGet.h"

#include "base/Clock.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "engine/names/Class.h"
#include "main_screen/rating/ModalRating.h"
#include "server/commands/ServerBase.h"
#include "server/start/Config.h"
#include "server/transport/ServerTime.h"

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
  bool possible = platformAcceptsRatings() &&
                  Clock::App().real >= _doNotPopupWithingSecondsOfLaunch &&
                  (!requirement || requirement->canAfford());
  // isDue() stands last because it can send a state update, which is not sent while another
  // condition fails.
  if (possible && isDue())
    ModalRating::Make()->onClose.listen(nullptr, callback);
  else
    callback();
}

bool RatingGet::isDue() const {
  constexpr int64_t day = 86400;
  auto personal = Game::Me->personal();
  int64_t sinceAnswer = ServerTime::Now() - personal->getLong("rating_time");
  switch (personal->getInt("rating_state")) {
    case ModalRating::NeverAsked: {
      bool fresh = personal->getInt("rating") <= 0 && personal->getInt("rating_done") != 1 &&
                   personal->getLong("rating_next_popup_time") <= 0;
      // Other fields already show a rating or a planned prompt. AlreadyDone has no case here, so
      // the default keeps it from being asked again.
      if (!fresh) ServerBase::RatingStateUpdate(ModalRating::AlreadyDone, -1);
      return fresh;
    }
    case ModalRating::NotEnjoying:
      // More than 259200 seconds; at exactly three days it is not yet due.
      return sinceAnswer > 3 * day;
    case ModalRating::Enjoying:
      return sinceAnswer > day;
    case ModalRating::FiveStars:
    case ModalRating::Later:
      return sinceAnswer > day && !Config::StorePage->empty();
    default:
      return false;
  }
}
