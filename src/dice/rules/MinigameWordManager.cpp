/*
 * Sends a word that is in the list and new in this game on to be scored, and turns down the
 * others.
 */
#include "dice/rules/MinigameWordManager.h"

#include "dice/rules/Minigame.h"
#include "dice/views/SharedMinigameSelection.h"
#include "match/words/TurnValidation.h"

void MinigameWordManager::tryWord(const std::string& word) {
  if (TurnValidation::IsWord(word) && checkWord(word))
    foundWord(word);
  else
    badGuess();
}

void MinigameWordManager::foundWord(const std::string& word) {
  _m.sharedSelection()->clearDisplaySuccess();
  _foundWords.insert(word);
  // A "QU" die counts as two letters here.
  _m.rewardManager().giveScore(int(word.size()));
}

void MinigameWordManager::badGuess() { _m.sharedSelection()->clearDisplayFailed(); }
