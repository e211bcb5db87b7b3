/*
 * Shows the player's name and switches and leads on to other dialogs. make() fills the texts and
 * sets up the listeners; showSwitches() reads the stored values, and is called again after a
 * refused change to put the switches back. Saving a name, restoring purchases and changing the
 * language can finish after this dialog has closed, so their handlers hold no reference to it. A
 * new language ends in speakAnew(), which reloads the main scene once no other dialog is open.
 */
#include "main_screen/settings/ModalSettings.h"

#include "core/dialogs/ModalConfirm.h"
#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/OpenDialog.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/AfterMatch.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "core/widgets/ToggleStateButton.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "data/texts/LocalizationLoader.h"
#include "economy/achievements/ModalAchievements.h"
#include "economy/purchases/PublishingIAP.h"
#include "economy/rewards/ModalBonusCode.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/scene/Scene.h"
#include "engine/system/LocalStore.h"
#include "engine/ui/Text.h"
#include "main_screen/arrival/MainQueue.h"
#include "main_screen/settings/ModalLanguageSelect.h"
#include "main_screen/settings/ModalPrivacySettings.h"
#include "main_screen/settings/ModalSetField.h"
#include "main_screen/settings/ModalSupport.h"
#include "main_screen/sync/InformationTracker.h"
#include "main_screen/welcome/SharedIOSNotificationIncent.h"
#include "presentation/sound/MusicPlayer.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/commands/ServerBase.h"
#include "server/platform/NotificationWrapper.h"
#include "server/platform/PlatformHelpers.h"
#include "server/sign_in/Authentications.h"
#include "server/start/Config.h"
#include "services/PhoneAccount.h"
#include "services/Services.h"
#include "services/SocialNetwork.h"
#include "social/people/Refusal.h"

using Distribution = PublishingEngine::DistributionPlatform;

static bool fromAppStore() { return Config::DistributionPlatform() == Distribution::AppleAppStore; }
// Reads the personal row at each call, so a reply handler sees the values as they are by then.
static bool isSet(std::string_view column) { return Game::Me->personal()->getBool(column); }

void ModalSettings::describe(Class<ModalSettings>& c) {
  using S = ModalSettings;
  c.field("_facebook", &S::_facebook).field("_facebookConnected", &S::_facebookConnected);
  c.field("_buttonFacebook", &S::_buttonFacebook).field("_apple", &S::_apple);
  c.field("_appleConnected", &S::_appleConnected).field("_buttonApple", &S::_buttonApple);
  c.field("_buttonNotifs", &S::_buttonNotifs).field("_notifs", &S::_notifs);
  c.field("_buttonMusic", &S::_buttonMusic);
  c.field("_buttonSound", &S::_buttonSound).field("_buttonToast", &S::_buttonToast);
  c.field("_name", &S::_name).field("_userId", &S::_userId).field("_version", &S::_version);
  c.field("_devArea", &S::_devArea).field("_buttonRestore", &S::_buttonRestore);
  c.operation("tapEditName", &S::tapEditName).operation("tapNotifs", &S::tapNotifs);
  c.operation("tapFacebook", &S::tapFacebook).operation("tapApple", &S::tapApple);
  c.operation("tapRestore", &S::tapRestore).operation("tapSupport", &S::tapSupport);
  c.operation("tapPrivacyPolicy", &S::tapPrivacyPolicy).operation("tapFAQ", &S::tapFAQ);
  c.operation("tapBonusCodes", &S::tapBonusCodes).operation("tapAchievements", &S::tapAchievements);
  c.operation("tapLanguage", &S::tapLanguage).global("Make", &S::Make);
}

Ref<ModalSettings> ModalSettings::Make() {
  auto dialog = openDialog<ModalSettings>("modal/modalSettings");
  dialog->make();
  return dialog;
}

