/*
 * Builds the fields of the commands that need more than their plain arguments, and hands them to
 * send with the command's name, the callback and, for some, a mode. Constructing a command is what
 * issues it; the result comes through the callback. Some constructors put a step around send: they
 * skip it when the cloud cannot be used, leave it to sendWhenAffordable, or wrap the callback so
 * that the reply is put to use before the caller hears of it. Facts about device, language and
 * distribution are added here, so callers do not pass them.
 */
#include "server/commands/ServerBase.h"

#include "base/Dates.h"
#include "base/Json.h"
#include "core/assets/BucketTesting.h"
#include "core/assets/ImageHelpers.h"
#include "core/helpers/FormatHelpers.h"
#include "core/helpers/SettingHelpers.h"
#include "core/helpers/TextHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/LocalizationLoader.h"
#include "engine/names/ClassInfo.h"
#include "engine/system/Device.h"
#include "server/platform/NotificationWrapper.h"
#include "server/reports/ErrorReporting.h"
#include "server/start/Config.h"
#include "server/start/RunParameters.h"
#include "services/PlatformGames.h"
#include "services/Services.h"

// Support mails and tickets can be written before a player is loaded, so a missing Game::Me must
// not stop them; the name then falls back to a fixed text.
static std::string myName() { return Game::Me ? Game::Me->name() : ""; }

// --- Start and session ---

ServerBase::GetMe::GetMe(Callback callback, bool sendOstrandEvents) {
  ServerRequest::Options options;
  options.sendOstrandEvents = sendOstrandEvents;
  // Batching is switched off through the options, so this call uses the form of send that takes
  // Options, where the other commands pass a Mode or nothing.
  options.batchability = ServerRequest::Batchability::DoNotBatch;
  // The order matters: bucket testing handles the reply first, then the listeners of OnAfterGetMe
  // run, and the caller's callback comes last, so it can rely on both being done. None of these
  // steps looks at the request's code; a callback that cares about success has to check it.
  auto answered = [callback](const Held<ServerRequest>& request) {
    BucketTesting::AfterGetMe();
    OnAfterGetMe();
    if (callback) callback(request);
  };
  send(Method, {}, answered, options);
}

ServerBase::LogSession::LogSession(float latency, Callback callback) {
  // The source is taken from the launch parameters. When there is none, a default text takes its
  // place, so the field is present in every call.
  send("LogSession",
       {{"distro", Config::DistributionName()},
        {"lang", LocalizationLoader::MyLanguageCode()},
        {"b", Config::Build},
        {"latency", latency},
        {"notif", NotificationWrapper::LaunchNotifType.get()},
        {"source", RunParameters::LaunchParam("source").value_or("")}},
       std::move(callback), Mode::Batchable);
}

ServerBase::LogRunParameters::LogRunParameters(const std::string& json, Callback callback) {
  // The parameters stay one piece of JSON text in a single field; they are neither parsed nor
  // checked here.
  send("LogRunParameters", {{"runParameters", json}, {"device", Config::DistributionName()}},
       std::move(callback), Mode::Immediate);
}

ServerBase::TypesGetCachable::TypesGetCachable(const std::map<std::string, std::string>& hashes,
                                               Callback callback) {
  Map fields;
  // Each table gets a field of its own: the table "shop_items" with the hash "ab12" becomes the
  // field "shop_items_hash" with the value "ab12". An empty map sends the command without fields.
  for (const auto& [table, hash] : hashes) fields.set(table + "_hash", hash);
  send("TypesGetCachable", fields, std::move(callback), Mode::Batchable);
}

ServerBase::ErrorLog::ErrorLog(const std::string& command, int value, Map details,
                               Callback callback) {
  // The diagnosis is nested under one field, so keys in the caller's details cannot collide with
  // command and value.
  send(Method,
       {{"command", command},
        {"value", value},
        {"details", ErrorReporting::Diagnosis(std::move(details))}},
       std::move(callback));
}

ServerBase::CloudLoad::CloudLoad(Callback callback) {
  // Nothing is sent while offline. The callback still runs, before the constructor returns, and
  // gets a null request.
  if (!Device::Online) {
    if (callback) callback(nullptr);
    return;
  }
  auto answered = [callback](const Held<ServerRequest>& request) {
    Value data = ::Json::ReadOrNone(request->field("blob").text());
    // The player's data are replaced only when the request's code is 1 and the blob was read as a
    // map. Any other reply leaves them as they are, but the callback runs in both cases and has to
    // look at the code itself.
    if (request->code() == 1 && data.isMap()) Game::Me->setNativeData(data.map());
    if (callback) callback(request);
  };
  send(Method, {{"sequence", Game::Me ? Game::Me->valInt("cs_seq") : 0}}, answered,
       Mode::Batchable);
}

