/*
 * Chains globals as they are constructed, newest first, for ResetAll(); constinit makes the head
 * null before the first.
 */
#include "base/Global.h"

static constinit GlobalState* all = nullptr;

GlobalState::GlobalState() : _next(std::exchange(all, this)) {}

void GlobalState::ResetAll() {
  for (GlobalState* state = all; state; state = state->_next) state->reset();
}
