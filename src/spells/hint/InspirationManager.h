#pragma once
#include "core/machines/MonoStateMachine.h"

// The paid word hint of a match. One payment opens the list as often as wanted,
// until the player's turn ends.
class InspirationManager : public MonoStateMachine {
  DESCRIBED(InspirationManager, MonoStateMachine)
 public:
  Event<> onInspiredUsed;  // once for each payment
  Event<> onBecamePaid;
  Event<> onBecameUnpaid;  // at every change of state, also just before onBecamePaid

  void tapInspire();
  void setAllowed(bool allowed) { _allowed = allowed; }
  bool isPaid() const;
  void wasPaid();  // before the app was started again
  void closeModal();

  void create() override;
  void start() override;

 private:
  struct ParentState;
  struct StateIdle;
  struct StateNotPaid;
  struct StatePaid;

  void takeBackOpening();

  int _maxUses = 0, _uses = 0;
  bool _allowed = true;
};
