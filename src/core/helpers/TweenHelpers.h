#pragma once
#include <string>

#include "core/canvas/CanvasManager.h"
#include "engine/tween/Tween.h"

class Particles;

// Steps for sequences, and what runs for a while.
class TweenHelpers {
 public:
  static Sequence& AppendSound(Sequence& sequence, const std::string& path, float volume = 1,
                               float pitch = 1, bool forcePlay = false);
  static Sequence& AppendCallback(Sequence& sequence, std::function<void()> action);
  // It stays where it is.
  static Sequence& AppendLayer(Sequence& sequence, Ref<Node> t, CanvasManager::Layer layer);

  // Calls that overlap emit until the last one ends.
  static void EmitFor(Ref<Particles> particleSystem, float duration);
  // Keeps the anchored position.
  static Tween DOSizeDeltaFixed(Ref<Node> rect, Vector size, float duration);
};
