/*
 * Lists the general commands of the game server as types, where constructing one issues the
 * command. Those with plain fields are aliases of the forms inherited from CommandForms, such as
 * Queued, Batchable, Immediate, Alone and Upload, which take the command's name and its typed
 * fields as template arguments. Those that gather extra data, check a price or use the reply
 * themselves are structs whose constructors are defined in the source file. Nearly all of these
 * accept an optional callback, through which the caller learns of the answer. OnAfterGetMe is the
 * one piece of state shared here.
 */
#pragma once
#include <map>
#include <optional>

#include "server/commands/CommandForms.h"

// The commands that the game server knows; those of matches, spells and the club board are in
// Server. What the fields are is said by their names, what a command changes arrives as rows.
class ServerBase : public CommandForms {
 public:
  // Shared by the whole program and raised for a GetMe from any source, also one that a template
  // sends by name. Listeners get no arguments: they learn that the reply has come, not what it
  // says or whether it succeeded.
  static inline Global<Event<>> OnAfterGetMe;  // after every GetMe, before its callback

  // --- Start and session ---

  struct GetMe : ServerCommand {
    // Used twice: as the command's name towards the server and, through addCommands, as the second
    // half of the name "ServerBase::GetMe" that templates use. A change here changes both.
    static constexpr const char* Method = "GetMe";
    // The callback comes first and the rest has a default, which is what lets describeCommand
    // build the command from a callback alone. Keep it so if parameters are added.
    explicit GetMe(Callback callback = {}, bool sendOstrandEvents = true);
  };
  struct LogSession : ServerCommand {
    // The latency is sent as given, without conversion; language, build, distribution and the way
    // the game was launched are added by the constructor.
    explicit LogSession(float latency, Callback callback = {});
  };
  struct LogRunParameters : ServerCommand {
    // Expects JSON that is already written out as text. It is sent in the Immediate mode, unlike
    // LogSession, which can share a batch.
    explicit LogRunParameters(const std::string& json, Callback callback = {});
  };
  struct TypesGetCachable : ServerCommand {
    // Keyed by table name, with the hash of each table as the value. The map is read during the
    // call and need not outlive it.
    explicit TypesGetCachable(const std::map<std::string, std::string>& hashes,
                              Callback callback = {});
  };
  // Adds to the details what helps to understand an error: screen, device, recent log lines.
  struct ErrorLog : ServerCommand {
    static constexpr const char* Method = "ErrorLog";
    // Needs a command and a value, so although it has a Method it cannot join the commands that
    // templates send by name. The details are taken by value and can be moved in.
    ErrorLog(const std::string& command, int value, Map details = {}, Callback callback = {});
  };
  // Without a connection, and when saving is off, these call back at once with no request.
  struct CloudLoad : ServerCommand {
    static constexpr const char* Method = "CloudLoad";
    // The callback must test the request for null before reading it, as it gets null when the
    // device is offline. After a successful load it runs once the player's data have been
    // replaced, so it can read the new ones.
    explicit CloudLoad(Callback callback = {});
  };
  struct CloudSave : ServerCommand {
    static constexpr const char* Method = "CloudSave";
    // Here, too, the callback may get a null request: when saving is off or there is no device
    // player. The constructor itself does not ask whether the device is online, as CloudLoad does.
    explicit CloudSave(Callback callback = {});
  };
  using EmptyRequest = Queued<"EmptyRequest">;  // so that the event log finds one to travel with
  using Null = Queued<"Null">;
  using LogAdvertisingId = Batchable<"LogAdvertisingId", Text<"adId">>;
  using InstallAttributionMap = Queued<"InstallAttributionMap", Text<"attributionId">>;
  using ClearCache = Queued<"ClearCache", Text<"version">>;
  using TypesRequest = Batchable<"TypesRequest", Text<"table">, Int<"typeId">>;
  using FetchObject = Queued<"FetchObject", Text<"id">, Text<"type">>;
  using OstrandBank = Queued<"OstrandBank", Text<"bank">>;
  using LangSet = Batchable<"LangSet", Text<"lang">>;
  using LocalizationTranslations =
      Queued<"LocalizationTranslations", Text<"language">, Text<"hash">>;
  using BucketTestingUpdate = Queued<"BucketTestingUpdate", Joined<"data">>;
  using AssetBundleInvoked = Queued<"AssetBundleInvoked", Int<"assetBundleInvocationType">>;
  using AssetBundleInvokerExpired = Queued<"AssetBundleInvokerExpired">;

