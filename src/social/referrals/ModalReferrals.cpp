/*
 * Runs the dialogs around inviting others. ModalReferrals first shows what is known already, then
 * asks the server for a link, if there is none, and for the names of those invited; each reply
 * refreshes its own part. The taps offer several ways to invite: the device's sharing, Facebook
 * requests and the portal's invitation box. The other two dialogs are opened from templates, and
 * the quick one gets its prizes as data.
 */
#include "social/referrals/ModalReferrals.h"

#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDataSource.h"
#include "data/binding/TieInDispatcher.h"
#include "data/expressions/MLDisplay.h"
#include "data/expressions/OstrandML.h"
#include "data/rows/OstrandRow.h"
#include "data/rows/OstrandRowSet.h"
#include "data/tables/TypeRow.h"
#include "data/tables/TypeSelect.h"
#include "data/tables/TypeTable.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Button.h"
#include "engine/ui/InputField.h"
#include "server/commands/ServerBase.h"
#include "server/platform/PlatformHelpers.h"
#include "server/sign_in/Authentications.h"
#include "server/sign_in/PublishingEngine.h"
#include "server/start/Config.h"
#include "services/Services.h"
#include "services/WebPage.h"
#include "social/network/FacebookFriendsList.h"
#include "social/network/ModalFacebookFriendSelect.h"
#include "social/network/ShareableMoments.h"

void ModalReferrals::describe(Class<ModalReferrals>& c) {
  using T = ModalReferrals;
  // make() uses these fields right after the dialog is created, so they have to be bound by then
  // under these names.
  c.field("_maxPayout", &T::_maxPayout)
      .field("_myURL", &T::_myURL)
      .field("_playerTray", &T::_playerTray);
  c.field("_buttonShare", &T::_buttonShare).field("_buttonInviteKong", &T::_buttonInviteKong);
  c.operation("tapShare", &T::tapShare).operation("tapInvite", &T::tapInvite);
  c.operation("tapInviteKong", &T::tapInviteKong).operation("tapRewardInfo", &T::tapRewardInfo);
}

Held<OstrandML> ModalReferrals::AllPayouts() {
  auto all = OstrandML::Make("[]");
  // Merges the prizes of all goals into one list that starts out empty; without goals it stays so.
  for (TypeRow& goal : TypeSelect::Select("referral_rewards")) all->merge(*goal.getOML("payout"));
  return all;
}

Ref<ModalReferrals> ModalReferrals::Make() {
  auto dialog = openDialog<ModalReferrals>("modal/modalReferrals");
  dialog->make();
  return dialog;
}

static bool onThePortal() {
  return Config::DistributionPlatform() == PublishingEngine::DistributionPlatform::Kongregate;
}

// "" until the server has made one. It leads to the server as this device reaches it: a phone at
// home knows it by another address than the server itself.
static std::string ownReferralLink() {
  // Of a link with "/pages/" the part before it is dropped: one that ends in "/pages/join" hands
  // "pages/join" to Config::Address(), without the leading slash. Any other link stays as it is,
  // and "0" counts as none.
  const std::string link = Game::Me->personal()->getString("referral_url");
  const size_t page = link.find("/pages/");
  if (link == "0") return "";
  return page == link.npos ? link : Config::Address(link.substr(page + 1));
}

void ModalReferrals::make() {
  _maxPayout->show(AllPayouts());
  // tapInviteKong() needs the WebPage service, so being on the portal is not enough.
  _buttonInviteKong->show(onThePortal() && Services::Has<WebPage>());
  _buttonShare->node().show(Config::HardwarePlatform() !=
                            PublishingEngine::HardwarePlatform::WebGL);
  // Before the request below, so that the share button is disabled while there is no link; the
  // reply calls this again and enables it if one has come.
  showLink();
  if (ownReferralLink().empty())
    ServerBase::ReferralCreateLink(later(this, [this](const auto&) { showLink(); }));
  _playerTray->setFilling(true);
  // The reply's code is not looked at: after a refusal too, the tray shows the rows at hand and
  // stops waiting.
  ServerBase::ReferralNames(later(this, [this](const auto&) { showPlayers(); }));
}

void ModalReferrals::showLink() {
  // On the portal the text is built from the player's id and needs no link from the server.
  // Sharing sends the server's link even there, so the button goes by that one.
  _myURL->setText(onThePortal() ? WebPage::Portal.get() + "?kv_ref=" + Game::Me->id()
                                : ownReferralLink());
  _buttonShare->setInteractable(!ownReferralLink().empty());
}

void ModalReferrals::showPlayers() {
  _playerTray->fillWith(Game::Me->getRowSet("referred_users").toList());
  _playerTray->setFilling(false);
}

void ModalReferrals::tapShare() {
  PlatformHelpers::NativeShare(
      localized(Localization::REFERRAL_SHARE, {Config::AppName, ownReferralLink()}));
}

void ModalReferrals::tapInvite() {
  // Runs once friends have been chosen in the dialog that opens below; the last function then
  // tells how many requests went out.
  auto invite = [](const ModalFacebookFriendSelect::Ids& ids) {
    ModalFacebookFriendSelect::ChunkAndSend(
        ids, localized(Localization::REFERRAL_ASK, {Config::AppName}),
        R"({"type":"ref","ref":)" + Game::Me->id() + "}", "",
        [](int sent) { ModalMessage::Make(localized(Localization::SENT_REQUESTS_COUNT, {sent})); });
  };
  ModalFacebookFriendSelect::Make(invite, FacebookFriendsList::ListType::Invitable);
}

void ModalReferrals::tapInviteKong() {
  const Map box{
      {"content", localized(":Let's play some Pellorin together, you'll really like this game!")},
      {"filter", "not_played"},
      {"kv_params", Map{{"kv_ref", Game::Me->id()}}}};
  Services::Get<WebPage>().call("k.services.showInvitationBox", {Value(box)});
}

void ModalReferrals::tapRewardInfo() { ModalReferralRewards::Make(); }

void ModalReferralRewards::describe(Class<ModalReferralRewards>&) {}

Ref<ModalReferralRewards> ModalReferralRewards::Make() {
  return openDialog<ModalReferralRewards>("modal/modalReferralRewards");
}

void ModalReferralQuick::describe(Class<ModalReferralQuick>& c) {
  c.operation("tapShare", &ModalReferralQuick::tapShare);
}

Ref<ModalReferralQuick> ModalReferralQuick::Make() {
  if (!PublishingEngine::AuthenticationFacebook::Connected) return nullptr;
  auto dialog = openDialog<ModalReferralQuick>("modal/modalReferralQuick");
  // There is no row behind this dialog, so the template gets the merged prizes by hand, under the
  // name "payout".
  dialog->node().need<TieInDispatcher>().dispatch(
      std::make_shared<TieInDataSource>(Map{{"payout", ModalReferrals::AllPayouts()}}));
  return dialog;
}

void ModalReferralQuick::tapShare() {
  constexpr int invitation = 1;  // of "shareable_moments"
  ShareableMoments::Share(invitation, -1);
}
