/*
 * Registers the component without binding any fields or operations to it.
 */
#include "economy/shop/Trading.h"

#include "engine/names/Class.h"

void Trading::describe(Class<Trading>&) {}