  // --- Account ---

  struct SetContactInfo : ServerCommand {
    // The first three parameters are all texts, so the compiler does not notice when they are
    // swapped. The language is not a parameter; the current one is added.
    SetContactInfo(const std::string& email, const std::string& firstName,
                   const std::string& lastName, int method, Callback callback = {});
  };
  struct SendSupportEmail : ServerCommand {
    // Player name, hardware, device model and game version are added by the constructor, so the
    // message need not contain them. Four texts in a row make the order of the arguments worth
    // checking.
    SendSupportEmail(const std::string& title, const std::string& type, const std::string& message,
                     const std::string& replyEmail, Callback callback = {});
  };
  struct SupportTicketCreate : ServerCommand {
    // The issueId travels as supportCategoryTypeId. The reportedId has no default and is sent with
    // every ticket, also when the ticket is not about another player. Compared with
    // SendSupportEmail, the operating system is added.
    SupportTicketCreate(const std::string& issueId, const std::string& subject,
                        const std::string& message, const std::string& replyEmail, int reportedId,
                        Callback callback = {});
  };
  using ContentAlarm = Queued<"ContentAlarm", Int<"contentAlarmType">>;
  using SetName = Queued<"SetName", Text<"name">, Int<"method">>;
  using SetImage = Queued<"SetImage", Text<"url">, Int<"method">>;
  using AvatarUpload = Upload<"AvatarUpload">;
  using ToastsSet = Queued<"ToastsSet", Int<"auto">>;
  using TermsAccept = Queued<"TermsAccept">;
  using TermsOptOut = Queued<"TermsOptOut">;
  using TermsPrompted = Queued<"TermsPrompted">;
  using VideoAdPermission = Queued<"VideoAdPermission", Bool<"optedOut">>;
  using NotifOptStatus = Queued<"NotifOptStatus", Int<"optStatus">>;
  using NotifToggle = Batchable<"NotifToggle", Bool<"disable">>;
  using NotifSchedule =
      Immediate<"NotifSchedule", Int<"notifTypeId">, Int<"sendTime">, Json<"params">>;
  using NotifUnschedule = Immediate<"NotifUnschedule", Text<"notifId">>;
  using TutorialSeen = Queued<"TutorialSeen", Text<"tutorial">>;
  using TutorialStep = Immediate<"TutorialStep", Text<"tutorial">, Int<"step">, Int<"variant">>;
  using RatingStateUpdate = Queued<"RatingStateUpdate", Int<"state">, Int<"rating">>;
  using ChatKeyReset = Queued<"ChatKeyReset">;
  using KongregatePlayerInfo = Queued<"KongregatePlayerInfo", Text<"userId">>;
  using EmailGameLink = Queued<"EmailGameLink", Text<"email">>;

  // --- Clubs, which the server calls alliances ---

  struct AllianceCreate : ServerCommand {
    // The command is sent from within sendWhenAffordable, which gets the price and checkAfford.
    // The callback belongs to the sent command only, and there is no parameter for a step on
    // failure as ShopBuy has.
    AllianceCreate(const std::string& name, int joinRules, const std::string& news,
                   const std::string& description, Callback callback = {}, bool checkAfford = true);
  };
  struct AllianceInvite : ServerCommand {
    // Only the user's id is read, during the call.
    explicit AllianceInvite(const User& who, Callback callback = {});
  };
  using AllianceUpdateInfo = Queued<"AllianceUpdateInfo", Text<"name">, Text<"description">,
                                    Text<"descriptionPrivate">, Int<"joinRules">>;
  using AllianceAvatarSet = Queued<"AllianceAvatarSet", Int<"allianceAvatarType">>;
  using AllianceAvatarUpload = Upload<"AllianceAvatarUpload">;
  using AllianceInviteAccept = Queued<"AllianceInviteAccept", Int<"messageId">>;
  using AllianceJoin = Queued<"AllianceJoin", Int<"allianceId">, Text<"passcode">>;
  using AllianceLeave = Queued<"AllianceLeave">;
  using AllianceKick = Queued<"AllianceKick", Int<"userid">>;
  using AllianceKickAuto = Queued<"AllianceKickAuto", Texts<"userIds">>;
  // The player's own rank may be the price when that is full.
  using AllianceSetRank =
      Queued<"AllianceSetRank", Int<"userid">, Int<"allianceRank">, Bool<"keepsRank">>;
  using AllianceFillMinRanks = Queued<"AllianceFillMinRanks">;
  using AllianceIdleDemote = Queued<"AllianceIdleDemote">;
  using AllianceTimedAutoPromote = Queued<"AllianceTimedAutoPromote">;
  using AlliancePasscodeReset = Queued<"AlliancePasscodeReset">;
  using AllianceQuickView = Queued<"AllianceQuickView", Text<"allianceId">>;
  using AllianceSearch = Queued<"AllianceSearch", Text<"query">>;
  using AllianceSeenNews = Queued<"AllianceSeenNews">;
  using AllianceSync = Queued<"AllianceSync">;
  using AllianceCheckUpdate = Queued<"AllianceCheckUpdate">;

