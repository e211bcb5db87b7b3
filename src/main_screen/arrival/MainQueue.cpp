#include "main_screen/arrival/MainQueue.h"

#include "base/Json.h"
#include "core/dialogs/ModalConfirm.h"
#include "core/dialogs/ModalMessage.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/AfterMatch.h"
#include "core/root/Context.h"
#include "core/root/User.h"
#include "data/expressions/OstrandML.h"
#include "data/texts/Localization.h"
#include "economy/puzzles/ModalPuzzleScrap.h"
#include "economy/puzzles/SharedPuzzleExchange.h"
#include "economy/rewards/ModalFreebie.h"
#include "economy/rewards/ModalItemsReceived.h"
#include "economy/sales/ModalSaleMainQueue.h"
#include "economy/sales/SalePackages.h"
#include "economy/tournaments/ModalPreviousResults.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/system/LocalStore.h"
#include "main_screen/arrival/MainObservers.h"
#include "main_screen/events/EventSync.h"
#include "main_screen/rating/RatingGet.h"
#include "match/flow/PlayState.h"
#include "server/commands/ServerBase.h"
#include "server/platform/PlatformHelpers.h"
#include "server/sign_in/Authentications.h"
#include "server/start/RunParameters.h"
#include "server/transport/ServerTime.h"
#include "social/chat/SharedChatClient.h"
#include "social/network/ModalFacebookGifts.h"
#include "tutorial/engine/Tutorial.h"

void MainQueue::describe(Class<MainQueue>& c) {
  c.global("ShowDailySale", &MainQueue::ShowDailySale).property("completed", &MainQueue::completed);
  c.event("onQueueStart", &MainQueue::onQueueStart)
      .event("onQueueComplete", &MainQueue::onQueueComplete);
}

// --- The order ---

void MainQueue::start() {
  _queue = {{Step::Tutorial, &MainQueue::tutorial},
            {Step::RunningMatch, &MainQueue::runningMatch},
            {Step::BonusCodeClaim, &MainQueue::bonusCodeClaim},
            {Step::Ratings, &MainQueue::ratings},
            {Step::ScrapPuzzlePieces, &MainQueue::scrapPuzzlePieces},
            {Step::RestoreSalePackage, &MainQueue::restoreSalePackage},
            {Step::DailySale, &MainQueue::dailySale},
            {Step::Freebies, &MainQueue::freebies},
            {Step::PreviousResults, &MainQueue::previousResults},
            {Step::FacebookGits, &MainQueue::facebookGifts},
            {Step::Observers, &MainQueue::observers}};
  if (!ShowDailySale)
    std::erase_if(_queue, [](const auto& queued) { return queued.step == Step::DailySale; });
  onQueueStart();
  doNext();
}

void MainQueue::doNext() {
  if (_queue.empty()) return complete();
  _next = _queue.front();
  _queue.pop_front();
  auto run = later(this, [this](bool allowed) {
    if (allowed)
      (this->*_next.action)(later(this, [this] { afterStep(); }));
    else
      doNext();
  });
  if (_hooks.contains(_next.step))
    _hooks[_next.step].run(run);
  else
    run(true);
}

void MainQueue::complete() {
  _completed = true;
  onQueueComplete();
}

static bool somethingIsOpen() {
  return !MonoModal::OpenModals().empty() || Scene::First<SharedPuzzleExchange>();
}

void MainQueue::frame() {
  if (!_completed || _Reveals->empty() || somethingIsOpen()) return;
  const auto show = std::move(_Reveals->front());
  _Reveals->pop_front();
  show();
}

void MainQueue::afterStep() {
  onQueueAfterStep(_next.step);
  doNext();
}

// And once its coins have landed.
void MainQueue::afterClosing(Ref<MonoModal> dialog, Next next) {
  const Next goOn = [this, next = std::move(next)] {
    auto* observers = node().get<MainObservers>();
    observers ? observers->whenUnpaused(next) : next();
  };
  if (!dialog || dialog->closing()) return goOn();
  dialog->onClose.listen(this, goOn);
}

