/*
 * Decides on creation whether to offer a reward for allowing notifications, then changes state as
 * the player answers. A tap on the offer leads to a question within the app, then to the system's
 * own prompt, and a yes there to the registered state. The reward shown comes from the setting
 * notif_incent, the one delivered from the server's reply.
 */
#include "main_screen/welcome/SharedIOSNotificationIncent.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/dialogs/ModalConfirm.h"
#include "core/helpers/SettingHelpers.h"
#include "data/expressions/MLDisplay.h"
#include "data/texts/Localization.h"
#include "economy/rewards/ModalItemsReceived.h"
#include "engine/names/Class.h"
#include "server/commands/ServerBase.h"
#include "server/platform/NotificationWrapper.h"
#include "server/reports/AnalyticsWrapper.h"
#include "server/start/Config.h"
#include "services/Services.h"

using Incentive = SharedIOSNotificationIncent;

void Incentive::describe(Class<Incentive>& c) {
  c.field("_reward", &Incentive::_reward).operation("tapPrompt", &Incentive::tapPrompt);
  c.states<StateNotAvailable, StateNeverAsked, StateJustAsked, StateAlreadyAsked,
           StateBecameRegistered>();
}

Ref<Incentive> Incentive::Make() {
  return FactoryHelpers::create<Incentive>("shared/sharedIOSNotificationIncent");
}

// Only where the system lets an app ask once is there a reward for a yes.
void Incentive::create() {
  MonoStateMachine::create();
  // Takes both the push service and the Apple store. Elsewhere the payout is not read and stays
  // empty, which ends in StateNotAvailable.
  const bool mustAsk =
      Services::Has<Push>() &&
      Config::DistributionPlatform() == PublishingEngine::DistributionPlatform::AppleAppStore;
  if (mustAsk && Services::Get<Push>().askedBefore()) {
    toState<StateAlreadyAsked>();
    return;
  }
  if (mustAsk) _payout = SettingHelpers::settingOML("notif_incent");
  if (!_payout) {
    toState<StateNotAvailable>();
    return;
  }
  toState<StateNeverAsked>();
  _reward->show(_payout);
}

void Incentive::tapPrompt() {
  // Taps count only while the offer stands. Turning the question down changes no state here, so
  // the player can tap again.
  if (!state<StateNeverAsked>()) return;
  auto agreed = later(this, [this] {
    // Set before the system asks, so after a no there the state stays here and further taps do
    // nothing.
    toState<StateJustAsked>();
    Prompt(later(this, [this] { toState<StateBecameRegistered>(); }));
  });
  auto question =
      ModalConfirm::Make(localized(Localization::REGISTER_FOR_PUSH_NOTIFICATIONS), _payout, agreed);
  TransformExtensions::SetCanvasLayer(question->node(), CanvasManager::Layer::TopMost);
}

// The reward may come when the player is in a match.
void Incentive::Prompt(std::function<void()> accepted) {
  NotificationWrapper::PromptForPermission([accepted = std::move(accepted)](bool yes) {
    if (!yes) return;
    AnalyticsWrapper::PushNotificationEnable();
    // Comes before the request, so the registered state does not wait for the reward. It is called
    // unchecked and must not be empty.
    accepted();
    ServerBase::IOSNotifBonus([](const Held<ServerRequest>& reply) {
      if (reply->code() == 1)
        ModalItemsReceived::Deliver(*reply, OstrandML::Make(reply->field("payout")));
    });
  });
}
