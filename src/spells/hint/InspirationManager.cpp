/*
 * Runs the paid word hint as a machine of three states, to which tapInspire() hands each allowed
 * tap. StateIdle ignores taps until the first turn is about to begin, StateNotPaid checks the
 * limit and the price, and StatePaid opens the list for nothing until the local turn ends.
 * Payments are counted in _uses over the whole match, on entering StatePaid. create() reads the
 * limit and connects the screen's events, and start() enters the first state.
 */
#include "spells/hint/InspirationManager.h"

#include "core/dialogs/ModalMessage.h"
#include "core/helpers/SettingHelpers.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "economy/shop/ResolveML.h"
#include "engine/names/Class.h"
#include "match/events/SocketQueue.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/LocalTurnManager.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "presentation/sound/SoundPlayer.h"
#include "server/commands/Server.h"
#include "server/reports/AnalyticsWrapper.h"
#include "spells/hint/ModalInspiration.h"

struct InspirationManager::ParentState : MonoState {
  void enter(const Map&) override { m().onBecameUnpaid(); }
  // The empty default is what makes StateIdle ignore a tap.
  virtual void tapInspire() {}
  InspirationManager& m() const { return *machine<InspirationManager>(); }
};

struct InspirationManager::StateNotPaid : ParentState {
  void tapInspire() override {
    const Player& player = node().need<LocalPlayerManager>().lowerPlayer();
    // The refusals come before the price, so nobody is led to buy credits for a hint that would
    // then be denied.
    if (player.hasPlayedLastTurn()) {
      ModalMessage::Sorry(localized(
          "You have already played your last turn.\n\nInpsiration is no longer available."));
      return;
    }
    // With a limit of 3, payments are accepted at 0, 1 and 2 uses and refused at 3. Opening the
    // list again in StatePaid does not pass through here.
    if (m()._uses >= m()._maxUses) {
      ModalMessage::Sorry(
          localized("You can only use the inspire feature {0} per game.", {m()._maxUses}));
      return;
    }
    auto cost = SettingHelpers::settingOML(Setting::HintCost);
    if (cost->canAfford())
      pay(player);
    else
      ResolveML(cost, later(this, [this] { tapInspire(); }));
  }
  void pay(const Player& player);
};

struct InspirationManager::StatePaid : ParentState {
  void enter(const Map& parameters) override {
    // The parent raises onBecameUnpaid first; listeners must therefore let the later onBecamePaid
    // win.
    ParentState::enter(parameters);
    node().need<LocalTurnManager>().onEndedTurn.listen(this, [this] { toState<StateNotPaid>(); });
    m().onBecamePaid();
    m().onInspiredUsed();
    // Counting here and not in pay() makes a payment restored by wasPaid() use up one of the
    // allowed times too.
    ++m()._uses;
  }
  void tapInspire() override { ModalInspiration::MakeForHand(); }
};

// Until the first turn begins.
struct InspirationManager::StateIdle : ParentState {
  void enter(const Map& parameters) override {
    ParentState::enter(parameters);
    node().need<MatchState>().onPreTurn.listen(this, [this](Turn&) { toState<StateNotPaid>(); });
  }
};

void InspirationManager::StateNotPaid::pay(const Player& player) {
  // Fetched before toState() leaves this state, so that the calls after the change need nothing
  // from it.
  InspirationManager& manager = m();
  SoundPlayer::PlaySound("sfxInspireCredits");
  AnalyticsWrapper::ItemSpent(AnalyticsWrapper::AcquisitionType::Soft, "game", 1, "5");
  Server::GameInspire();
  toState<StatePaid>();
  manager.after(0.5f, ModalInspiration::MakeForHand);  // also when the turn has ended by then
  manager.node().need<SocketQueue>().send(SocketQueue::EventCode::InpsirePaid, player.playerId(),
                                          false);
}

void InspirationManager::describe(Class<InspirationManager>& c) {
  c.operation("tapInspire", &InspirationManager::tapInspire)
      .operation("setAllowed", &InspirationManager::setAllowed);
  c.operation("closeModal", &InspirationManager::closeModal)
      .operation("wasPaid", &InspirationManager::wasPaid);
  c.states<StateIdle, StateNotPaid, StatePaid>();
}

void InspirationManager::create() {
  MonoStateMachine::create();
  _maxUses = TypeSelect::Select("gameboards", 1)->getInt("max_inspires");
  node().need<HumanInterfaceManager>().onTapInsire.listen(this, [this] { tapInspire(); });
  // The correction waits for the visuals, while the limit above is read at once.
  node().need<HumanInterfaceManager>().onVisualsCreated.listen(this, [this] { takeBackOpening(); });
}

// The app was ended with the list open, and the room's events say that it still is.
void InspirationManager::takeBackOpening() {
  // Sends the same event as ModalInspiration::close() would have sent, and nothing if the player
  // is not marked as viewing.
  const Player& player = node().need<LocalPlayerManager>().lowerPlayer();
  if (player.isViewingInspire())
    node().need<SocketQueue>().send(SocketQueue::EventCode::InpsireClosed, player.playerId(),
                                    false);
}

void InspirationManager::start() { toState<StateIdle>(); }

void InspirationManager::tapInspire() {
  // The switch holds back taps only: setAllowed(false) leaves the state, and so a payment already
  // made, as it is.
  if (_allowed) state<ParentState>()->tapInspire();
}

bool InspirationManager::isPaid() const { return state<StatePaid>(); }

void InspirationManager::wasPaid() {
  // Acts only in StateNotPaid, so a repeated call does not count a second use. Unlike pay(), it
  // makes no sound, reports no spending and opens no list.
  if (state<StateNotPaid>()) toState<StatePaid>();
}

void InspirationManager::closeModal() { MonoModal::CloseModalsOfType<ModalInspiration>(); }
