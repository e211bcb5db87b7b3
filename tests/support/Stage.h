#pragma once
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/scene/App.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

// A whole small app without window, sound card or network, for one test: fixed frames, a clock that stands still
// between them, every Global at its first value, an empty data folder. An error logged during the test fails it unless
// expected.
class Stage {
 public:
  Stage();
  ~Stage();

  void frame(int count = 1, float seconds = 1.0f / 60);
  void run(float seconds);  // in frames of 1/60

  Node& node(std::string_view path) const;  // fails the test when there is none
  const std::vector<std::string>& log() const { return _log; }
  void expectError(std::string part) { _expected.push_back(std::move(part)); }

 private:
  std::vector<std::string> _log, _expected;
  Subscription _logged;
};
