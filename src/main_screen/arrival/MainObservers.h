#pragma once
#include <functional>
#include <map>
#include <vector>

#include "base/Currency.h"
#include "core/machines/MonoStateMachine.h"

// Turns the rewards that wait in the player's rows into their screens, one at a time: first as the
// last step of the arrival queue, then whenever one comes while the main screen is open.
class MainObservers : public MonoStateMachine {
  DESCRIBED(MainObservers, MonoStateMachine)
 public:
  static constexpr int PuzzlePieceCurrencyId = Currency::PuzzlePieces;

  class ParentState;
  class StateQueueInProgress;
  class StateIdle;
  class StatePause;
  class StatePuzzlePieceConvert;
  class StateConvertPacks;
  class StateClubTileConvert;
  class StateConvertSpellCurrencies;
  class StateConvertTournamentPoints;
  class StateEloTierUp;

  void queueTap(std::function<void()> callback);  // calls back once nothing waits any more
  void whenIdle(std::function<void()> action);    // at once, unless something is being presented
  // What is being presented goes on, and nothing follows it. Counted: one unpause() for each.
  void pause();
  void unpause();
  void whenUnpaused(std::function<void()> action);  // at once, unless it is paused

  Held<TypeRow> expectedEloTier() const;  // the league that the player's trophies reach
  bool eloTierReady() const;              // it is higher than the player's

  void create() override;

 private:
  struct Reward;
  static const std::vector<Reward>& Rewards();
  bool present(bool liveOnly);
  void rowsChanged();

  int _pauses = 0;
  std::function<void()> _queueTapCallback;
  std::vector<std::function<void()>> _whenIdle, _whenUnpaused;
  // With the amount that waited then, as long as that has not changed.
  std::map<const Reward*, double> _presented;
};
