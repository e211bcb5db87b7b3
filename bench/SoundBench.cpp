/*
 * Measures one sound effect in two steps: making a clip from the file's bytes, and starting a
 * source whose clip is ready. Reading the file, opening the device and waiting for the clip's
 * buffer stay outside the timing.
 */
#include <benchmark/benchmark.h>

#include <chrono>
#include <thread>

#include "base/Files.h"
#include "engine/scene/Node.h"
#include "engine/scene/Resources.h"
#include "engine/sound/SoundDevice.h"
#include "engine/sound/SoundSource.h"

static std::string anEffect() { return *Resources::Read("sounds/sfxTilePickup.ogg"); }

// What a frame pays when an effect is heard for the first time...
static void LoadSound(benchmark::State& state) {
  const std::string bytes = anEffect();
  for (auto _ : state) benchmark::DoNotOptimize(SoundClip::FromBytes(bytes));
}
BENCHMARK(LoadSound);

// ... and for every sound that starts.
static void StartSound(benchmark::State& state) {
  // Picks OpenAL Soft's silent driver, so no sound card is needed. The 0 leaves a value from the
  // environment in force, and it must be set before the device opens.
  setenv("ALSOFT_DRIVERS", "null", 0);
  SoundDevice::Open();
  while (!SoundDevice::Ready()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  SoundSource& source = Node::Make("source").add<SoundSource>();
  // The buffer may come later than the clip, so the loop below waits for it; otherwise the first
  // rounds could time a start without sound data.
  source.clip = SoundClip::FromBytes(anEffect());
  while (!source.clip->buffer()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  for (auto _ : state) source.play();
  source.stop();
}
BENCHMARK(StartSound);
