/*
 * Registers Context with an empty description that adds no names.
 */
#include "core/Context.h"

#include "engine/values/Class.h"

void Context::describe(Class<Context>&) {}
