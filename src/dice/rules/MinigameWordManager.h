#pragma once
#include <set>
#include <string>

class Minigame;

// Judges words: each of the word list counts once in a game.
class MinigameWordManager {
 public:
  explicit MinigameWordManager(Minigame& m) : _m(m) {}

  void tryWord(const std::string& word);
  bool checkWord(const std::string& word) const { return !_foundWords.contains(word); }

 private:
  void foundWord(const std::string& word);
  void badGuess();

  Minigame& _m;
  std::set<std::string> _foundWords;
};
