#pragma once
#include "core/machines/MonoStateMachine.h"

class ClubBoard;

// Builds or finds the club's board for the main screen, and shows it while the club panel does.
class ClubBoardManager : public MonoStateMachine {
  DESCRIBED(ClubBoardManager, MonoStateMachine)
 public:
  class StateCreation;
  class StateActive;
  class StateDisabled;

  // None before the arrival queue is over, and before a club event runs.
  Ref<ClubBoard> board;
  static Ref<ClubBoard> Board();  // of the current context

  Event<> onPostBoardUnpaused;
  Event<bool> updateInputAvailable;

  bool postBoardPaused() const { return _postBoardPaused; }
  void pausePostBoardAnims(bool paused);  // a cleared board waits with its celebration
  bool inputActive() const { return _inputActive; }
  void setInputActive(bool active);
  void toBoardInfo() {}

  void start() override;

 private:
  void createBoard();
  void takeUp();
  void boardCreated();
  void openClub();
  void setOpen(bool open);
  void determineState();

  bool _open = false, _postBoardPaused = false, _inputActive = true;
  Subscription _firstVisit, _created;
};
