#include "spells/hint/InspirationManager.h"

#include "engine/names/Class.h"

void InspirationManager::describe(Class<InspirationManager>&) {}
