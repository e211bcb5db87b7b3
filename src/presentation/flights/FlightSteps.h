#pragma once
#include "engine/tween/Tween.h"

// What the paths of ABAnimation and of PolishingAtoB are both made of.
namespace FlightSteps {

// Appends a move with each axis at its own pace, which bends the way.
Sequence curve(Sequence s, Ref<Node> art, Vector to, float seconds, Ease x, Ease y);
// Of its image, else of its group; no tween when it has neither.
Tween fadeOut(Ref<Node> art, float seconds);

}  // namespace FlightSteps
