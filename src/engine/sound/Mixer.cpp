/*
 * Works out the volume and pitch of each sound group from named parameters and three fades. Set()
 * and MoveTo() change the parameters and the targets of two fades; the third follows whether
 * speech sounds. Frame() moves all three on before it steps the sound sources, so these find the
 * levels of the current frame.
 */
#include "engine/sound/Mixer.h"

#include <algorithm>
#include <array>
#include <map>
#include <string>

#include "base/Global.h"
#include "base/Log.h"
#include "engine/sound/SoundSource.h"

namespace {
// A level on its way to another one.
struct Fade {
  float level = 1, target = 1, left = 0;

  void step(float seconds) {
    // Covers the share of the remaining way that the step has of the remaining time: from 1 to 0
    // with 2 seconds left, half a second gives 0.75 and leaves 1.5.
    level = left <= 0 || seconds >= left ? target : level + (target - level) * seconds / left;
    left = std::max(0.0f, left - seconds);
  }
};

struct Snapshot {
  std::string_view name;
  bool isForMusic;  // else for all but voices
  float level;
};
}  // namespace

static constexpr std::array snapshots{
    Snapshot{"TransitionMusicOn", true, 1}, Snapshot{"TransitionMusicOff", true, 0},
    Snapshot{"Base", false, 1}, Snapshot{"VoicesCalled", false, 0.25f}};

using Parameters = std::map<std::string, float, std::less<>>;
static Global<Parameters> parameters{
    Parameters{{"SFXVolume", 0}, {"MusicVolume", 0}, {"VoicesVolume", 0}, {"MusicPitch", 1}}};
static Global<Fade> music, allButVoices, underSpeech;

void Mixer::Set(std::string_view parameter, float value) {
  auto found = parameters->find(parameter);
  if (found == parameters->end())
    return Log::Warning("The mixer has no parameter " + std::string(parameter));
  found->second = value;
}

float Mixer::Get(std::string_view parameter) {
  auto found = parameters->find(parameter);
  return found == parameters->end() ? 0 : found->second;
}

void Mixer::MoveTo(std::string_view name, float seconds) {
  auto snapshot = std::ranges::find(snapshots, name, &Snapshot::name);
  if (snapshot == snapshots.end())
    return Log::Warning("The mixer has no snapshot " + std::string(name));
  Fade& fade = snapshot->isForMusic ? music : allButVoices;
  fade.target = snapshot->level;
  fade.left = std::max(0.0f, seconds);
  // With no time left this jumps to the target at once; otherwise it changes nothing yet.
  fade.step(0);
}

float Mixer::Volume(SoundGroup group) {
  // Indexed by SoundGroup, so the order must match the enum.
  static constexpr std::array names{"SFXVolume", "SFXVolume", "MusicVolume", "VoicesVolume"};
  // The parameters count downwards: 0 is full volume and 1 is silence.
  float volume = 1 - std::clamp(Get(names[size_t(group)]), 0.0f, 1.0f);
  if (group == SoundGroup::Voices) return volume;
  if (group != SoundGroup::Music) return volume * allButVoices->level;
  // The lower level counts rather than the product: 0.25 and 0.35 give 0.25.
  return volume * music->level * std::min(allButVoices->level, underSpeech->level);
}

float Mixer::Pitch(SoundGroup group) { return group == SoundGroup::Music ? Get("MusicPitch") : 1; }

// The music steps back quickly under what speaks, and returns slowly.
static void stepBack() {
  const bool speaks =
      SoundSource::Sounds(SoundGroup::Priority) || SoundSource::Sounds(SoundGroup::Voices);
  const float target = speaks ? 0.35f : 1;
  // Without this the time would be set anew in each frame and the fade would not arrive on time.
  if (underSpeech->target == target) return;
  underSpeech->target = target;
  underSpeech->left = speaks ? 0.1f : 1;
}

void Mixer::Frame(float seconds) {
  stepBack();
  underSpeech->step(seconds);
  music->step(seconds);
  allButVoices->step(seconds);
  SoundSource::Step(seconds);
}