ServerBase::CloudSave::CloudSave(Callback callback) {
  // Both conditions are needed: saving must be enabled, and there must be a device player whose
  // data can be written. Otherwise the callback gets a null request at once.
  if (!OstrandWrite::CloudSaveEnabled() || !Game::DeviceMe) {
    if (callback) callback(nullptr);
    return;
  }
  // The data are written to JSON and compressed now, so what the player changes after this call is
  // not part of this save.
  send(Method,
       {{"sequence", Game::DeviceMe->getInt("cloud_save_sequence")},
        {"blob", TextHelpers::CompressString(::Json::Write(Game::DeviceMe->nativeData()))},
        {"time", Dates::Utc(FormatHelpers::UnixSystemTime())}},
       std::move(callback), Mode::Batchable);
}

// --- Account ---

ServerBase::SetContactInfo::SetContactInfo(const std::string& email, const std::string& firstName,
                                           const std::string& lastName, int method,
                                           Callback callback) {
  send("SetContactInfo",
       {{"email", email},
        {"first_name", firstName},
        {"last_name", lastName},
        {"language", LocalizationLoader::MyLanguageCode()},
        {"method", method}},
       std::move(callback));
}

ServerBase::SendSupportEmail::SendSupportEmail(const std::string& title, const std::string& type,
                                               const std::string& message,
                                               const std::string& replyEmail, Callback callback) {
  // The platform field holds the hardware name here, while SupportTicketCreate puts the
  // distribution name under the same key. Keep that in mind before sharing code between the two.
  send("SendSupportEmail",
       {{"title", title},
        {"type", type},
        {"message", message},
        {"replyEmail", replyEmail},
        {"name", myName()},
        {"platform", Config::HardwareName()},
        {"device", Device::Model()},
        {"version", Config::FullVersion()}},
       std::move(callback));
}

ServerBase::SupportTicketCreate::SupportTicketCreate(const std::string& issueId,
                                                     const std::string& subject,
                                                     const std::string& message,
                                                     const std::string& replyEmail, int reportedId,
                                                     Callback callback) {
  send("SupportTicketCreate",
       {{"supportCategoryTypeId", issueId},
        {"subject", subject},
        {"message", message},
        {"replyEmail", replyEmail},
        {"name", myName()},
        {"platform", Config::DistributionName()},
        {"device", Device::Model()},
        {"version", Config::FullVersion()},
        {"operatingSystem", Device::System()},
        {"reportedId", reportedId}},
       std::move(callback));
}

// --- Clubs ---

ServerBase::AllianceCreate::AllianceCreate(const std::string& name, int joinRules,
                                           const std::string& news, const std::string& description,
                                           Callback callback, bool checkAfford) {
  Map fields{
      {"name", name}, {"joinRules", joinRules}, {"news", news}, {"description", description}};
  // The price comes from the settings, not from a table as in ShopBuy. The lambda holds its own
  // copies of the fields and the callback, because sendWhenAffordable decides whether and when it
  // runs.
  sendWhenAffordable(SettingHelpers::settingOML("alliance_create_cost_ml"), checkAfford,
                     [=] { send("AllianceCreate", fields, callback); });
}

ServerBase::AllianceInvite::AllianceInvite(const User& who, Callback callback) {
  send("AllianceInvite", {{"whoId", who.id()}}, std::move(callback));
}

// --- Friends, referrals, gifts ---

static void preloadPicture(const Value& userId) {
  // A reply whose userid is none names no player, so there is no picture to load.
  if (userId.isNone()) return;
  auto user = OstrandAuthorityServer::Singleton().get<User>(userId);
  RemoteImageLoader::Preload(ImageHelpers::imageURL(user.get()));
}

ServerBase::GetPlayerCard::GetPlayerCard(const std::string& userId, int isFacebook,
                                         Callback callback, bool preloadImage) {
  auto answered = [callback, preloadImage](const Held<ServerRequest>& request) {
    // The picture is looked up by the userid in the reply, not by the argument, which may be an id
    // of the social network. Loading starts before the callback, so it is already under way when
    // the caller shows the card.
    if (preloadImage) preloadPicture(request->field("userid"));
    if (callback) callback(request);
  };
  send("GetPlayerCard", {{"userId", userId}, {"isFacebook", isFacebook}}, answered);
}

