/*
 * Declares the dialog that keeps its own copy of the running puzzle and moves between four states
 * according to the player's rows.
 */
#pragma once
#include "core/dialogs/MonoModal.h"
#include "core/helpers/Countdown.h"
#include "economy/puzzles/RunningPuzzle.h"

class Button;
class MonoTray;
class Text;

// The running puzzle with its reward and the player's extra pieces.
class ModalPuzzle : public MonoModal {
  DESCRIBED(ModalPuzzle, MonoModal)
 public:
  struct StateInProgress : MonoState {};
  struct StateReady : MonoState {};
  // Lasts from the tap on the claim until detectState runs again; tapClaim does nothing meanwhile,
  // so a reward is not asked for twice.
  struct StateClaiming : MonoState {};
  struct StateComplete : MonoState {};

  static Ref<ModalPuzzle> Make();  // none while no puzzle runs
  void tapClaim();
  void tapAskPuzzle();
  void tapPuzzleBook();
  void tapTimerLeftArea();

  void frame() override;

 private:
  void make(const RunningPuzzle& puzzle);
  void detectState();
  void askClub();

  Ref<MonoTray> _gridExtraPieces;
  Ref<Text> _timeLeftText, _completionsText, _foundText;
  Ref<Button> _puzzleAskButton;
  RunningPuzzle _puzzle;
  Countdown _countdown;
};
