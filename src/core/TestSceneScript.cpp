/*
 * Calls SharedPreRound.Make by name with three empty values when it starts.
 */
#include "core/TestSceneScript.h"

#include "engine/scene/Node.h"
#include "engine/values/Class.h"

void TestSceneScript::describe(Class<TestSceneScript>&) {}
void TestSceneScript::start() { NamedCall::Parse("SharedPreRound.Make").run(node(), {Value(), Value(), Value()}); }
