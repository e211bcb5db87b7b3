/*
 * Keeps the effects that have begun and not ended, without duplicates, and steps them in the order
 * in which they began.
 */
#include "engine/effects/Effect.h"

#include <algorithm>
#include <vector>

#include "base/Clock.h"
#include "base/Global.h"

static Global<std::vector<Effect*>> effects;

void Effect::begin() {
  if (std::find(effects->begin(), effects->end(), this) == effects->end()) effects->push_back(this);
}

void Effect::end() { std::erase(*effects, this); }

void Effect::StepAll() {
  // Goes by index because a step may begin another effect, and push_back can invalidate iterators.
  for (size_t i = 0; i < effects->size(); ++i) (*effects)[i]->step(Clock::App().frame);
}
