/*
 * Builds one endless sequence in which each sparkle turns while it grows and shrinks within one
 * second, followed by a second of rest.
 */
#pragma once
#include <vector>

#include "engine/scene/Node.h"
#include "engine/tween/Tween.h"

// Lets them twinkle one after the other, for ever.
inline Tween twinkle(const std::vector<Ref<Node>>& sparkles) {
  Sequence all;
  for (const Ref<Node>& sparkle : sparkles) {
    sparkle->setScale(0);
    all.append(Tween::Scale(sparkle, 1, 0.5f))
        .join(Tween::Turn(sparkle, {0, 0, 180}, 1, Spin::Add))
        .join(Tween::Scale(sparkle, 0, 0.5f).delay(0.5f))
        .wait(1);
  }
  return all.loops(-1);
}