void MainQueue::WhenComplete(Object* owner, std::function<void()> action) {
  auto queue = Context::Get<MainQueue>();
  if (!queue || queue->completed()) return action();
  queue->onQueueComplete.listen(owner, std::move(action));
}

void MainQueue::Reveal(std::function<void()> show) {
  if (!inMatch()) return show();
  // A sign-in may lead back to the main screen of somebody else.
  _Reveals->push_back([show = std::move(show), player = Game::Me->id()] {
    if (Game::Me->id() == player) show();
  });
}

// --- The steps ---

bool MainQueue::OnboardingIsDue() {
  return Tutorial::Enabled && Game::Me->personal()->getInt("mainTutorial") == 0;
}

// The queue ends here for a newcomer. For one who comes back in the middle, having lost the
// connection, say, the script starts again, and finds his place.
void MainQueue::tutorial(Next next) {
  if (auto interrupted = Tutorial::Playing("mainTutorial")) {
    interrupted->forceKill();
    SharedChatClient::ShowSingleton();  // the story may have ended on another device
  }
  if (auto script = OnboardingIsDue() ? Tutorial::Create("mainTutorial") : nullptr)
    script->play();
  else
    next();
}

// The opponent waits there, and his patience has an end.
void MainQueue::runningMatch(Next next) {
  if (std::exchange(*PlayState::LeftInDoubt, false)) {
    ServerBase::GetMe(later(this, [this, next](const auto&) { runningMatch(next); }));
    return;
  }
  if (!PlayState::MatchIsRunning()) return next();
  // It may have ended on another device before he answers.
  auto play = later(this, [this, next] {
    ServerBase::GetMe(later(this, [next](const auto&) {
      PlayState::MatchIsRunning() ? Game::reloadScene("contextPlay") : next();
    }));
  });
  ModalConfirm::Make(localized("Your match is still running."), {}, play, next,
                     localized("Play on"), localized("Later"));
}

// A link or a notification may have started the app with one. A page keeps its address, so the same
// code comes again with each start.
void MainQueue::bonusCodeClaim(Next next) {
  const std::string lastCode = Game::Me->id() + "_launch_code";
  auto code = RunParameters::LaunchParam("bonusCode");
  if (std::exchange(*_LaunchCodes, true) || !code || LocalStore::Text(lastCode) == *code)
    return next();
  PlatformHelpers::ApplyBonusCode(*code, [next, lastCode, code](const auto& reply) {
    if (reply->judged()) LocalStore::Set(lastCode, *code);
    LocalStore::Save();  // or an app that is ended now would try it again
    next();
  });
}

void MainQueue::ratings(Next next) { node().need<RatingGet>().run(std::move(next)); }

// Rows without pieces go without a word.
void MainQueue::scrapPuzzlePieces(Next next) {
  using Pending = ModalPuzzleScrap::PendingScrapState;
  const Pending pending = ModalPuzzleScrap::PendingScrap();
  if (pending == Pending::Has) return afterClosing(ModalPuzzleScrap::Make(), next);
  if (pending == Pending::ZeroOnly) ServerBase::CollectionItemScrap{EventSync::Puzzle};
  next();
}

void MainQueue::restoreSalePackage(Next next) {
  if (!SalePackages::hasRecoverablePackage()) return next();
  recoverSale(later(this, [this] { doNext(); }));
}

