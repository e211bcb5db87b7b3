#include "main_screen/arrival/MainObservers.h"

#include "club_board/board/ClubBoardSlots.h"
#include "club_board/hand/ModalTileResolver.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "economy/leaderboard/SharedAnimatedLeaderboard.h"
#include "economy/leagues/SharedEloTierReached.h"
#include "economy/packs/ModalPackOpen.h"
#include "economy/puzzles/SharedPuzzleExchange.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "main_screen/arrival/MainQueue.h"
#include "main_screen/events/EventSync.h"
#include "server/commands/Server.h"

static double held(int currency) { return std::max(0, Game::Me->amountOf(currency)); }

// --- States ---

class MainObservers::ParentState : public MonoState {
 protected:
  Ref<MainObservers> m() const { return machine<MainObservers>(); }
  std::function<void()> allDone();  // back to idle, when it is called
};

class MainObservers::StatePause : public ParentState {};

// Whatever ends leads here, and from here to the next reward that waits.
class MainObservers::StateIdle : public ParentState {
  void enter(const Map&) override {
    if (m()->_pauses > 0) {
      toState<StatePause>();
      return;
    }
    if (m()->present(false)) return;
    if (auto goOn = std::exchange(m()->_queueTapCallback, {})) goOn();
    for (const auto& action : std::exchange(m()->_whenIdle, {})) action();
  }
};

std::function<void()> MainObservers::ParentState::allDone() {
  return later(this, [this] { toState<StateIdle>(); });
}

// Until the arrival queue reaches its last step.
class MainObservers::StateQueueInProgress : public ParentState {
  void enter(const Map&) override {
    auto* queue = GetComponent<MainQueue>();
    if (!queue || queue->completed()) toState<StateIdle>();
  }
};

class MainObservers::StatePuzzlePieceConvert : public ParentState {
  void enter(const Map&) override { SharedPuzzleExchange::Make(allDone()); }
};

class MainObservers::StateConvertPacks : public ParentState {
  void enter(const Map&) override {
    ModalPackOpen::Make(ModalPackOpen::Everything)->onClose.listen(this, allDone());
  }
};

class MainObservers::StateConvertSpellCurrencies : public StateConvertPacks {};

class MainObservers::StateClubTileConvert : public ParentState {
  void enter(const Map&) override { ModalTileResolver::Make(allDone()); }
};

// The server counts them first; the standings then show where they have led.
class MainObservers::StateConvertTournamentPoints : public ParentState {
  void enter(const Map&) override {
    const float amount = float(held(Currency::TournamentPoints));
    Server::EventsConvertPoints(later(this, [this, amount](const auto& request) {
      if (request->code() != 1) return allDone()();
      SharedAnimatedLeaderboard::MakeForCurrentEvent(
          EventSync::Tournament, amount,
          [done = allDone()](SharedAnimatedLeaderboard& board) { board.callback = done; });
    }));
  }
};

// A league that the player has been in before is not celebrated again.
class MainObservers::StateEloTierUp : public ParentState {
  void enter(const Map&) override {
    auto league = m()->expectedEloTier();
    if (Game::Me->personal()->getInt("best_elo_tier") < league->id())
      SharedEloTierReached::Make(league, allDone());
    else
      Server::LobbyEloTierSet(league->id(), [done = allDone()](const auto&) { done(); });
  }
};

// --- What there is to present ---

struct MainObservers::Reward {
  const StateClass& state;
  double (*waiting)(const MainObservers&);  // above 0: how much of it
  bool live = true;                         // also when it comes while the screen is idle
};