void ModalSettings::make() {
  _devArea->show(Game::Me->valInt("dev") == 1);
  _buttonRestore->show(Config::HardwarePlatform() == PublishingEngine::HardwarePlatform::iOS);
  _name->setText(Game::Me->name());
  // saveName() is static and knows no dialog, so the text follows the row instead of being set
  // after a save.
  Game::Me->getRowSet("users").onUpdate.listen(
      this, [this](OstrandRow&) { _name->setText(Game::Me->name()); });
  _userId->setText(localized(Localization::USER_ID, {Game::Me->id()}));
  _version->setText(
      localized(Localization::VERSION, {Config::Version, Config::SubVersion, Config::Build}));
  // Alone, it stands in the middle.
  if (_buttonRestore->ownShown()) _version->setAlignment(Alignment::Right);
  showSignIns();
  showSwitches();
  _notifs->show(Services::Has<Push>());

  // The switches say whether something is on, the players whether it is muted, hence the negation
  // here and in showSwitches().
  _buttonSound->onToggleStateChanged.listen(this,
                                            [](bool on, auto*) { SoundPlayer::SetMute(!on); });
  _buttonMusic->onToggleStateChanged.listen(this,
                                            [](bool on, auto*) { MusicPlayer::SetMute(!on); });
  // The server takes 1 for off, the same sense as the column enabled_toast. The switch has already
  // moved when the reply comes, so a refusal has to put it back.
  _buttonToast->onToggleStateChanged.listen(this, [this](bool on, auto*) {
    ServerBase::ToastsSet(on ? 0 : 1, later(this, [this](const auto& request) {
                            if (request->code() != 1) showSwitches();
                          }));
  });
}

// --- Switches ---

void ModalSettings::showSwitches() {
  // From the App Store the permission of the device counts too: if it is not Authorised, the
  // switch shows off even when notifs_disabled is not set. Elsewhere the row alone decides.
  const bool allowed =
      !fromAppStore() || NotificationWrapper::GetPermissionState() == Push::Permission::Authorised;
  // Set silently, because the listeners from make() would otherwise take this for a tap. The toast
  // listener would send a new request, and its refusal would lead back here.
  _buttonSound->toggleStateSilent(!SoundPlayer::Mute());
  _buttonMusic->toggleStateSilent(!MusicPlayer::Mute());
  _buttonToast->toggleStateSilent(!isSet("enabled_toast"));  // 1 is off
  _buttonNotifs->toggleStateSilent(allowed && !isSet("notifs_disabled"));
}

// A phone that must ask does so once; afterwards the switch is between the player and the server.
void ModalSettings::tapNotifs() {
  // The first case is for a player who has not opted out and whose device has not asked yet.
  // Otherwise the switch still shows the state before the change: if it is on, the player confirms
  // before it goes off; if it is off, it goes on without a question. Services::Get<Push>() relies
  // on make() hiding this area where there is no Push service.
  if (fromAppStore() && !isSet("optout_notif") && !Services::Get<Push>().askedBefore())
    ModalConfirm::Make(localized(Localization::REGISTER_FOR_PUSH_NOTIFICATIONS), {},
                       later(this, [this] { promptYes(); }));
  else if (_buttonNotifs->toggleState())
    ModalConfirm::Make(localized(Localization::NOTIFICATION_OFF_CONFIRM), {},
                       later(this, [this] { setNotifs(false); }));
  else
    setNotifs(true);
}

void ModalSettings::setNotifs(bool on) {
  // The switch moves before the server has answered, and a refusal sets it back from the row. The
  // request carries the opposite sense: turning on sends false.
  _buttonNotifs->setToggleState(on);
  ServerBase::NotifToggle(!on, later(this, [this](const auto& request) {
    if (request->code() != 1) showSwitches();
  }));
}

void ModalSettings::promptYes() {
  // The key begins with the player's id, so that players who share a device are kept apart.
  LocalStore::Set(Game::Me->id() + "_accepted_notifs", 1);
  // The switch goes on only in the callback of the prompt, not with the player's yes to the
  // question before it.
  SharedIOSNotificationIncent::Prompt(later(this, [this] { _buttonNotifs->setToggleState(true); }));
}

// --- Name and sign-in ---

void ModalSettings::tapEditName() { editName(Game::Me->name()); }

void ModalSettings::editName(const std::string& text) {
  // Both lengths are in characters, and the minimum is checked after trimming: " Ann " counts as 3
  // and is turned down, "Anna" passes.
  constexpr int longest = 32, shortest = 4;
  ModalSetField::Make(text, localized(Localization::SET_NAME), saveName,
                      ModalSetField::EditType::SingleLine, longest, shortest, true,
                      CanvasManager::Layer::Modal);
}

// A name that is refused comes back to be changed.
void ModalSettings::saveName(const std::string& name) {
  constexpr int profane = -6;
  // Only the name is captured, since the settings may be closed before the reply comes. A saved
  // name needs no word here, as the listener in make() shows it.
  ServerBase::SetName(name, InformationTracker::ByPlayer, [name](const auto& reply) {
    if (reply->code() == 1) return;
    showOutcome(*reply, [name, isProfane = reply->code() == profane] {
      // The editor is opened before the message, so that the message is the newer of the two and
      // is read first. If the settings are gone, the player gets the message alone.
      if (Scene::First<ModalSettings>()) editName(name);
      if (isProfane)
        ModalMessage::Sorry(localized(Localization::FILTERED_NAME_WARNING));
      else
        ModalMessage::Sorry(localized("Your name could not be saved. Please try again."));
    });
  });
}

