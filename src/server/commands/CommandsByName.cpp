/*
 * Makes server commands available to templates under names such as "ServerBase::GetMe". A constant
 * at namespace scope starts this while static data is initialised, so no other code has to call in
 * here. For each command type, addCommands joins the holder and the command's Method into a name
 * and registers describeCommand under it, which adds a constructor that sends the command.
 */
#include "engine/names/ClassInfo.h"
#include "server/commands/Server.h"

// Action steps of templates send commands by name, those that need nothing but the callback.
template <class Command>
static void describeCommand(ClassInfo& info) {
  // The answer can come after this call has returned, so the inner lambda keeps its own copy of
  // the Action, not the pointer into the arguments. With no arguments, or a first one without an
  // action, the copy is empty and is not called.
  auto send = [](Object*, const List& arguments) {
    const Action* callback = arguments.empty() ? nullptr : arguments.front().action();
    Command([answered = callback ? *callback : Action()](const auto&) {
      if (answered) answered();
    });
    return std::optional(Value());
  };
  info.constructors.push_back({std::string(info.simpleName()), nullptr, {}, send});
}

template <class... Commands>
static bool addCommands(const std::string& holder) {
  (Registry::add(holder + "::" + Commands::Method, &Object::Info(), describeCommand<Commands>),
   ...);
  return true;
}

// A command fits in these lists only if it can be built from a callback alone, because
// describeCommand passes nothing else. The second list is reached because addCommands returns
// true.
static const bool known =
    addCommands<
        ServerBase::GetMe, ServerBase::CloudLoad, ServerBase::CloudSave, ServerBase::EmptyRequest,
        ServerBase::Null, ServerBase::AssetBundleInvokerExpired, ServerBase::TermsAccept,
        ServerBase::TermsOptOut, ServerBase::TermsPrompted, ServerBase::ChatKeyReset,
        ServerBase::AllianceLeave, ServerBase::AllianceFillMinRanks, ServerBase::AllianceIdleDemote,
        ServerBase::AllianceTimedAutoPromote, ServerBase::AlliancePasscodeReset,
        ServerBase::AllianceSeenNews, ServerBase::AllianceSync, ServerBase::AllianceCheckUpdate,
        ServerBase::FriendListSync, ServerBase::MessagesSync, ServerBase::AttributionReferralCheck,
        ServerBase::ReferralCreateLink, ServerBase::ReferralNames, ServerBase::ReferralScan,
        ServerBase::FacebookGiftExclude, ServerBase::SalePackagesGet,
        ServerBase::SalePackagesRecover, ServerBase::CurrencySync, ServerBase::CommodityMarketGet,
        ServerBase::CommodityMarketListings, ServerBase::EventSync, ServerBase::EventGetRank,
        ServerBase::EventAllianceContributions, ServerBase::MissionSync,
        ServerBase::PlayerMilestone, ServerBase::VipLevelUp, ServerBase::DailyLoginBonusClaim,
        ServerBase::ClaimMobileBonus, ServerBase::IOSNotifBonus>("ServerBase") &&
    addCommands<Server::GameInspire, Server::StatsReportSocketNC, Server::TournamentPointsDoubled,
                Server::WingiftTutorial, Server::LobbyRecentOpponents, Server::SpellReplace,
                Server::SpellConvertAll, Server::SpellCurrencyConvert, Server::ClubInfo,
                Server::ClubTileConvert, Server::ClubInspireUnlock, Server::ClubLeaders,
                Server::ClubReset, Server::EventsConvertPoints, Server::FreebiesClaim,
                Server::MissionsRefresh>("Server");
