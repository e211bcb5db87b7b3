#pragma once
#include "core/dialogs/MonoModal.h"
#include "core/lists/MonoChicklet.h"
#include "data/binding/TieInDispatcher.h"

class Button;
class MonoTray;

// The button for the reward of a group of puzzles, once each has been completed.
class PuzzleGroupClaimMachine : public MonoStateMachine {
  DESCRIBED(PuzzleGroupClaimMachine, MonoStateMachine)
 public:
  struct StateClaimable;
  struct StateClaiming : MonoState {};
  struct StateClaimed : MonoState {};

  void init(int groupId);
  void tapClaim();

 private:
  int _groupId = 0;
  Ref<Button> _claimButton;
};

// A row of "collections" in the book: its picture, or its silhouette until it has been completed.
class ChickletPuzzleBook : public MonoChicklet, public IDispatchInterceptor {
  DESCRIBED(ChickletPuzzleBook, MonoChicklet)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> d) override;
};

// All puzzles, one group to a page.
class ModalPuzzleBook : public MonoModal {
  DESCRIBED(ModalPuzzleBook, MonoModal)
 public:
  static Ref<ModalPuzzleBook> Make();
  void tapPage(int dir);

 private:
  std::vector<Held<TypeRow>> _collectionGroups;
  size_t _page = 0;
  Ref<MonoTray> _puzzleTray;
  Ref<Button> _leftButton, _rightButton;
  Ref<PuzzleGroupClaimMachine> _rewardMachine;
};
