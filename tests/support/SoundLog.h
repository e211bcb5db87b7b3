#pragma once
#include <fstream>
#include <set>
#include <string>
#include <string_view>

#include "base/Event.h"

class Node;

// Whether each sound stands beside its event: with SOUNDS set, a test leaves build/sounds/TEST.txt, which tells with
// the time what was touched (>), what came on the screen (+) and went (-), and what was played (*).
class SoundLog {
 public:
  void begin();  // again whenever the app starts anew
  void touched(std::string_view what) { write("> ", what); }

 private:
  static void collect(const Node& node, std::set<std::string>& views);
  void look();
  void write(std::string_view sign, std::string_view what);

  std::ofstream _file;
  std::set<std::string> _seen;
  Subscription _played, _framed;
};
