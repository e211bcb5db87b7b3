/*
 * Offers a name, a picture and contact details to two user objects, the server's Game::Me and the
 * device's Game::DeviceMe. start hooks track to every GetMe, track picks one source, and what the
 * source gives goes through offerName, offerImage and offerContact. The columns that end in
 * "_method" say who set a value; they decide whether an offer is taken, so that repeated runs
 * leave a player's own choice alone.
 */
#include "main_screen/sync/InformationTracker.h"

#include <algorithm>

#include "base/Utf8.h"
#include "core/assets/ImageHelpers.h"
#include "core/helpers/RandomHelpers.h"
#include "core/helpers/SettingHelpers.h"
#include "core/helpers/TextHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "engine/names/Class.h"
#include "server/commands/ServerBase.h"
#include "server/sign_in/Authentications.h"
#include "server/start/Config.h"
#include "services/PlatformGames.h"
#include "services/Services.h"
#include "services/SocialNetwork.h"

using Method = InformationTracker::Method;

void InformationTracker::describe(Class<InformationTracker>& c) {
  c.field("_autoSetName", &InformationTracker::_autoSetName);
  c.field("_defaultPlayerNames", &InformationTracker::_defaultPlayerNames);
}

void InformationTracker::start() {
  if (std::exchange(*_Loaded, true)) return;
  // The options are copied into the closure, because the listener stays for the whole run and this
  // component may be gone by then.
  auto meChanged = [options = Options{_autoSetName, _defaultPlayerNames}] { track(options); };
  meChanged();
  ServerBase::OnAfterGetMe->listen(nullptr, meChanged);
}

// Sets a column of the player, on the server and on the device, where nobody above `replaces` has
// set it.
template <class Command>
static void offer(const std::string& column, const std::string& value, Method replaces) {
  // With `replaces` at ByClient (1), a stored method of 0 or 1 gives way and ByPlayer (2) stays;
  // at NeverSet (0), just 0 gives way. An equal value is not sent again, which matters because
  // track runs after every GetMe.
  auto takes = [&](const Held<User>& user) {
    return user && user->getInt(column + "_method") <= replaces &&
           textForm(user->val(column)) != value;
  };
  if (takes(Game::Me)) Command(value, Method::ByClient);
  if (!takes(Game::DeviceMe)) return;
  auto row = Game::DeviceMe->getOrCreateDefaultRow();
  row->set(column, value);
  row->set(column + "_method", int(Method::ByClient));
}

static void offerName(const std::string& name, Method replaces = Method::ByClient) {
  constexpr int longest = 32;  // that the server takes
  // Cut before offer compares it, or a longer name would differ from its stored short form each
  // time.
  offer<ServerBase::SetName>("name", Utf8::Cut(name, longest), replaces);
}

static void offerImage(const std::string& url, Method replaces = Method::ByClient) {
  offer<ServerBase::SetImage>("image", url, replaces);
}

// Rows hold it under either spelling.
bool InformationTracker::ContactSetByPlayer(const OstrandRow& personal) {
  // ByPlayer is the highest method, so one of the two columns is enough.
  return std::max(personal.getInt("contact_info_method"), personal.getInt("contant_info_method")) ==
         ByPlayer;
}

static void offerContact(const Map& contact) {
  auto takes = [&](const Held<User>& user) {
    if (!user || InformationTracker::ContactSetByPlayer(*user->personal())) return false;
    // One differing column is enough to send all of them.
    for (auto [column, value] : contact)
      if (user->personal()->getString(column) != value.text()) return true;
    return false;
  };
  auto text = [&](const char* column) { return std::string(contact[column].text()); };
  if (takes(Game::Me))
    ServerBase::SetContactInfo(text("email"), text("first_name"), text("last_name"),
                               Method::ByClient);
  if (takes(Game::DeviceMe)) Game::DeviceMe->personal()->update(contact);
}

// From the best source that there is: network, portal, platform, or a made-up name.
void InformationTracker::track(const Options& options) {
  // A connected network ends the search, also while its answer is still awaited; the flag keeps
  // the request to one per run.
  if (PublishingEngine::AuthenticationFacebook::Connected) {
    if (!std::exchange(*_DidFacebook, true))
      Services::Get<SocialNetwork>().request("/me?fields=name,first_name,last_name,email", "GET",
                                             gotFBInfo);
    return;
  }
  const std::string onPortal = PublishingEngine::AuthenticationKongregate::UserId();
  if (!onPortal.empty()) {
    if (!std::exchange(*_DidKongregate, true))
      ServerBase::KongregatePlayerInfo(
          onPortal, [](const auto& request) { updateKongregate(request->field("data")); });
    return;
  }
  auto& games = Services::Get<PlatformGames>();
  const bool signedIn = !games.playerId().empty();
  // The flag is set just for a signed-in player. Without a sign-in this part runs again after each
  // GetMe, and NeverSet keeps it from replacing one made-up name by the next. A later sign-in can
  // still replace that name, as it offers with ByClient.
  if (signedIn && std::exchange(*_DidSocial, true)) return;
  if (options.autoSetName && signedIn) offerName(games.playerName());
  if (options.autoSetName && !signedIn) offerName(generateDefaultPlayerName(options), NeverSet);
  offerImage(Config::Address("clients/art/avatar.png"), NeverSet);
}

std::string InformationTracker::generateDefaultPlayerName(const Options& options) {
  List names(options.defaultPlayerNames.begin(), options.defaultPlayerNames.end());
  if (!SettingHelpers::settingString("default_names").empty())
    names = SettingHelpers::settingList("default_names");
  return names.empty() ? "Player"
                       : textForm(names[size_t(RandomHelpers::Random(0, int(names.size())))]);
}

void InformationTracker::gotFBInfo(const Value& result) {
  const Value &first = result["first_name"], &last = result["last_name"], &email = result["email"];
  const bool named = first.isText() && last.isText();
  if (named) {
    // Ann Lee becomes "Ann L."; an empty last name leaves "Ann".
    const auto letters = Utf8::Elements(last.text());
    offerName(textForm(first) + (letters.empty() ? "" : " " + letters.front() + "."));
  }
  if (!result["id"].isNone()) offerImage(ImageHelpers::FacebookProfilePic(textForm(result["id"])));
  // An email that is not valid holds back the first and last name as well.
  if (named && TextHelpers::isEmailValid(email.text()))
    offerContact({{"email", email}, {"first_name", first}, {"last_name", last}});
}

void InformationTracker::updateKongregate(const Value& data) {
  if (!data["username"].isText()) return;
  offerName(textForm(data["username"]));
  offerImage(std::string(data["user_vars"]["avatar_url"].text()));
}
