/*
 * Measures two costs of the presentation: a frame of the Game scene while a burst of 200 coins
 * flies, and a call that plays a sound by name. Both need their scene objects before the timed
 * loop, and both clear away what they started.
 */
#include <benchmark/benchmark.h>

#include "base/Clock.h"
#include "core/canvas/CanvasManager.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "engine/sound/SoundSource.h"
#include "frame.h"
#include "presentation/flights/ABAnimation.h"
#include "presentation/sound/SoundPlayer.h"

// A whole frame, drawing apart, while 200 coins are on their way.
static void frameOf200Flights(benchmark::State& state) {
  Scene::Load("Game");
  for (int i = 0; i < 3; ++i) frame();
  ABAnimation::Burst_Sprite(Sequence(), ABAnimation::Anim_PopFly, "icons/currency/coin", Vector{},
                            Vector{3, 8}, 200, 1e5f, 0);
  // Takes the first frame after the burst out of the timing.
  frame();
  for (auto _ : state) frame();
  // Removes the coins once the loop is over, so they don't burden the benchmarks that run
  // afterwards in this process.
  for (Node* coin : CanvasManager::GetLayer(CanvasManager::Layer::TopMost).children())
    destroy(coin);
  frame();
}
BENCHMARK(frameOf200Flights);

// What the game pays for each effect that it plays by name.
static void playSound(benchmark::State& state) {
  // The library may call this function several times while it looks for an iteration count, so the
  // player is made only if there is none yet.
  if (!SoundPlayer::Singleton) Resources::Get<Template>("shared/soundPlayer")->make();
  for (auto _ : state) {
    SoundPlayer::PlaySound("sfxTilePickup");
    state.PauseTiming();
    // Silences the sources between rounds, untimed, so that playing sounds don't pile up over
    // thousands of iterations.
    for (SoundSource* source : SoundPlayer::Singleton->node().allBelow<SoundSource>())
      source->stop();
    state.ResumeTiming();
  }
}
BENCHMARK(playSound);
