#pragma once
#include "core/helpers/Countdown.h"
#include "main_screen/events/EventSync.h"
#include "main_screen/shell/Panel.h"

class AdPlacement;
class SharedItemSwapper;
class Text;

// The middle panel: the way into a match, with the day's tournament and the player's league.
class SharedPanelPlay : public Panel {
  DESCRIBED(SharedPanelPlay, Panel)
 public:
  static Ref<SharedPanelPlay> Make();
  void make();

  void tapPlay();  // may first offer an advertisement, or more spells
  void tapEndsHelp();
  void tapTier();
  void tapLeague();
  void tapPuzzle();

  void onFocus() override;
  void start() override;
  void frame() override;

 private:
  static void doPlay();
  static Ref<AdPlacement> checkForActivePlacement();
  void followTournament();
  void show();
  void updatePuzzleButton();

  Ref<Node> _buttonPuzzleClaim;
  Ref<Text> _endsInText;
  Ref<SharedItemSwapper> _avatar;
  Held<EventSync::Event> _event;  // the tournament
  Countdown _countdown;
};
