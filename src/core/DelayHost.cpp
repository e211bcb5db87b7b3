/*
 * Registers DelayHost with an empty description that adds no names.
 */
#include "core/DelayHost.h"

#include "engine/values/Class.h"

void DelayHost::describe(Class<DelayHost>&) {}
