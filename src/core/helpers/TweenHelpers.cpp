/*
 * Appends sounds, callbacks and layer changes to sequences, and lets particles emit for a limited
 * time. EmitFor adds an entry to a shared list, and endEmission, run after the delay, takes one
 * out and stops the system when it has none left.
 */
#include "core/helpers/TweenHelpers.h"

#include "core/canvas/TransformExtensions.h"
#include "core/root/Game.h"
#include "engine/effects/Particles.h"
#include "presentation/sound/SoundPlayer.h"

Sequence& TweenHelpers::AppendSound(Sequence& sequence, const std::string& path, float volume,
                                    float pitch, bool forcePlay) {
  // Copies the arguments, since the sequence may run this after the caller's path is gone.
  return sequence.call([=] { SoundPlayer::PlaySound(path, volume, pitch, forcePlay); });
}

Sequence& TweenHelpers::AppendCallback(Sequence& sequence, std::function<void()> action) {
  return sequence.call(std::move(action));
}

Sequence& TweenHelpers::AppendLayer(Sequence& sequence, Ref<Node> t, CanvasManager::Layer layer) {
  return sequence.call([t, layer] {
    // The node may be gone when the step runs.
    if (t) TransformExtensions::SetCanvasLayer(*t, layer, true);
  });
}

// One for each call that still runs.
static Global<std::vector<Ref<Particles>>> ParticleSystemEmitStack;

static void endEmission(const Ref<Particles>& particleSystem) {
  auto& running = *ParticleSystemEmitStack;
  auto entry = std::find(running.begin(), running.end(), particleSystem);
  // Removes a single entry: with two calls running, the first to end leaves one behind and
  // emission goes on.
  if (entry != running.end()) running.erase(entry);
  bool last = std::find(running.begin(), running.end(), particleSystem) == running.end();
  if (last && particleSystem) particleSystem->emitting = false;
}

void TweenHelpers::EmitFor(Ref<Particles> particleSystem, float duration) {
  ParticleSystemEmitStack->push_back(particleSystem);
  particleSystem->emitting = true;
  particleSystem->play();
  Game::DelayedCallback([particleSystem] { endEmission(particleSystem); }, duration);
}

Tween TweenHelpers::DOSizeDeltaFixed(Ref<Node> rect, Vector size, float duration) {
  return Tween::Size(rect, size, duration);
}
