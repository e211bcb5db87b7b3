#include "presentation/motion/CutOut.h"

#include <cmath>
#include <numbers>

#include "core/assets/FactoryHelpers.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"

void CutOut::describe(Class<CutOut>&) {}

Ref<Node> CutOut::Place(const std::string& model, Node& spot) {
  Ref<Node> made = FactoryHelpers::create(model);
  if (!made) made = Node::Make("missing");
  made->setParent(&spot);
  made->setScale(0);
  return made;
}

void CutOut::TurnForEver(Ref<Node> model, float secondsPerTurn) {
  Tween::Turn(model, {0, 360, 0}, secondsPerTurn, Spin::Add)
      .ease(Ease::Linear)
      .loops(-1, Loop::Add);
}

// The root keeps it wide for most of a turn: a slow one would leave it a sliver for seconds.
void CutOut::frame() {
  constexpr float narrowest = 0.15f;
  const float turn = node().parent()->angles().y;
  const float facing = std::cos(turn * std::numbers::pi_v<float> / 180);  // -1: turned away
  const float width = narrowest + (1 - narrowest) * std::sqrt(std::abs(facing));
  node().setAngles({0, -turn, 0});
  node().setScale({std::copysign(width, facing), 1, 1});
}
