/*
 * Gathers dice into a word while the finger moves and hands the word over when it lifts. A die
 * joins only while the clock runs, next to the last one and once per word.
 */
#include "dice/rules/MinigameSelection.h"

#include <algorithm>

#include "dice/rules/Minigame.h"
#include "dice/views/SharedMinigameDie.h"
#include "dice/views/SharedMinigameSelection.h"
#include "presentation/sound/SoundPlayer.h"

bool MinigameSelection::checkLocation(const MinigameDie& die) const {
  if (_selection.empty()) return true;
  // Diagonal neighbours pass, and so does the last die itself, which tryAddLetter turns away.
  return std::abs(die.row() - _selection.back()->row()) <= 1 &&
         std::abs(die.col() - _selection.back()->col()) <= 1;
}

void MinigameSelection::tryAddLetter(SharedMinigameDie& sharedDie) {
  MinigameDie* die = sharedDie.die().get();
  if (!_m.game() || !checkLocation(*die) || std::ranges::count(_selection, die)) return;
  _lastSelected = die;
  _selection.push_back(die);
  sharedDie.setSelected();
  _m.sharedSelection()->updateDisplay(word());
  _m.addLinePoint(sharedDie.node().worldPosition());
  // The last factor is 1.0 for the first die and 1.06 for the second.
  SoundPlayer::PlaySound("sfxTilePickup", 1, 0.94f + 0.06f * float(_selection.size()));
}

void MinigameSelection::clear() {
  _m.clearLine();
  // Before the exchange below, since word() reads the selection.
  _m.wordManager().tryWord(word());
  for (MinigameDie* die : std::exchange(_selection, {})) die->sharedDie()->clearSelected();
}

std::string MinigameSelection::word() const {
  std::string letters;
  for (const MinigameDie* die : _selection) letters += die->letter();
  return letters;
}
