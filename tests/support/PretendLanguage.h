#pragma once
#include <set>
#include <string>

#include "support/RealGame.h"

// A game in a language that is English with accents. Every text that is seen without one was never
// translated, unless players wrote it or it is a word of the board, in capitals.
//
//   PretendLanguage language;  // before the game
//   RealGame game;
//   language.watch(game);      // once it has started
class PretendLanguage {
 public:
  explicit PretendLanguage(bool pretend = true);  // else true French
  ~PretendLanguage();

  void watch(RealGame& game);  // from now on, until the app ends
  // What was seen plain, each with the place where it stood.
  std::string report() const;

 private:
  void look();

  RealGame* _game = nullptr;
  std::map<std::string, std::string> _plain;
  std::set<std::string> _known;
  int _frames = 0;
  Subscription _looking;
};
