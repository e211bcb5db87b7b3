/*
 * Offers the ways into the game and sends each of them past the terms before toContext loads the
 * next scene. The first visit of a run also loads the word lists and starts listening for run
 * parameters; every visit then picks a state and decides which buttons to show. The guest and
 * sign-in taps go through checkTOS, which lets the player pass, accepts on his behalf or opens the
 * dialog, while tapPlay compares the accepted version itself. What comes after the terms is handed
 * along as a callback, so it may run at once or much later.
 */
#include "main_screen/welcome/SharedWelcome.h"

#include "base/Log.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "core/widgets/SharedRequestSpinner.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "engine/ui/Text.h"
#include "main_screen/arrival/MainQueue.h"
#include "main_screen/welcome/ModalTermsAccept.h"
#include "main_screen/welcome/SharedIOSNotificationIncent.h"
#include "match/flow/PlayState.h"
#include "match/words/TurnValidation.h"
#include "presentation/scenery/SharedNightSky.h"
#include "server/commands/ServerBase.h"
#include "server/platform/NotificationWrapper.h"
#include "server/platform/PlatformHelpers.h"
#include "server/sign_in/Authentications.h"
#include "server/start/Config.h"
#include "server/start/RunParameters.h"
#include "services/PhoneAccount.h"
#include "services/Services.h"
#include "services/SocialNetwork.h"
#include "services/WebPage.h"

using Platform = PublishingEngine::AuthenticationPlatform;

class SharedWelcome::StateKongregate : public MonoState {};
class SharedWelcome::StateFacebookConnected : public MonoState {};
class SharedWelcome::StateFacebookNotConnected : public MonoState {};
class SharedWelcome::StateIdle : public MonoState {};

void SharedWelcome::describe(Class<SharedWelcome>& c) {
  c.field("_devMode", &SharedWelcome::_devMode)
      .field("_facebookLikeUs", &SharedWelcome::_facebookLikeUs);
  c.field("_iosButton", &SharedWelcome::_iosButton)
      .field("_guestButton", &SharedWelcome::_guestButton)
      .field("_facebookButton", &SharedWelcome::_facebookButton);
  c.field("_dictionarySowpods", &SharedWelcome::_dictionarySowpods);
  c.field("_dictionaryAI", &SharedWelcome::_dictionaryAI)
      .field("_blackList", &SharedWelcome::_blackList);
  c.operation("tapPlay", &SharedWelcome::tapPlay).operation("tapGuest", &SharedWelcome::tapGuest);
  c.operation("tapFacebook", &SharedWelcome::tapFacebook)
      .operation("tapApple", &SharedWelcome::tapApple);
  c.operation("tapLikeUs", &SharedWelcome::tapLikeUs);
  c.states<StateKongregate, StateFacebookConnected, StateFacebookNotConnected, StateIdle>();
}

void SharedWelcome::create() {
  MonoStateMachine::create();
  // The loading screen makes a sky too, so one is added only where none is found.
  if (!Scene::Find("SharedNightSky")) SharedNightSky::Make();
  node().toLast();
  _devMode->show(false);
  Tween::Fade(node().get<Group>(), 0, 0.2f).from().ease(Ease::Linear);
}

void SharedWelcome::start() {
  if (std::exchange(*_FirstRun, false)) firstRun();
  enterFirstState();
  const bool onApple = Config::HardwarePlatform() == PublishingEngine::HardwarePlatform::iOS;
  const bool appleKnowsHim = PublishingEngine::AuthenticationApple::Connected;
  const bool offersApple = onApple && !appleKnowsHim && Services::Has<PhoneAccount>();
  const bool offersFacebook = Services::Has<SocialNetwork>();
  _iosButton->show(offersApple);
  _facebookButton->show(offersFacebook);
  const bool isOnlyWay = !offersApple && !offersFacebook;
  // The label becomes Play for a player who is known already or has no other way in. A new player
  // who is offered Facebook keeps the guest label; with neither service on offer he reads Play.
  if (hasAccount() || isOnlyWay || (onApple && appleKnowsHim))
    _guestButton->below<Text>()->setText(localized("Play"));
  // No player, no stats and a session count of 0 are treated alike: such a newcomer sees neither
  // the like button nor the offer of notifications.
  auto stats = Game::Me ? (**Game::Me)["stats"] : nullptr;
  auto sessions = stats ? stats->get("sessions") : nullptr;
  if (!sessions || sessions->getInt("c") <= 0)
    _facebookLikeUs->show(false);
  else
    offerNotifications();
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::UI);
}

// Needs a player. The call in start() is reached only after his sessions were found through
// Game::Me.
void SharedWelcome::offerNotifications() {
  auto personal = Game::Me->personal();
  if (Config::DistributionPlatform() != PublishingEngine::DistributionPlatform::AppleAppStore)
    return;
  // An older accepted version is enough here, unlike in tosAccepted().
  if (personal->getBool("optout_notif") || personal->getInt("tos_accepted") <= 0) return;
  SharedIOSNotificationIncent::Make()->node().setParent(&node());
}

static std::string wordsIn(const std::string& path) {
  auto text = Resources::Read(path);
  // A missing list is logged and then read as empty, so the other lists still load.
  if (!text) Log::Error("The word list " + path + " is missing");
  return text.value_or("");
}

