/*
 * Makes the onAnimateOut event known by name through the class description.
 */
#include "core/BlockerListeners.h"

#include "engine/values/Class.h"

void BlockerListeners::describe(Class<BlockerListeners>& c) {
  c.event("onAnimateOut", &BlockerListeners::onAnimateOut);
}
