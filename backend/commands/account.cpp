// Name, picture, language, consent and settings of the signed-in player.
#include <algorithm>

#include "backend/Commands.h"
#include "backend/gate/Keys.h"
#include "backend/people/Inbox.h"
#include "backend/people/Spelling.h"
#include "backend/store/Ledger.h"
#include "base/Json.h"
#include "base/Utf8.h"

namespace backend {
namespace {
constexpr int Profane = -6;
constexpr int ByPlayer = 2;  // "name_method" and its like: 1 set by the client, 2 by the player

int setName(Call& call) {
  Row& me = call.mine("users");  // a refusal brings back the name that he has
  std::string name = Utf8::Trim(call.text("name"));
  size_t shortest = call.whole("method") == ByPlayer ? 4 : 1;
  if (Utf8::Length(Spelling::Visible(name)) < shortest) return Refused;
  if (call.world.profanity.in(name) || Spelling::Misleads(name)) return Profane;
  me.set("name", name).set("name_method", call["method"]);
  return Done;
}

// Everybody who sees the player fetches his picture, so it must not lie just anywhere.
// `path` is what this server makes of the address.
bool isPictureAddress(const Downloads& downloads, const std::string& url, const std::string& path) {
  constexpr std::string_view platforms[] = {"https://graph.facebook.com/"};
  if (std::ranges::any_of(platforms, [&](auto platform) { return url.starts_with(platform); }))
    return true;
  return path != url && path.ends_with(".png") && downloads.get(path);
}

int setImage(Call& call) {
  const Downloads& downloads = call.world.downloads;
  const std::string url = call.text("url"), path = downloads.path(url);
  if (!url.empty() && !isPictureAddress(downloads, url, path)) return Refused;
  call.mine("users").set("image", path).set("image_method", call["method"]);
  return Done;
}

int uploadAvatar(Call& call) {
  auto path = call.keepPicture(std::to_string(call.user), call.mine("users").text("image"));
  if (!path) return Refused;
  call.mine("users").set("image", *path).set("image_method", ByPlayer);
  return Done;
}

int setContactInfo(Call& call) {
  Row& personal = call.mine("personal");
  personal.set("email", call["email"]);
  for (auto column : {"first_name", "last_name"})  // who gives only an address keeps the name
    if (!call.text(column).empty()) personal.set(column, call[column]);
  // Clients read it under both spellings.
  personal.set("contact_info_method", call["method"]).set("contant_info_method", call["method"]);
  return Done;
}

// No portal can be asked from here: whoever signed in through it has one of the usual names until
// he chooses his own.
int portalProfile(Call& call) {
  auto known = call.world.database.run(
      "SELECT 1 FROM accounts WHERE platform = 'Kongregate' AND identity = ? AND user = ?",
      {Secret::Hash(call.text("userId")), call.user});
  const Value names = Json::ReadOrNone(call.world.tables.setting("default_names").text());
  if (known.empty() || !names.size()) return Refused;
  call.reply.set("data", Map{{"username", names.at(size_t(call.user) % names.size())}});
  return Done;
}

int setLanguage(Call& call) {
  bool developer = call.mine("users").whole("dev") > 0;
  for (auto [id, language] : call.world.tables.rows("languages")) {
    if (language["code"] == call["lang"] && (developer || language["active"].toLong() == 1)) {
      call.mine("users").set("lang", call["lang"]);
      return Done;
    }
  }
  return Refused;
}

int acceptTerms(Call& call) {
  call.mine("personal")
      .set("tos_accepted", call.world.tables.setting("tos_version").toLong().value_or(1));
  return Done;
}

int leaveTerms(Call& call) {
  call.mine("personal").set("tos_accepted", 0);
  return Done;
}

// Who has invited him hears of it when the guest has a name of his own.
void thankHost(Call& call) {
  constexpr int64_t thanks = 9;  // of "message_templates"
  const int64_t host = call.mine("personal").whole("referred_by");
  const std::string deed = "thanks to " + std::to_string(host);
  if (host && call.world.patience.allows(deed, 10, 600, double(call.now)))
    Inbox::Deliver(call.rows, host, thanks, {{"name", call.mine("users")["name"]}});
}

// Only the marks that tutorials leave may be named, not any column of the player.
int tutorialSeen(Call& call) {
  std::string mark = call.text("tutorial");
  auto plain = [](unsigned char c) { return std::isalnum(c) || c == '_' || c == '.'; };
  if (mark != "mainTutorial" && !mark.starts_with("seen_")) return Refused;
  if (!std::ranges::all_of(mark, plain) || call.mine("personal").columns().size() > 300)
    return Refused;
  if (mark == "mainTutorial" && !call.mine("personal").whole(mark)) {
    Ledger ledger(call);
    ledger.count("spells");  // he has cast his first one there, from a card that was not his own
    ledger.grant(call.world.tables.setting("tutorial_payout"));
    thankHost(call);
  }
  call.mine("personal").set(mark, 1);
  return Done;
}

int ratingState(Call& call) {
  Row& personal = call.mine("personal");
  personal.set("rating_state", call["state"]).set("rating_time", call.now);
  if (call.whole("rating") > 0) personal.set("rating", call["rating"]);
  return Done;
}

// The older way to ask: stars first, then for each store whether the player would say so there.
int rateWithStars(Call& call) {
  call.mine("users").set("rating", call["rating"]);
  return Done;
}

int keepStoreRating(Call& call) {
  constexpr std::string_view stores[] = {"GooglePlay", "AppleAppStore", "Kongregate",
                                         "FacebookCanvas"};
  if (std::ranges::find(stores, call.text("distribution")) == std::end(stores)) return Refused;
  Row& user = call.mine("users");
  Map answers = Json::ReadOrNone(user.text("rating_data")).map();
  answers.set(call.text("distribution"), Map{{"status", call["status"]}, {"wait_time", call.now}});
  user.set("rating_data", Json::Write(answers));
  return Done;
}

// Only an old one is replaced: another device of the player may have asked just before, and both
// shall know it.
int resetChatKey(Call& call) {
  constexpr int64_t oldAge = 6 * 3600;
  Row& personal = call.mine("personal");
  if (personal.whole("chat_key_time") < call.now - oldAge)
    personal.set("chat_key", Secret::Make(32)).set("chat_key_time", call.now);
  call.rows.show(personal);
  return Done;
}

// A switch of the settings.
int keep(Call& call, std::string_view field, std::string_view column) {
  call.mine("personal").set(column, call[field]);
  return Done;
}

const Commands account{
    {"SetName", {line("name", 32), whole("method", 1, 2)}, setName},
    {"SetImage", {line("url", 500), whole("method", 1, 2)}, setImage},
    {"AvatarUpload", {}, uploadAvatar},
    {"SetContactInfo",
     {line("email", 200), line("first_name", 100), line("last_name", 100), whole("method", 1, 2)},
     setContactInfo},
    {"KongregatePlayerInfo", {line("userId", 100)}, portalProfile},
    {"LangSet", {line("lang", 10)}, setLanguage},
    {"TermsAccept", {}, acceptTerms},
    {"TermsOptOut", {}, leaveTerms},
    {"VideoAdPermission",
     {flag("optedOut")},
     [](Call& call) { return keep(call, "optedOut", "targeted_ads_opted_out"); }},
    {"NotifOptStatus",
     {flag("optStatus")},
     [](Call& call) { return keep(call, "optStatus", "optout_notif"); }},
    {"NotifToggle",
     {flag("disable")},
     [](Call& call) { return keep(call, "disable", "notifs_disabled"); }},
    {"ToastsSet", {flag("auto")}, [](Call& call) { return keep(call, "auto", "enabled_toast"); }},
    {"TutorialSeen", {line("tutorial", 100)}, tutorialSeen},
    {"RatingStateUpdate", {whole("state", 1, 8), whole("rating", -1, 5)}, ratingState},
    {"PERatingMade", {whole("rating", 1, 5)}, rateWithStars},
    {"PERatingSaveStatus", {line("distribution", 30), whole("status", 1, 3)}, keepStoreRating},
    {"ChatKeyReset", {}, resetChatKey},
};
}  // namespace
}  // namespace backend