// Once for the whole run, not at each visit.
void SharedWelcome::firstRun() {
  SharedRequestSpinner::Make();
  // Has no owner, as the handler is static and serves the whole run, not this one screen.
  RunParameters::OnRealTimeParams->listen(nullptr, OnRunParameters);
  // The paths are copied because WithWords may run this later, when the screen may be gone.
  WithWords([main = _dictionarySowpods, computer = _dictionaryAI, unwanted = _blackList] {
    TurnValidation::LoadDictionary(wordsIn(main), wordsIn(computer), wordsIn(unwanted));
  });
}

void SharedWelcome::enterFirstState() {
  // The platform is tested first, so on Kongregate a connected Facebook account makes no
  // difference.
  if (Config::DistributionPlatform() == PublishingEngine::DistributionPlatform::Kongregate)
    toState<StateKongregate>();
  else if (PublishingEngine::AuthenticationFacebook::Connected)
    toState<StateFacebookConnected>();
  else
    toState<StateFacebookNotConnected>();
}

void SharedWelcome::OnRunParameters(const Map& parameters) {
  if (const Value* code = parameters.find("bonusCode"))
    PlatformHelpers::ApplyBonusCode(code->toText().value_or(""), {});
}

void SharedWelcome::destroyed() {
  MonoStateMachine::destroyed();
  // Takes the sky away with this screen, even if the loading screen made it.
  SharedNightSky::DestroySingleton();
}

// Who has been inside before comes back as who he is.
bool SharedWelcome::hasAccount() {
  const auto& me = Game::PreferredMe();
  // Any version counts. With 2 accepted and 3 in force this is true while tosAccepted() is false:
  // the button reads Play, and tapPlay() still asks him.
  return me && me->has("personal") && me->personal()->getInt("tos_accepted") > 0;
}

bool SharedWelcome::tosAccepted() const {
  const auto& me = Game::PreferredMe();
  return me && me->personal()->getInt("tos_accepted") >= SettingHelpers::settingInt("tos_version");
}

// Where the law allows it, the first tap accepts the terms.
void SharedWelcome::checkTOS(std::function<void()> next) {
  const bool accepted = PlatformHelpers::AcceptedTerms();
  // Takes both a place where no prompt is required and a setting other than 0; if one is lacking,
  // the dialog opens.
  const bool byFirstTap = !PlatformHelpers::RequiresPrompt() &&
                          SettingHelpers::settingInt(Setting::AcceptTermsOnFirstTap) != 0;
  if (!accepted && !byFirstTap) return askForTerms(std::move(next));
  if (!accepted) {
    NotificationWrapper::ProvideConsent(true);
    // The answer is not waited for, so next runs at once. The dialog, in contrast, goes on only
    // after the server has agreed.
    ServerBase::TermsAccept();
  }
  next();
}

// The dialog keeps next and runs it after the yes. The idle state takes the buttons away, so no
// other way in can be started meanwhile.
void SharedWelcome::askForTerms(std::function<void()> next) {
  ModalTermsAccept::Make(std::move(next));
  toState<StateIdle>();
}

void SharedWelcome::tapGuest() {
  checkTOS(later(this, [this] { toContext(); }));
}

void SharedWelcome::tapPlay() {
  // The tap itself never accepts the terms here, unlike in tapGuest(): an outdated version leads
  // to the dialog.
  if (tosAccepted()) return toContext();
  askForTerms(later(this, [this] { toContext(); }));
}

// Who does not get through plays on as he is.
void SharedWelcome::tapFacebook() {
  // Set before the terms are checked, so further taps are ignored until Facebook has answered.
  if (std::exchange(_facebooking, true)) return;
  checkTOS(later(this, [this] {
    PublishingEngine::FacebookConnect("contextMain", later(this, [this](bool connected) {
                                        _facebooking = false;
                                        // Goes by way of tapPlay(), which tests the accepted
                                        // version once more.
                                        if (!connected) tapPlay();
                                      }));
  }));
}

void SharedWelcome::tapApple() {
  // Unlike _facebooking this is not lifted again; after a no, toContext() leaves the scene.
  if (std::exchange(_iosLock, true)) return;
  checkTOS(later(this, [this] {
    PublishingEngine::ForcePromptConnect(
        Platform::Apple, "contextMain", later(this, [this](bool connected) {
          // checkTOS has settled the terms by now, so a no leads straight on.
          if (!connected) return toContext();
          PlatformHelpers::Log("We were successful in signing in to apple!");
        }));
  }));
}

void SharedWelcome::tapLikeUs() {
  PlatformHelpers::OpenUrl(SettingHelpers::settingString(Setting::SocialPageUrl));
}

void SharedWelcome::toContext() {
  if (Config::DistributionPlatform() == PublishingEngine::DistributionPlatform::Kongregate)
    Services::Get<WebPage>().call("k.stats.submit", {"initialized", 1});
  // Without a player there is no match to return to, and contextMain is loaded.
  const bool inMatch = Game::Me && PlayState::MatchIsRunning();
  // A scripted match cannot go on without its script, which sets it up anew.
  Game::reloadScene(inMatch && !MainQueue::OnboardingIsDue() ? "contextPlay" : "contextMain");
}
