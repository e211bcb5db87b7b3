/*
 * Registers by name the event that animateOut() raises.
 */
#include "core/dialogs/BlockerListeners.h"

#include "engine/names/Class.h"

void BlockerListeners::describe(Class<BlockerListeners>& c) {
  c.event("onAnimateOut", &BlockerListeners::onAnimateOut);
}
