/*
 * Collects the key and value pairs with which the game was started and reports those that arrive
 * while it runs. Initialize starts the watching, reads the link or the page's address into
 * _LaunchParams, and ends in allDone, which calls back. On phones the link comes through
 * callbacks, so allDone may run later; elsewhere it runs at once. Parameters that come later go to
 * OnRealTimeParams and leave _LaunchParams alone.
 */
#include "server/start/RunParameters.h"

#include "base/Json.h"
#include "base/Log.h"
#include "core/helpers/TextHelpers.h"
#include "core/root/Game.h"
#include "engine/scene/App.h"
#include "engine/scene/Node.h"
#include "server/commands/ServerBase.h"
#include "server/platform/NotificationWrapper.h"
#include "server/start/Config.h"
#include "services/Services.h"
#include "services/SocialNetwork.h"
#include "services/WebPage.h"

Map RunParameters::ReadLink(std::string_view address) {
  Map parameters;
  size_t colon = address.find("://");
  if (colon == address.npos) return parameters;
  auto pieces = TextHelpers::Split(address.substr(colon + 3), '/');
  // Pieces are taken in pairs: gift/5/room gives gift = 5, and room is dropped for want of a
  // value. Writing i + 1 on the left avoids an underflow when there are no pieces.
  for (size_t i = 0; i + 1 < pieces.size(); i += 2) parameters.set(pieces[i], pieces[i + 1]);
  return parameters;
}

Map RunParameters::ReadQuery(std::string_view address) {
  Map parameters;
  size_t mark = address.find('?');
  if (mark == address.npos) return parameters;
  // Only pieces with exactly one "=" count: of a=1&b just a is set.
  for (std::string_view piece : TextHelpers::Split(address.substr(mark + 1), '&'))
    if (auto parts = TextHelpers::Split(piece, '='); parts.size() == 2)
      parameters.set(parts[0], parts[1]);
  return parameters;
}

std::optional<std::string> RunParameters::LaunchParam(std::string_view key) {
  const Value* value = _LaunchParams->find(key);
  return value ? value->toText() : std::nullopt;
}

void RunParameters::addLaunchParams(const Map& parameters) {
  // A key that is already there gets the new value, so the order of the calls decides which source
  // wins.
  for (auto [key, value] : parameters) _LaunchParams->set(key, value);
}

void RunParameters::Initialize(std::function<void()> callback) {
  // Only the first call reads anything. A later one calls back at once, without waiting for a link
  // that is still being fetched.
  if (std::exchange(_Initialized.get(), true)) return callback();
  _Callback = std::move(callback);
  watch();
  if (Config::IsPhone()) return readAppLink();
  if (Config::HardwarePlatform() == PublishingEngine::HardwarePlatform::WebGL)
    addLaunchParams(ReadQuery(Services::Get<WebPage>().address()));
  allDone();
}

// Slashes at the front would shift the pairs by an empty piece. The "://" is put before the rest
// because ReadLink looks for it, so level/3 gives level = 3.
static Map readTestPairs(std::string_view pairs) {
  while (pairs.starts_with('/')) pairs.remove_prefix(1);
  while (pairs.ends_with('/')) pairs.remove_suffix(1);
  return RunParameters::ReadLink("://" + std::string(pairs));
}

void RunParameters::InitTestParams() {
  addLaunchParams(readTestPairs(Config::TestLaunchParams.get()));
}

void RunParameters::InitTestParamsRealTime() {
  // Comes five seconds later as if a link had been opened during play.
  if (Map parameters = readTestPairs(Config::TestRealTimeParams.get()); !parameters.empty())
    Game::DelayedCallback([parameters] { OnRealTimeParams(parameters); }, 5);
}

// The link that opened the app, or the one that led to its installation; a notification has the
// last word.
void RunParameters::readAppLink() {
  auto take = [](const std::string& link) {
    addLaunchParams(ReadLink(link));
    // Added after the link, so its values replace those of the same keys.
    if (const auto& notification = NotificationWrapper::LaunchNotification.get())
      addLaunchParams(notification->data);
    allDone();
  };
  // An empty link leads to the deferred one. take ends in allDone even if that is empty too, so
  // the game goes on without parameters.
  Services::Get<SocialNetwork>().appLink([take](const std::string& link) {
    if (link.empty())
      Services::Get<SocialNetwork>().deferredAppLink(take);
    else
      take(link);
  });
}

void RunParameters::allDone() {
  if (!_LaunchParams->empty()) {
    std::string json = Json::Write(_LaunchParams.get());
    Log::Debug("Launch Params: " + json);
    ServerBase::LogRunParameters{json};
  }
  // The callback is emptied before it runs, which frees what it holds. allDone must run once only,
  // as calling an empty std::function throws.
  std::exchange(_Callback.get(), {})();
}

void RunParameters::watch() {
  NotificationWrapper::OnNotificationOpened->listen(nullptr, [](const Push::Notification& opened) {
    if (!opened.data.empty()) OnRealTimeParams(opened.data);
  });
  if (!Config::IsPhone()) return;
  // Links are noticed until the scene changes.
  Node& listener = Node::Make("Run Parameter Listener");
  auto known = std::make_shared<std::string>("junk");
  // Remembers the link of the launch, which readAppLink deals with, so that the first return to
  // the app does not report it again.
  Services::Get<SocialNetwork>().appLink([known](const std::string& link) { *known = link; });
  App::Focused->listen(&listener, [known](bool focused) {
    if (!focused) return;
    Services::Get<SocialNetwork>().appLink([known](const std::string& link) {
      // Compares with the link before and stores the new one in a single step. Coming back without
      // a new link ends here.
      if (link == std::exchange(*known, link)) return;
      if (Map parameters = ReadLink(link); !parameters.empty()) OnRealTimeParams(parameters);
    });
  });
}