  // --- Friends, messages, reports ---

  // isFacebook 1: the id is that of the social network. May start to load the player's picture.
  struct GetPlayerCard : ServerCommand {
    // The id is a text because it may come from the social network. The picture is not loaded
    // unless asked for, which suits callers that want only the data.
    GetPlayerCard(const std::string& userId, int isFacebook, Callback callback = {},
                  bool preloadImage = false);
  };
  using FriendListSync = Queued<"FriendListSync">;
  using FriendListAsk = Queued<"FriendListAsk", Text<"userId">>;
  using FriendListReply = Queued<"FriendListReply", Text<"userId">, Int<"acceptValue">>;
  using FriendListCancelRequest = Queued<"FriendListCancelRequest", Text<"userId">>;
  using FriendListUnfriend = Queued<"FriendListUnfriend", Text<"userId">>;
  using FriendListBlock = Queued<"FriendListBlock", Text<"userId">>;
  using FriendListUnblock = Queued<"FriendListUnblock", Text<"userId">>;
  using MessagesSync = Queued<"MessagesSync">;
  using MessagesRead = Queued<"MessagesRead", Int<"folderId">>;
  using MessageCompose = Queued<"MessageCompose", Text<"userId">, Text<"message">, Int<"replyTo">>;
  using MessageDelete = Queued<"MessageDelete", Int<"messageId">>;
  using MessageOpenAttachment = Queued<"MessageOpenAttachment", Int<"messageId">>;
  using MessageReport =
      Queued<"MessageReport", Int<"messageId">, Text<"gameName">, Text<"messageReason">>;
  using UserReport =
      Queued<"UserReport", Text<"otherUser">, Text<"gameName">, Text<"messageReason">>;
  using UserSearch = Queued<"UserSearch", Text<"query">, Int<"results">>;

  // --- Referrals, gifts, the social network, leaderboards ---

  struct ReferralAttribution : ServerCommand {
    // Pass std::nullopt when no player made the referral; the command is then sent with the
    // device's data alone. The parameter has no default, so callers have to decide.
    explicit ReferralAttribution(const std::optional<std::string>& referredUserId,
                                 Callback callback = {});
  };
  // Sends an amount of something, whereas GiftingSendRow names the single rows to give. The
  // callback stands before rowKey and isSpare, so a caller that sets those must pass a callback
  // too, if only an empty one.
  struct GiftingSendAmount : ServerCommand {
    // The server keeps the last one when it was meant to be spare.
    GiftingSendAmount(int giftingType, int recipient, int amount, Callback callback = {},
                      const std::string& rowKey = "", bool isSpare = false);
  };
  struct TelegramSend : ServerCommand {
    // The list may be empty, but must not contain null entries, because the id of each user is
    // read during the call.
    TelegramSend(int telegramType, int telegramCardType, const std::vector<Held<User>>& who,
                 const std::string& message, Callback callback = {});
  };
  struct PELeaderboardsTop : ServerCommand {
    // The field sendObjectRecords is sent in every call, false by default, so the server is told
    // the choice explicitly.
    PELeaderboardsTop(int boardType, int limit, Callback callback = {},
                      bool sendObjectRecords = false);
  };
  using AttributionReferralCheck = Queued<"AttributionReferralCheck">;
  using ReferralCreateLink = Queued<"ReferralCreateLink">;
  using ReferralNames = Queued<"ReferralNames">;
  using ReferralRewardReached = Queued<"ReferralRewardReached", Int<"referralRewardType">>;
  using ReferralRewardClaim =
      Queued<"ReferralRewardClaim", Int<"referredUserId">, Int<"referralRewardType">>;
  using ReferralScan = Queued<"ReferralScan">;
  using ReferralSet = Queued<"ReferralSet", Int<"who">>;
  using GiftingSendRow =
      Queued<"GiftingSendRow", Int<"giftingType">, Int<"recipient">, Texts<"rowKeys">>;
  using TelegramOpen = Queued<"TelegramOpen", Int<"telegramId">>;
  using TelegramGiveaway = Queued<"TelegramGiveaway", Int<"telegramId">>;
  using TelegramFreebie = Queued<"TelegramFreebie", Int<"freebieType">>;
  using FacebookGiftSent = Queued<"FacebookGiftSent", Joined<"who">>;
  using FacebookGiftAccept = Alone<"FacebookGiftAccept", Text<"requestId">>;
  using FacebookGiftExclude = Queued<"FacebookGiftExclude">;
  using LeaderboardsFriends = Queued<"LeaderboardsFriends", Int<"boardType">>;
  using LeaderboardsWindow =
      Queued<"LeaderboardsWindow", Int<"boardType">, Int<"limit">, Int<"windowSize">>;

