#pragma once
#include <vector>

#include "base/Random.h"
#include "base/Value.h"

class Stage;
class Turn;

// The person at one device of a match: drags tiles about, shuffles, casts every kind of spell and
// answers its questions at random, plays a word or lets the time run out.
class Bot : public Object {
 public:
  Bot(Stage& stage, uint64_t seed) : _stage(stage), _random(seed) {}

  void act(float seconds);  // what comes to its mind within so many; only while a match runs
  bool isDragging() const { return _isDragging; }

 private:
  bool every(float seconds) { return _random.real(0, seconds) < _seconds; }
  template <class T>
  T anyOf(const std::vector<T>& all) {
    return all.at(size_t(_random.whole(0, int(all.size()))));
  }
  Vector anywhereOnTheTable();

  void plan(const Turn& turn);
  bool answerSpell();
  void drag();
  void drawSpell();
  void castSpell();
  void layWord();

  Stage& _stage;
  Random _random;
  float _seconds = 0;
  bool _isDragging = false;
  const Turn* _planned = nullptr;
  double _playAt = 0;  // seconds left on the clock
};

// What has to be the same on both devices of a match, one line for each thing.
List viewOfEndedTurn(const Turn& turn);
List viewOfRunningTurn(double endsAt);  // also where the tiles in hand lie