const std::vector<MainObservers::Reward>& MainObservers::Rewards() {
  using Observers = const MainObservers&;
  static const std::vector<Reward> inOrder{
      {StateClass::Of<StatePuzzlePieceConvert>(),
       [](Observers) { return held(PuzzlePieceCurrencyId); }},
      {StateClass::Of<StateConvertPacks>(),
       [](Observers) { return double(Game::Me->getRowSet("spell_packs").sum("amount")); }},
      {StateClass::Of<StateClubTileConvert>(),
       [](Observers) {
         return double(ClubBoardSlots::HandTotal() - ClubBoardSlots::HandMaximum());
       }},
      {StateClass::Of<StateConvertSpellCurrencies>(),
       [](Observers) {
         double spells = 0;
         for (int currency : Currency::Spells) spells += held(currency);
         return spells;
       }},
      {StateClass::Of<StateConvertTournamentPoints>(),
       [](Observers) { return held(Currency::TournamentPoints); }},
      {StateClass::Of<StateEloTierUp>(),
       [](Observers o) { return o.eloTierReady() ? double(o.expectedEloTier()->id()) : 0; },
       false}};
  return inOrder;
}

// What was presented and still waits unchanged has been refused by the server: it is left for the
// next arrival.
bool MainObservers::present(bool liveOnly) {
  for (const Reward& reward : Rewards()) {
    const double waiting = reward.waiting(*this);
    if (waiting <= 0 || (liveOnly && !reward.live) || !_presented.emplace(&reward, waiting).second)
      continue;
    toState(reward.state);
    return true;
  }
  return false;
}

void MainObservers::rowsChanged() {
  std::erase_if(_presented,
                [this](const auto& shown) { return shown.first->waiting(*this) != shown.second; });
  // The rest of the reply comes first, and the screen that caused it may want to pause.
  if (state<StateIdle>()) nextFrame(later(state(), [this] { present(true); }));
}

// --- The machine ---

void MainObservers::describe(Class<MainObservers>& c) {
  c.operation("pause", &MainObservers::pause).operation("unpause", &MainObservers::unpause);
  c.states<StateQueueInProgress, StateIdle, StatePause, StatePuzzlePieceConvert, StateConvertPacks,
           StateClubTileConvert, StateConvertSpellCurrencies, StateConvertTournamentPoints,
           StateEloTierUp>();
}

void MainObservers::create() {
  MonoStateMachine::create();
  for (const char* rows : {"currencies", "spell_packs", "letter_tiles"}) {
    Game::Me->getRowSet(rows).onUpdate.listen(this, [this](OstrandRow&) { rowsChanged(); });
    Game::Me->getRowSet(rows).onDelete.listen(this, [this](OstrandRow&) { rowsChanged(); });
  }
  toState<StateQueueInProgress>();
}

// The last step of the queue: everything that waits is shown, then the callback runs.
void MainObservers::queueTap(std::function<void()> callback) {
  if (!state<StateQueueInProgress>() && !state<StatePause>()) return callback();
  _queueTapCallback = std::move(callback);
  if (!state<StatePause>()) toState<StateIdle>();
}

void MainObservers::whenIdle(std::function<void()> action) {
  if (state<StateIdle>()) return action();
  _whenIdle.push_back(std::move(action));
}

void MainObservers::pause() {
  ++_pauses;
  if (state<StateIdle>() || state<StateQueueInProgress>()) toState<StatePause>();
}

// What an earlier step of the arrival has paused goes on waiting for its turn, or a pack would open
// over that step's dialog. For a newcomer no turn comes: his queue has ended at the tutorial.
void MainObservers::unpause() {
  if (_pauses == 0 || --_pauses > 0) return;
  if (state<StatePause>()) {
    if (_queueTapCallback || MainQueue::OnboardingIsDue())
      toState<StateIdle>();
    else
      toState<StateQueueInProgress>();
  }
  for (const auto& action : std::exchange(_whenUnpaused, {})) action();
}

void MainObservers::whenUnpaused(std::function<void()> action) {
  if (_pauses == 0) return action();
  _whenUnpaused.push_back(std::move(action));
}

Held<TypeRow> MainObservers::expectedEloTier() const {
  auto reached = TypeSelect::Select("elo_tiers")
                     ->where("min_count", "<=", held(Currency::Trophies))
                     ->sort("id");
  return reached.empty() ? nullptr : reached.back();
}

bool MainObservers::eloTierReady() const {
  auto expected = expectedEloTier();
  return expected && Game::Me->eloTier()->id() < expected->id();
}
