#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <tuple>
#include <unordered_map>

#include "base/Value.h"

namespace backend {
// Everything runs on one thread, so whatever somebody asks keeps all others waiting. Here they wait
// for their turns: in the order in which they came, but behind everybody else who has made the
// others wait for long.
class Queue {
 public:
  struct Guest {
    int64_t player = 0;   // 0 as long as he has not signed in
    std::string address;  // of his device; empty for this machine
  };
  using Clock = std::function<double()>;  // seconds

  // Nobody can set `clock`. `worked` stands still while this thread does.
  Queue(Clock clock, Clock worked) : _clock(std::move(clock)), _worked(std::move(worked)) {}

  void enter(const Guest& guest, Action work);
  // Lets the next one do his work. Otherwise tells for how many seconds it is nobody's turn unless
  // somebody enters.
  double serve();

 private:
  // What somebody has cost lately.
  struct Burden {
    void add(double seconds);
    double work = 0;  // in seconds
    // How long others have waited for it. Twice as long a piece of work keeps twice as many waiting
    // twice as long, so it counts by its square.
    double waits = 0;
  };
  struct Line {
    std::shared_ptr<Burden> own, home;
    bool areStrangers = false;  // all who have not signed in there
    struct Work {
      int64_t number;  // as they came
      Action run;
    };
    std::deque<Work> works;
    std::tuple<double, double, int64_t> place() const;  // the least is next
    bool isHeavy() const;
    double total(double Burden::*part) const;
  };

  std::shared_ptr<Burden> burdenOf(const std::string& who);
  void forget(double now);

  const Clock _clock, _worked;
  std::map<std::string, Line> _lines;  // those with work to do, by player and address
  std::unordered_map<std::string, std::shared_ptr<Burden>> _burdens;
  int64_t _lastNumber = 0;
  double _forgotAt = 0, _restsUntil = 0;
};
}  // namespace backend
