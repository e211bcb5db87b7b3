#pragma once
#include <deque>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "base/Random.h"
#include "support/RealGame.h"

// A player without a plan. He taps and drags whatever can be touched, types, plays a match now and
// then, waits and restarts the app; the same seed is the same walk. A logged error, a dead end or a
// counter that stays false fails the test, with his last steps and a picture.
class Wanderer {
 public:
  // With trouble, the server refuses, delays or loses some answers, and connections break.
  Wanderer(RealGame& game, int seed, bool withTrouble);
  ~Wanderer();

  void walk(float seconds);  // of game time

  std::string report() const;  // commands and templates that he has met, and those he never met

 private:
  struct Target {
    std::string path;
    Vector at;
  };

  void step();
  void look();
  void portray(const std::map<std::string, Ref<Node>>& views);
  // By chance.
  std::vector<Target> reachableControls(size_t most, const std::set<std::string>& names = {});
  void checkProgress();
  void followRequests();
  void checkCounters();
  std::vector<std::string> falseCounters() const;  // what they show and what the server knows
  void fail(const std::string& why);
  void note(const std::string& what);
  void wait(float seconds);
  void tap(const Target& target);
  bool tapIfFree(const char* path);
  Vector anywhere();
  Vector somethingInTheWorld();

  void tapControl();
  void tapTwice();
  void tapAnywhere();
  void drag();
  void becomeKeen();
  void headForTheTable();
  void playOn();
  void type();
  void rest();
  void leaveApp();
  void restart();
  void breakConnections();

  RealGame& _game;
  const int _seed;
  const bool _withTrouble;
  Random _random;
  double _walked = 0, _lastProgress = 0, _nextCheck = 0, _keenUntil = 0, _lastAnswer = 0;
  std::set<std::string> _templates, _met, _offered;
  std::map<std::string, int> _taps;  // by path
  std::deque<std::string> _steps;
  std::map<std::string, double> _falseSince;  // of falseCounters()
  int _openRequests = 0;
  Subscription _requests;
};