// Each platform has its own ways, and a sign-in that is done shows as such.
void ModalSettings::showSignIns() {
  _facebook->show(Config::DistributionPlatform() != Distribution::Kongregate &&
                  Services::Has<SocialNetwork>());
  // The mark and the button exclude each other, as both go by the same flag; the same holds for
  // Apple below.
  _facebookConnected->show(PublishingEngine::AuthenticationFacebook::Connected);
  _buttonFacebook->show(!PublishingEngine::AuthenticationFacebook::Connected);
  _apple->show(fromAppStore() && Services::Has<PhoneAccount>());
  _appleConnected->show(PublishingEngine::AuthenticationApple::Connected);
  _buttonApple->show(!PublishingEngine::AuthenticationApple::Connected);
}

void ModalSettings::tapFacebook() {
  // showSignIns() runs only in make(), so the button may still be there after a sign-in has gone
  // through. The flag is therefore read again at the tap.
  if (!PublishingEngine::AuthenticationFacebook::Connected)
    PublishingEngine::FacebookConnect("contextMain");
}

void ModalSettings::tapApple() {
  if (!PublishingEngine::AuthenticationApple::Connected)
    PublishingEngine::ForcePromptConnect(PublishingEngine::AuthenticationPlatform::Apple,
                                         "contextMain");
}

// --- The doors ---

void ModalSettings::tapRestore() {
  auto tell = [](bool restored) {
    if (restored)
      ModalMessage::Make(localized(Localization::PURCHASE_RESTORE));
    else
      ModalMessage::Sorry(localized(Localization::PURCHASE_RESTORE_FAILED));
  };
  // The handler captures no dialog, so the result is told even if the settings have been closed.
  // It goes through MainQueue::Reveal instead of opening a message at once.
  PublishingIAP::RestoreIOS(
      [tell](bool restored) { MainQueue::Reveal([tell, restored] { tell(restored); }); });
}

void ModalSettings::tapSupport() { ModalSupport::Make(); }
void ModalSettings::tapPrivacyPolicy() { ModalPrivacySettings::Make(); }
void ModalSettings::tapFAQ() { PlatformHelpers::OpenUrl(SettingHelpers::settingString("faq_url")); }
void ModalSettings::tapBonusCodes() { ModalBonusCode::Make(); }
void ModalSettings::tapAchievements() { ModalAchievements::Make(); }

void ModalSettings::tapLanguage() {
  // The dialog builds its list from this table, so without it there would be nothing to choose
  // from.
  if (TypeSelect::Exists("languages"))
    ModalLanguageSelect::Make(pickedLanguage);
  else
    ModalMessage::Sorry(localized(Localization::LANGUAGES_NONE));
}

// All screens are made anew in another language, but only once the player is done with what he has
// opened meanwhile. When he has left the screen, the next one speaks the new language by itself.
static void speakAnew(const Ref<Node>& screen) {
  // This may run long after the choice, since it waits for dialogs. If the screen is gone by then,
  // or a match is on, nothing is reloaded.
  if (!screen || inMatch()) return;
  for (const Ref<MonoModal>& open : MonoModal::OpenModals()) {
    // The settings do not count as something the player is busy with; CloseAll() below takes them
    // away.
    if (!open || dynamic_cast<ModalSettings*>(open.get())) continue;
    // Waits for one dialog at a time and looks again a frame after it has closed. With two open,
    // the first close leads to a second wait, and the reload comes after the second close. A
    // dialog opened in the meantime is found in the same way.
    open->onModalClose.listen(nullptr, [screen] { nextFrame([screen] { speakAnew(screen); }); });
    return;
  }
  MonoModal::CloseAll();
  Game::reloadScene("contextMain");
}

void ModalSettings::pickedLanguage(int id) {
  // A dialog closed without a choice reports -1, which is no language to change to.
  if (!LocalizationLoader::ValidLanguage(id)) return;
  LocalizationLoader::ChangeLanguage(id, [id] {
    // The callback brings no result of its own, so IsChosen() tells whether the change has worked.
    // Only then is the screen made anew; otherwise the player stays where he is and gets a
    // message.
    if (LocalizationLoader::IsChosen(id)) return speakAnew(Game::Context());
    MainQueue::Reveal([] {
      ModalMessage::Sorry(localized("The language could not be changed. Please try again."));
    });
  });
}
