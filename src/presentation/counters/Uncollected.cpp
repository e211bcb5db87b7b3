/*
 * Keeps a shared list of rewards held back from the counters; the constructor adds one, collect()
 * takes it out, and both announce the change.
 */
#include "presentation/counters/Uncollected.h"

#include <algorithm>

Uncollected::Uncollected(Held<OstrandML> reward) : _reward(std::move(reward)) {
  Rewards->push_back(_reward);
  OnChange();
}

void Uncollected::collect() {
  // Emptying the member first makes a second call, such as the destructor's, do nothing.
  const Held<OstrandML> mine = std::exchange(_reward, {});
  if (!mine) return;
  // Only one: the dialog that takes over what was held back for it has the same.
  const auto place = std::ranges::find(*Rewards, mine);
  if (place != Rewards->end()) Rewards->erase(place);
  OnChange();
}

static bool isSameCell(const OstrandML& a, const OstrandML& b) {
  const auto* one = dynamic_cast<const OstrandMLLeafCell*>(&a);
  const auto* other = dynamic_cast<const OstrandMLLeafCell*>(&b);
  // Cells without a row match nothing, or two missing rows would count as the same.
  if (!one || !other || !one->row()) return false;
  return one->row() == other->row() && one->column() == other->column();
}

// Matching parts add up over the rewards: two that hold 50 of the counted cell give 100.
double Uncollected::In(const OstrandML& counted) {
  double sum = 0;
  for (const Held<OstrandML>& reward : *Rewards)
    for (const Held<OstrandML>& part : reward->tokens())
      for (const Held<OstrandML>& token : counted.tokens())
        if (isSameCell(*part, *token)) sum += part->target();
  return sum;
}
