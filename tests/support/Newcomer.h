#pragma once
#include <functional>
#include <string>

#include "support/Table.h"

// Starts the app for the first time, and does what the tutorial asks for by real touches, wherever
// it stands. With PICTURES set, all that he sees is left in build/pictures.
class Newcomer {
 public:
  explicit Newcomer(RealGame& game) : _game(game), _table(game) {
    game.withTutorials = true;
    game.launch();
  }

  std::string name = "Mira Moon";
  float readingTime = 0;  // seconds for each line
  bool findsWords = true, playsOnTime = true;
  double firstTurn = 0;  // when it came
  int lastStep = -1;     // of the script

  // Until the main screen greets him with its first gift. `atNewStep` runs when he first sees a
  // step wait.
  void playThrough(const std::function<void()>& atNewStep = {});
  void act();                // once
  void wait(float seconds);  // in long frames

 private:
  void playTurn();
  void look();

  RealGame& _game;
  Table _table;
  int _pictures = 100;
};
