#pragma once
#include "base/Global.h"
#include "data/expressions/OstrandML.h"

// What a dialog still offers although the server has given it already. The counters leave it out
// until the player collects it, or the dialog is gone.
class Uncollected {
 public:
  explicit Uncollected(Held<OstrandML> reward);
  ~Uncollected() { collect(); }
  Uncollected(const Uncollected&) = delete;
  void collect();

  static double In(const OstrandML& counted);  // how much of what that expression counts

  static inline Global<Event<>> OnChange;

 private:
  static inline Global<std::vector<Held<OstrandML>>> Rewards;

  Held<OstrandML> _reward;
};
