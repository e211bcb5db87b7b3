/*
 * Holds the player in a dialog on the topmost canvas layer until he agrees to the terms, then
 * passes control to the callback given to Make. A tap on accept passes at once when there is no
 * player yet; otherwise it waits for the server, and a refusal frees the button for another try.
 * Links in the text open the pages named in the settings.
 */
#include "main_screen/welcome/ModalTermsAccept.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/dialogs/ModalBlocker.h"
#include "core/dialogs/ModalMessage.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Button.h"
#include "engine/ui/Text.h"
#include "engine/ui/TouchEvent.h"
#include "server/commands/ServerBase.h"
#include "server/platform/NotificationWrapper.h"
#include "server/platform/PlatformHelpers.h"

void ModalTermsAccept::describe(Class<ModalTermsAccept>& c) {
  c.field("_acceptButton", &ModalTermsAccept::_acceptButton)
      .field("_linkText", &ModalTermsAccept::_linkText);
  c.operation("tapAccept", &ModalTermsAccept::tapAccept);
  c.operation("tapTOS", &ModalTermsAccept::tapTOS).operation("tapPP", &ModalTermsAccept::tapPP);
}

Ref<ModalTermsAccept> ModalTermsAccept::Make(std::function<void()> acceptCallback) {
  auto dialog = FactoryHelpers::create<ModalTermsAccept>("modal/modalTermsAccept");
  dialog->make(std::move(acceptCallback));
  return dialog;
}

// Over the welcome screen's own layers, its dimmer too.
void ModalTermsAccept::make(std::function<void()> acceptCallback) {
  ServerBase::TermsPrompted();
  _callback = std::move(acceptCallback);
  using Layer = CanvasManager::Layer;
  TransformExtensions::SetCanvasLayer(*node().need<ModalBlocker>().blocker(), Layer::TopMost);
  TransformExtensions::SetCanvasLayer(node(), Layer::TopMost);
}

// Before the first sign-in there is no player yet, and the device remembers it.
void ModalTermsAccept::tapAccept() {
  // Stays off until the server refuses, so a second tap cannot send the request twice.
  _acceptButton->setInteractable(false);
  NotificationWrapper::ProvideConsent(true);
  if (!Game::Me) return accepted();
  ServerBase::TermsAccept(later(this, [this](const auto& request) {
    // Code 1 alone counts as saved; with another code the dialog stays open.
    if (request->code() == 1)
      accepted();
    else
      refused();
  }));
}

void ModalTermsAccept::refused() {
  _acceptButton->setInteractable(true);
  auto message =
      ModalMessage::Sorry(localized("Your answer could not be saved. Please try again."));
  TransformExtensions::SetCanvasLayer(message->node(), CanvasManager::Layer::TopMost);
}

void ModalTermsAccept::accepted() {
  // Stores the version and not just a yes: with a tos_version of 4 it writes 4, which is too low
  // once the version is 5.
  if (Game::DeviceMe)
    Game::DeviceMe->personal()->set("tos_accepted", SettingHelpers::settingInt("tos_version"));
  // Runs while the dialog is still open, and may be empty.
  if (_callback) _callback();
  close();
}

void ModalTermsAccept::tapTOS() {
  PlatformHelpers::OpenUrl(SettingHelpers::settingString("tos_url"));
}
void ModalTermsAccept::tapPP() {
  PlatformHelpers::OpenUrl(SettingHelpers::settingString("pp_url"));
}

bool ModalTermsAccept::touch(const TouchEvent& event) {
  const std::string link = _linkText->linkAt(event.at);
  if (event.kind != TouchEvent::Click)
    return event.kind == TouchEvent::Down && !link.empty();  // who takes it gets the click
  if (link == "tos") tapTOS();
  if (link == "pp") tapPP();
  // A link with another name is taken as well, though it opens nothing.
  return !link.empty();
}
