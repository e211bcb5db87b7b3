/*
 * Describes the component without fields, as it only hosts timers.
 */
#include "core/root/DelayHost.h"

#include "engine/names/Class.h"

void DelayHost::describe(Class<DelayHost>&) {}