  // --- Shop, purchases, currencies ---

  struct ShopBuy : ServerCommand {
    // Here id is a row of the table shop_items, which also supplies the price. The callback is
    // tied to the command once it is sent, while fail is passed to sendWhenAffordable; a caller
    // that must react in both cases has to give both.
    explicit ShopBuy(int id, Callback callback = {}, bool checkAfford = true,
                     std::function<void()> fail = {});
  };
  // The purchase data travel as further fields.
  struct IAPProcess : ServerCommand {
    // Extra entries in purchaseData must not use the names of the command's own fields, which are
    // set afterwards. The salePackageId travels as saleId.
    IAPProcess(const std::string& payload, int typeId, int salePackageId, Callback callback = {},
               Map purchaseData = {});
  };
  struct IAPRestore : ServerCommand {
    // Takes neither a sale package nor further purchase data, so a restored purchase is described
    // by its payload, type and distribution alone.
    IAPRestore(const std::string& payload, int typeId, Callback callback = {});
  };
  // Each currency can occur only once, since the map's keys are unique; a caller with several
  // amounts of one currency has to add them up first.
  struct CurrencyTopUp : ServerCommand {
    // By currency.
    explicit CurrencyTopUp(const std::map<int, int>& amounts, Callback callback = {});
  };
  struct ChanceDrop : ServerCommand {
    // The argument is the id of a row in chance_drop_groups, where the price is found. As with
    // AllianceCreate, there is no parameter for a step on failure.
    explicit ChanceDrop(int chanceDropType, Callback callback = {}, bool checkAfford = true);
  };
  using IAPShopBuy = Queued<"ShopIAPRedeem", Int<"shopId">>;
  using SalePackagesGet = Queued<"SalePackagesGet">;
  using SalePackagesRecover = Queued<"SalePackagesRecover">;
  using SalePackageBuy = Queued<"SalePackageBuy", Int<"salePackageId">>;
  using SalePackageClaim = Alone<"SalePackageClaim", Int<"salePackageId">>;
  using SalesOpen = Queued<"SalesOpen", Bool<"afterGame">>;
  using CurrencySync = Queued<"CurrencySync">;
  using BonusCode = Queued<"BonusCode", Text<"code">>;

  // --- Collections and the market ---

  struct CommodityMarketListRow : ServerCommand {
    // One price goes with the whole list of rows. The rows are identified by their "id" column,
    // read during the call, so none may be null. To offer a number of items without naming rows
    // there is CommodityMarketListAmount.
    CommodityMarketListRow(int typeId, int price, const std::vector<Held<OstrandRow>>& toSell,
                           Callback callback = {});
  };
  using CollectionComplete = Queued<"CollectionComplete", Int<"collectionType">>;
  using CollectionConvert = Queued<"CollectionConvert", Int<"collectionConversionType">>;
  using CollectionGroupClaim = Queued<"CollectionGroupClaim", Int<"collectionGroupType">>;
  using CollectionItemScrap = Queued<"CollectionItemScrap", Int<"eventType">>;
  using CommodityMarketGet = Queued<"CommodityMarketGet">;
  using CommodityMarketGetFor = Queued<"CommodityMarketGetFor", Int<"commodityMarketType">>;
  using CommodityMarketListings = Queued<"CommodityMarketListings">;
  using CommodityMarketListAmount =
      Queued<"CommodityMarketListAmount", Int<"commodityMarketType">, Int<"price">, Int<"amount">>;
  using CommodityMarketDelist = Queued<"CommodityMarketDelist", Int<"marketId">, Int<"amount">>;
  using CommodityMarketBuy =
      Queued<"CommodityMarketBuy", Int<"typeId">, Int<"amount">, Int<"price">>;