ServerBase::ReferralAttribution::ReferralAttribution(
    const std::optional<std::string>& referredUserId, Callback callback) {
  Map fields{{"model", Device::Model()},
             {"name", Device::Name()},
             {"type", Device::Type()},
             {"os", Device::System()}};
  // Without a referring player the field is left out altogether, not sent with a placeholder; the
  // device fields go out either way.
  if (referredUserId) fields.set("userid", *referredUserId);
  send("ReferralAttribution", fields, std::move(callback));
}

ServerBase::GiftingSendAmount::GiftingSendAmount(int giftingType, int recipient, int amount,
                                                 Callback callback, const std::string& rowKey,
                                                 bool isSpare) {
  Map fields{{"giftingType", giftingType},
             {"recipient", recipient},
             {"amount", amount},
             {"rowKey", rowKey}};
  // The field is present with 1 for a spare gift and absent otherwise; it is never sent as 0.
  if (isSpare) fields.set("spare", 1);
  send("GiftingSendAmount", fields, std::move(callback));
}

ServerBase::TelegramSend::TelegramSend(int telegramType, int telegramCardType,
                                       const std::vector<Held<User>>& who,
                                       const std::string& message, Callback callback) {
  List ids;
  // The ids keep the order of the players, and a player listed twice is sent twice. Every entry
  // must hold a user, since each is dereferenced here.
  for (const auto& user : who) ids.push_back(user->id());
  send("TelegramSend",
       {{"telegramType", telegramType},
        {"telegramCardType", telegramCardType},
        {"who", ids},
        {"message", message}},
       std::move(callback));
}

ServerBase::PELeaderboardsTop::PELeaderboardsTop(int boardType, int limit, Callback callback,
                                                 bool sendObjectRecords) {
  send("PELeaderboardsTop",
       {{"boardType", boardType}, {"limit", limit}, {"sendObjectRecords", sendObjectRecords}},
       std::move(callback));
}

// --- Shop, purchases, currencies, the market ---

static Held<OstrandML> costOf(std::string_view table, int id) {
  // The cost is a column of the item's row: costOf("shop_items", 7) reads "cost" from row 7. An
  // unknown id gives a null cost, which goes on to sendWhenAffordable as it is.
  auto row = TypeSelect::Select(table, id);
  return row ? row->getOML("cost") : nullptr;
}

ServerBase::ShopBuy::ShopBuy(int id, Callback callback, bool checkAfford,
                             std::function<void()> fail) {
  // Only the callback is copied into the sending step; fail goes to sendWhenAffordable separately
  // and is not used once the command is sent from here.
  sendWhenAffordable(
      costOf("shop_items", id), checkAfford,
      [=] {
        send("ShopBuy", {{"id", id}}, callback);
      },
      std::move(fail));
}

ServerBase::ChanceDrop::ChanceDrop(int chanceDropType, Callback callback, bool checkAfford) {
  // One id serves twice: it finds the price in chance_drop_groups and travels as chanceDropGroup.
  sendWhenAffordable(costOf("chance_drop_groups", chanceDropType), checkAfford, [=] {
    send("ChanceDrop", {{"chanceDropGroup", chanceDropType}}, callback);
  });
}

ServerBase::IAPProcess::IAPProcess(const std::string& payload, int typeId, int salePackageId,
                                   Callback callback, Map purchaseData) {
  // The map is a copy owned by this call, so the caller's own map is not changed. The names
  // payload, typeId, distro, saleId and logOnly belong to the command; purchase data should not
  // use them for anything else.
  purchaseData.set("payload", payload);
  purchaseData.set("typeId", typeId);
  purchaseData.set("distro", Config::DistributionName());
  purchaseData.set("saleId", salePackageId);
  purchaseData.set("logOnly", false);
  // Alone keeps the purchase out of a batch with other commands, unlike IAPRestore, which uses the
  // default mode.
  send("IAPProcess", purchaseData, std::move(callback), Mode::Alone);
}

ServerBase::IAPRestore::IAPRestore(const std::string& payload, int typeId, Callback callback) {
  send("IAPRestore",
       {{"payload", payload},
        {"typeId", typeId},
        {"distro", Config::DistributionName()},
        {"logOnly", false}},
       std::move(callback));
}

ServerBase::CurrencyTopUp::CurrencyTopUp(const std::map<int, int>& amounts, Callback callback) {
  Map texts;
  // Both sides become text, the currency because it serves as a key: 250 of currency 3 travels as
  // "3" with the value "250".
  for (auto [currency, amount] : amounts)
    texts.set(std::to_string(currency), std::to_string(amount));
  send("CurrencyTopUp", {{"map", texts}}, std::move(callback));
}