// One package after the other, for as long as the server delivers. The counters wait for each
// reveal.
void MainQueue::recoverSale(Next next) {
  auto delivered = [] { return Game::Me->getRowSet("iaps").sum("uses"); };
  auto release = ServerRequest::ProcessResponsesPause(10);
  Next goOn = later(this, [this, next, delivered, before = delivered()] {
    if (delivered() == before || !SalePackages::hasRecoverablePackage()) return next();
    recoverSale(next);
  });
  Next again = [release, goOn] {
    release();
    goOn();
  };
  ServerBase::SalePackagesRecover([queue = Ref(this), again](const auto& request) {
    const Value& payout = request->parsed()["payout"];
    if (!queue || payout.isNone()) return again();
    queue->afterClosing(
        ModalMessage::Make(localized(Localization::MISSING_SALES_PACKAGES)),
        [payout = OstrandML::Make(payout), again] { ModalItemsReceived::Make(payout, again); });
  });
}

// A new player is not to be greeted by a shop, and nobody twice on one day.
void MainQueue::dailySale(Next next) {
  constexpr int winsBeforeSales = 6;
  const std::string lastDay = Game::Me->id() + "_sale_day";
  const int today = int(ServerTime::Now() / 86400);
  if (Game::Me->statistic("wins") < winsBeforeSales || LocalStore::Int(lastDay) == today)
    return next();
  node().need<SalePackages>().getPackages(later(this, [=, this](const auto&) {
    if (node().need<SalePackages>().activeSalePackages().empty()) return next();
    ShowDailySale = false;
    LocalStore::Set(lastDay, today);
    // What has been bought there is shown as the dialog closes.
    afterClosing(ModalSaleMainQueue::Make(),
                 [this, next] { afterClosing(Scene::First<ModalItemsReceived>(), next); });
  }));
}

void MainQueue::freebies(Next next) {
  const std::vector<int> due = ModalFreebie::Due();
  if (due.empty()) return next();
  afterClosing(ModalFreebie::Make(due), next);
}

static bool holdsTournamentPrize(const OstrandRow& message) {
  if (message.getInt("att_opened") != 0 || message.getInt("sender") != -1) return false;
  auto metadata = Json::Read(message.nativeData()["metadata"].text());
  return metadata && metadata->map().has("prize");
}

// The server gives the prizes when it is asked for the events, so their answer comes first.
void MainQueue::previousResults(Next next) {
  node().need<EventSync>().whenFetched(later(this, [this, next] { showResults(next); }));
}

// A message that stays unopened waits for the next arrival.
void MainQueue::showResults(Next next) {
  for (const auto& message : Game::Me->getRowSet("messages").sort<int64_t>("send_time", true))
    if (holdsTournamentPrize(*message) && _shownResults.insert(message->rowKey()).second)
      return afterClosing(ModalPreviousResults::Make(message), [this, next] { showResults(next); });
  next();
}

void MainQueue::facebookGifts(Next next) {
  constexpr int secondsBetweenChecks = 600;
  if (!PublishingEngine::AuthenticationFacebook::Connected || !ModalFacebookGifts::GiftsEnabled() ||
      ServerTime::Now() - secondsBetweenChecks < _LastFacebookGiftCheck)
    return next();
  _LastFacebookGiftCheck = ServerTime::Now();
  ModalFacebookGifts::HasPendingGift(later(this, [next](bool pending) {
    // The dialog calls back after each sending, and again when it closes.
    auto once = [next, called = std::make_shared<bool>()] {
      if (!std::exchange(*called, true)) next();
    };
    if (!pending || !ModalFacebookGifts::Make(false, once)) next();
  }));
}

void MainQueue::observers(Next next) {
  if (auto* observers = node().get<MainObservers>())
    observers->queueTap(std::move(next));
  else
    next();
}

void MainQueue::mobileBonus(Next next) {
  auto bonus = SettingHelpers::settingOML("mobile_install_bonus");
  const bool playsOnBoth =
      Game::Me->statistic("mobile_sessions") && Game::Me->statistic("desktop_sessions");
  if (!bonus || !playsOnBoth || Game::Me->personal()->getInt("mobile_reward") > 0) return next();
  afterClosing(ModalMessage::Make(localized(Localization::MOBILE_BONUS_RECEIVED), bonus), next);
  ServerBase::ClaimMobileBonus();
}