  // --- Live events and tournaments ---

  struct EventLeaders : ServerCommand {
    // Nothing has a default, not even the callback, though an empty one can be passed. Two
    // integers and then two flags follow it, and swapped ones still compile: sendObjects comes
    // before friendsOnly here, but in the fields it is the other way round.
    EventLeaders(int eventId, Callback callback, int offset, int amount, bool sendObjects,
                 bool friendsOnly);
  };
  struct EventLeadersByType : ServerCommand {
    // Has the same parameter types as EventLeaders, so the two could not be overloads of one
    // constructor. The name of the type alone says whether the first number is an event or an
    // event type; passing the wrong one still compiles.
    EventLeadersByType(int eventType, Callback callback, int offset, int amount, bool sendObjects,
                       bool friendsOnly);
  };
  struct EventTierInfo : ServerCommand {
    // For the id of one particular event; the type variant below takes the same kinds of
    // arguments, so only the name keeps them apart.
    EventTierInfo(int eventId, bool includeFriendData, Callback callback = {});
  };
  struct EventTierInfoByType : ServerCommand {
    EventTierInfoByType(int eventTypeId, bool includeFriendData, Callback callback = {});
  };
  using EventSync = Queued<"EventSync">;
  using EventJoin = Queued<"EventJoin", Int<"eventId">>;
  using EventScoreUpdate = Queued<"EventScoreUpdate", Int<"eventId">>;
  using EventAnimatedLeaderboard =
      Queued<"EventAnimatedLeaderboard", Int<"eventType">, Float<"pointsEarned">>;
  using EventScoreBoard = Queued<"EventScoreBoard", Int<"eventType">>;
  using EventGetRank = Queued<"EventGetRank">;
  using EventAllianceContributions = Queued<"EventAllianceContributions">;
  using SumGlobalEventDelta = Queued<"SumGlobalEventDelta", Int<"eventType">>;
  using RoomTournamentInfo = Queued<"RoomTournamentInfo", Int<"event_type">>;

  // --- Missions, achievements, bonuses ---

  struct AchievementClaim : ServerCommand {  // tells the platform's game service, too
    // The report to the platform happens during construction, so building this command has an
    // effect outside the game server as well. It is skipped when the achievement has no row or no
    // id for the platform.
    explicit AchievementClaim(int achievementId, Callback callback = {});
  };
  using MissionSync = Queued<"MissionSync">;
  using MissionClaim = Queued<"MissionClaim", Int<"missionType">>;
  using AchievementToasted = Queued<"AchievementToasted", Int<"typeId">>;
  using PlayerMilestone = Queued<"PlayerMilestone">;
  using RewardMilestoneClaim =
      Queued<"RewardMilestoneClaim", Int<"rewardMilestoneType">, Int<"claimTarget">>;
  using VipLevelUp = Queued<"VipLevelUp">;
  using DailyLoginBonusClaim = Queued<"DailyLoginBonusClaim">;
  using ClaimMobileBonus = Queued<"ClaimMobileBonus">;
  using IOSNotifBonus = Queued<"IOSNotifBonus">;

  // --- Advertisements and workers ---

  struct VideoAdWatched : ServerCommand {  // the watch data travel as further fields
    // The watch data are taken by value and may be left out; the placement is then the only field.
    explicit VideoAdWatched(int placementId, Callback callback = {}, Map watchData = {});
  };
  struct VideoAdViewLog : ServerCommand {
    // The distribution is added to the provider. The entry can share a batch with other commands.
    explicit VideoAdViewLog(const std::string& provider, Callback callback = {});
  };
  struct WorkerBegin : ServerCommand {
    // Sent as the words "Any" and "Specific", not as numbers, so the order of the enumerators has
    // no effect on what the server receives.
    enum class Reference { Any, Specific };
    // Both whichId and targetRowKey are sent for Any as well as for Specific, so they need a value
    // in either case.
    WorkerBegin(Reference reference, int whichId, const std::string& targetRowKey,
                Callback callback = {});
  };
  using VideoAdPlayed = Queued<"VideoAdPlayed", Int<"placementId">>;
  using VideoAdReward = Queued<"VideoAdReward", Int<"placementId">>;
  using WorkerComplete = Queued<"WorkerComplete", Int<"workerId">>;
};
