#pragma once
#include <fstream>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/Event.h"

class Node;

// Whether each sound stands beside its event: tells with the time what was touched (>), what came
// on the screen (+) and went (-), and what was played (*). With SOUNDS set, a test also leaves it
// in build/sounds.
class SoundLog {
 public:
  struct Entry {
    double time;
    char sign;
    std::string what;
  };

  static SoundLog Current;  // of the running test

  void begin();  // again whenever the app starts anew
  void watch();  // also what comes and goes, from now on: that takes time
  void touched(std::string_view what) { write('>', what); }
  const std::vector<Entry>& entries() const { return _entries; }

 private:
  static void collect(const Node& node, std::set<std::string>& views);
  void look();
  void write(char sign, std::string_view what);

  std::vector<Entry> _entries;
  std::ofstream _file;
  bool _watches = false;
  std::set<std::string> _seen;
  Subscription _played, _framed;
};
