#include "server/platform/PublishingLeaderboards.h"

#include "base/Log.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "server/start/Config.h"
#include "services/PlatformGames.h"
#include "services/Services.h"

using Distribution = PublishingEngine::DistributionPlatform;

// The column with the names of this store's boards; none for distributions without any.
static const char* boardColumn() {
  if (!Services::Has<PlatformGames>()) return nullptr;
  if (Config::DistributionPlatform() == Distribution::GooglePlay) return "google_play";
  if (Config::DistributionPlatform() == Distribution::AppleAppStore) return "game_center";
  return nullptr;
}

void PublishingLeaderboards::Submit() {
  if (_started) return;
  _started = true;
  const char* column = boardColumn();
  auto table = TypeSelect::Select("leaderboards");
  if (!column || !table) return;
  for (TypeRow& row : *table) {
    bool measures =
        row["object"] == "user" && textForm(row["ml"]).size() > std::string_view("[]").size();
    std::string board = textForm(row[column]);
    if (measures && !board.empty())
      Services::Get<PlatformGames>().score(board, int64_t(row.getOML("ml")->progress()));
  }
}

bool PublishingLeaderboards::HasNativeLeaderboard() {
  return boardColumn() || Config::DistributionPlatform() == Distribution::Dev;
}

void PublishingLeaderboards::ShowNativeLeaderboard() {
  if (boardColumn()) Services::Get<PlatformGames>().showBoards();
  if (Config::DistributionPlatform() == Distribution::Dev)
    Log::Debug(
        "If you weren't in a dev environment, the Game Center or Goole Play leaderboard would be "
        "shown here");
}
