/*
 * Describes the component without fields or operations of its own.
 */
#include "core/root/Context.h"

#include "engine/names/Class.h"

void Context::describe(Class<Context>&) {}
