/*
 * Runs the named call SharedPreRound.Make on its own node at start, with three default-constructed
 * values as arguments.
 */
#include "core/root/TestSceneScript.h"

#include "engine/names/Class.h"
#include "engine/scene/Node.h"

void TestSceneScript::describe(Class<TestSceneScript>&) {}
void TestSceneScript::start() {
  NamedCall::Parse("SharedPreRound.Make").run(node(), {Value(), Value(), Value()});
}
