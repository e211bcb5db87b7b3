/*
 * Decides whether to ask the player for a rating, first inside the game and then on the store.
 * Start must come first, as it stores the prompts that the other functions call. getRatings picks
 * the prompt by the rating already known, and its result says whether one was shown. The answers
 * arrive later through rated and answered, which send them to the server.
 */
#include "main_screen/rating/PublishingRatings.h"

#include "base/Json.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "server/platform/PlatformHelpers.h"
#include "server/start/Config.h"
#include "server/transport/ServerTime.h"
#include "services/Services.h"
#include "services/SocialNetwork.h"

using Distribution = PublishingEngine::DistributionPlatform;

void PublishingRatings::Start(InternalPrompt internalPromptMethod,
                              ExternalPrompt externalPromptMethod, RatingMade ratingMade,
                              const std::string& appStoreURL, const std::string& googlePlayURL) {
  _internalPromptMethod = std::move(internalPromptMethod);
  _externalPromptMethod = std::move(externalPromptMethod);
  _ratingMade = std::move(ratingMade);
  // Every distribution other than Apple's store gets the Google Play link.
  _url =
      Config::DistributionPlatform() == Distribution::AppleAppStore ? appStoreURL : googlePlayURL;
}

bool PublishingRatings::getRatings() {
  if (Config::DistributionPlatform() == Distribution::Dev) return false;
  int rating = Game::Me->getInt("rating");
  if (rating == 0) return promptInternal();
  // Ratings from 1 to 4 lead to no prompt here.
  return rating > 4 && promptExternal();
}

bool PublishingRatings::promptInternal() {
  if (!_internalPromptMethod.get()) return false;
  // The prompt receives rated as its callback, so true means that the question was put, not that
  // it was answered.
  _internalPromptMethod(rated);
  return true;
}

void PublishingRatings::rated(int stars) {
  ServerRequest::Send("PERatingMade", [](const auto&) { promptExternal(); },
                      {{"rating", std::to_string(stars)}}, {});
  if (_ratingMade.get()) _ratingMade(stars);
  Services::Get<SocialNetwork>().event("Rated", stars);
}

bool PublishingRatings::promptExternal() {
  enum Status { NotAsked, AskAgain };
  constexpr int64_t day = 86400;
  Value all = Json::ReadOrNone(Game::Me->defaultRow()->getString("rating_data"));
  const Value& here = all[Config::DistributionName()];
  int status = here["status"].toInt().value_or(0);
  // An answer of Later is due again once its wait_time lies more than a day back: at time 1000000,
  // below 913600. A missing wait_time counts as due, because an empty optional compares less than
  // any number.
  bool due = status == NotAsked ||
             (status == AskAgain && here["wait_time"].toLong() < ServerTime::Now() - day);
  if (!due || !_externalPromptMethod.get()) return false;
  _externalPromptMethod(answered);
  return true;
}

void PublishingRatings::answered(ExternalPromptResponse response) {
  // Status 2 stands unless the answer is Later or Okay. Neither 2 nor 3 is ever due in
  // promptExternal, so only Later leads to another question on this distribution.
  Map fields{{"distribution", Config::DistributionName()}, {"status", "2"}};
  if (response == ExternalPromptResponse::Later) {
    fields.set("status", "1");
    fields.set("wait_time", "1");
  }
  if (response == ExternalPromptResponse::Okay) {
    fields.set("status", "3");
    PlatformHelpers::OpenUrl(_url);
  }
  ServerRequest::Send("PERatingSaveStatus", {}, fields, {});
}