ServerBase::CommodityMarketListRow::CommodityMarketListRow(
    int typeId, int price, const std::vector<Held<OstrandRow>>& toSell, Callback callback) {
  std::vector<std::string> ids;
  // The ids are read from the rows and then joined into one text, not sent as a list as in
  // TelegramSend. Every row must be non-null.
  for (const auto& row : toSell) ids.push_back(row->getString("id"));
  send("CommodityMarketListRow",
       {{"price", price}, {"commodityMarketType", typeId}, {"rowKeys", join(ids)}},
       std::move(callback));
}

// --- Live events ---

ServerBase::EventLeaders::EventLeaders(int eventId, Callback callback, int offset, int amount,
                                       bool sendObjects, bool friendsOnly) {
  send("EventLeaders",
       {{"friendsOnly", friendsOnly},
        {"sendObjects", sendObjects},
        {"eventId", eventId},
        {"offset", offset},
        {"amount", amount}},
       std::move(callback));
}

ServerBase::EventLeadersByType::EventLeadersByType(int eventType, Callback callback, int offset,
                                                   int amount, bool sendObjects, bool friendsOnly) {
  // The command sent is EventLeaders, not a name of its own. The type travels in eventId, and
  // byType marks it as such; the plain EventLeaders leaves byType out.
  send("EventLeaders",
       {{"friendsOnly", friendsOnly},
        {"sendObjects", sendObjects},
        {"eventId", eventType},
        {"byType", true},
        {"offset", offset},
        {"amount", amount}},
       std::move(callback));
}

ServerBase::EventTierInfo::EventTierInfo(int eventId, bool includeFriendData, Callback callback) {
  send("EventTierInfo",
       {{"idIsType", false}, {"eventId", eventId}, {"includeFriendData", includeFriendData}},
       std::move(callback));
}

ServerBase::EventTierInfoByType::EventTierInfoByType(int eventTypeId, bool includeFriendData,
                                                     Callback callback) {
  // As with the leaders, both variants share one command and the eventId field. Here idIsType is
  // sent in either case, true or false, so the two must keep opposite values.
  send("EventTierInfo",
       {{"idIsType", true}, {"eventId", eventTypeId}, {"includeFriendData", includeFriendData}},
       std::move(callback));
}

// --- Achievements, advertisements, workers ---

static void reportToPlatform(int achievementId) {
  using Distribution = PublishingEngine::DistributionPlatform;
  auto achievement = TypeSelect::Select("achievements", achievementId);
  bool isApple = Config::DistributionPlatform() == Distribution::AppleAppStore;
  // Only the App Store and Google Play are told of achievements, and only when the id has a row in
  // the table. On other distributions this does nothing, and the claim itself still goes to the
  // server.
  if (!achievement || (!isApple && Config::DistributionPlatform() != Distribution::GooglePlay))
    return;
  // Each platform has its own column: appstore_id on Apple, gpgs_id on Google Play. An achievement
  // without an id in that column is not reported.
  const Value& id = (*achievement)[isApple ? "appstore_id" : "gpgs_id"];
  if (!id.text().empty()) Services::Get<PlatformGames>().achievement(std::string(id.text()), 100);
}

ServerBase::AchievementClaim::AchievementClaim(int achievementId, Callback callback) {
  // The platform is told first, without waiting for the server's answer to the claim.
  reportToPlatform(achievementId);
  send("AchievementClaim", {{"typeId", achievementId}}, std::move(callback));
}

ServerBase::VideoAdWatched::VideoAdWatched(int placementId, Callback callback, Map watchData) {
  // Added to the call's own copy of the watch data, so placementId is a reserved name there.
  watchData.set("placementId", placementId);
  send("VideoAdWatched", watchData, std::move(callback));
}

ServerBase::VideoAdViewLog::VideoAdViewLog(const std::string& provider, Callback callback) {
  send("VideoAdViewLog", {{"provider", provider}, {"distro", Config::DistributionName()}},
       std::move(callback), Mode::Batchable);
}

ServerBase::WorkerBegin::WorkerBegin(Reference reference, int whichId,
                                     const std::string& targetRowKey, Callback callback) {
  // The choice travels as text. Whatever is not Any is sent as "Specific", so a further enumerator
  // would need its own case here.
  send("WorkerBegin",
       {{"reference", reference == Reference::Any ? "Any" : "Specific"},
        {"whichId", whichId},
        {"targetRowKey", targetRowKey}},
       std::move(callback));
}
