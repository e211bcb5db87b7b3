/*
 * Shows what the player has opted out of and lets him change it row by row. A tap on the push or
 * targeted ads row puts it in StateLoading and sends the request; the reply handler then reads the
 * personal row again and shows what it holds, so a refused change falls back by itself. Usage data
 * is handled on a web page, and opting out of the terms ends in a reload of the welcome scene.
 */
#include "main_screen/settings/ModalPrivacySettings.h"

#include "base/Log.h"
#include "core/dialogs/ModalConfirm.h"
#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/AfterMatch.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/texts/Localization.h"
#include "economy/ads/AdPlayer.h"
#include "engine/names/Class.h"
#include "engine/ui/Group.h"
#include "server/commands/ServerBase.h"
#include "server/platform/NotificationWrapper.h"
#include "server/platform/PlatformHelpers.h"
#include "server/start/Config.h"
#include "services/Analytics.h"
#include "services/Services.h"
#include "social/people/Refusal.h"

static bool outOfPush() { return Game::Me->personal()->getBool("optout_notif"); }
static bool outOfTargetedAds() {
  return Game::Me->personal()->getInt("targeted_ads_opted_out") == 1;
}

void ModalPrivacySettings::describe(Class<ModalPrivacySettings>& c) {
  using P = ModalPrivacySettings;
  c.field("_canvasGroup", &P::_canvasGroup).field("_pushTitle", &P::_pushTitle);
  c.field("_targetedAdsTitle", &P::_targetedAdsTitle)
      .field("_targetedAdsArea", &P::_targetedAdsArea);
  c.field("_analyticsStateMachine", &P::_analyticsStateMachine)
      .field("_notifOptOutMachine", &P::_notifOptOutMachine);
  c.field("_targetedAdsStateMachine", &P::_targetedAdsStateMachine);
  c.operation("tapOutEngineAnalytics", &P::tapOutEngineAnalytics)
      .operation("tapOutPush", &P::tapOutPush);
  c.operation("tapTargetedAds", &P::tapTargetedAds).operation("tapOutTarnwell", &P::tapOutTarnwell);
  c.operation("tapTOS", &P::tapTOS).operation("tapPP", &P::tapPP);
}

Ref<ModalPrivacySettings> ModalPrivacySettings::Make() {
  auto dialog = openDialog<ModalPrivacySettings>("modal/modalPrivacySettings");
  dialog->make();
  return dialog;
}

void ModalPrivacySettings::make() {
  showRow(*_analyticsStateMachine, Services::Get<Analytics>().optedOut());
  showRow(*_targetedAdsStateMachine, outOfTargetedAds());
  showPush();
  // Rows that mean nothing on this platform are hidden together with their titles: ads on WebGL,
  // and push where there is no phone or no Push service.
  const bool hasAds = Config::HardwarePlatform() != PublishingEngine::HardwarePlatform::WebGL;
  _targetedAdsTitle->show(hasAds);
  _targetedAdsArea->show(hasAds);
  const bool hasPush = Config::IsPhone() && Services::Has<Push>();
  _pushTitle->show(hasPush);
  _notifOptOutMachine->node().show(hasPush);
}

void ModalPrivacySettings::showRow(MonoStateMachine& row, bool optedOut) {
  row.toState(optedOut ? StateClass::Of<StateOptedOut>() : StateClass::Of<StateOptOut>());
}

// The states of this row are named the other way round; its template is too.
void ModalPrivacySettings::showPush() { showRow(*_notifOptOutMachine, !outOfPush()); }

// The device follows at once, and goes back when the server refuses.
void ModalPrivacySettings::tapOutPush() {
  // StateLoading is also the lock: it lasts until the reply, so a second tap cannot send the
  // opposite request in between.
  if (_notifOptOutMachine->state<StateLoading>()) return;
  _notifOptOutMachine->toState<StateLoading>();
  // The value now in the row is the consent wanted next. With optout_notif false, the device gets
  // false and the server 1; with it true, the device gets true and the server 0.
  NotificationWrapper::ProvideConsent(outOfPush());
  ServerBase::NotifOptStatus(outOfPush() ? 0 : 1, [dialog = Ref(this)](const auto& request) {
    // After a refusal the row still has its old value, so its negation is the consent from before
    // the tap: with optout_notif false, the device gets true again.
    if (request->code() != 1) NotificationWrapper::ProvideConsent(!outOfPush());
    // The dialog may have been closed by now, but the device has to be put right all the same, so
    // only the display depends on it.
    if (dialog) dialog->showPush();
  });
}

void ModalPrivacySettings::tapTargetedAds() {
  if (_targetedAdsStateMachine->state<StateLoading>()) return;
  _targetedAdsStateMachine->toState<StateLoading>();
  // Only the row is captured, as showRow() is static and needs nothing else of the dialog. The
  // consent for ads is set from the personal row after the reply, whatever its code, and so
  // follows what is stored.
  ServerBase::VideoAdPermission(!outOfTargetedAds(), [row = _targetedAdsStateMachine](const auto&) {
    AdPlayer::SetTargetedAdsConsent(!outOfTargetedAds());
    if (row) showRow(*row, outOfTargetedAds());
  });
}

void ModalPrivacySettings::tapOutEngineAnalytics() {
  // The row does not change here, since the choice is made on the page. An empty address means
  // failure, and the reason goes both to the log and to the player.
  Services::Get<Analytics>().privacyPage([](const std::string& address, const std::string& reason) {
    if (!address.empty()) return PlatformHelpers::OpenUrl(address);
    Log::Warning("Failed to get data privacy page URL: " + reason);
    ModalMessage::Sorry(
        localized("The page for your usage data cannot be opened.\n\n{0}", {reason}));
  });
}

void ModalPrivacySettings::tapTOS() {
  PlatformHelpers::OpenUrl(SettingHelpers::settingString("tos_url"));
}
void ModalPrivacySettings::tapPP() {
  PlatformHelpers::OpenUrl(SettingHelpers::settingString("pp_url"));
}

void ModalPrivacySettings::tapOutTarnwell() {
  ModalConfirm::Make(localized(Localization::OPT_OUT_CONFIRM), {},
                     later(this, [this] { afterOutTarnwell(); }));
}

// Without the terms there is only the welcome screen.
void ModalPrivacySettings::afterOutTarnwell() {
  _canvasGroup->interactable = false;
  ServerBase::TermsOptOut([controls = _canvasGroup](const auto& reply) {
    // A refusal gives the controls back. After success they stay off until the scene is reloaded,
    // so nothing more can be tapped without the terms.
    if (controls) controls->interactable = reply->code() != 1;
    const std::string sorry = localized("You could not be opted out. Please try again.");
    if (toldOfRefusal(reply, false, sorry)) return;
    afterMatch([] {
      MonoModal::CloseAll();
      Game::reloadScene("contextWelcome");
    });
  });
}
