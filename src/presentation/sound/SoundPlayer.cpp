/*
 * Gives the whole game static calls for its effects, which find the one live player, load a clip
 * and end in SoundPool::play(). Ordinary sounds pass through playSound(), which varies the pitch
 * and lifts jingles out of the crowd; priority and looping sounds go straight to the pool and get
 * neither. Taps are heard here too, and get a sound of their own if nothing else began.
 */
#include "presentation/sound/SoundPlayer.h"

#include <algorithm>
#include <stdexcept>

#include "base/Clock.h"
#include "base/Random.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/scene/Node.h"
#include "engine/ui/Input.h"

namespace Tarnwell::Audio {

void SoundPlayer::describe(Class<SoundPlayer>& c) {
  c.field("priorityGroup", &SoundPlayer::priorityGroup).field("_varied", &SoundPlayer::_varied);
  c.global("PlaySound", &SoundPlayer::PlaySound);
}

void SoundPlayer::create() {
  // A second player goes with its node before it has made any sources or listens for taps.
  if (Singleton) return destroy(node());
  Singleton = this;
  // This override replaces the pool's create(), which has to be called for the first sources to
  // exist.
  SoundPool::create();
  Input::Tapped->listen(this, [this] { hearTap(Clock::App().now); });
}

// What a tap does may have a sound of its own, which begins at the latest with the tweens of this
// frame.
void SoundPlayer::hearTap(double when) {
  nextFrame(later(this, [this, when] {
    // A sound begun at the very moment of the tap has lastBegun() equal to when, and already keeps
    // the tap sound away.
    if (lastBegun() < when) PlaySound("sfxTapLow", 0.6f);
  }));
}

SoundPlayer& SoundPlayer::Live() {
  if (!Singleton) throw std::runtime_error("No SoundPlayer Exists!");
  return **Singleton;
}
bool SoundPlayer::SingletonExists() { return Live().living(); }

bool SoundPlayer::muted() const { return Flag("soundMute"); }
bool SoundPlayer::Mute() { return Live().muted(); }
void SoundPlayer::SetMute(bool muted) {
  // Called for its check alone: without a player it throws before the setting is changed.
  Live();
  SetFlag("soundMute", muted, "SFXVolume");
}

static const std::string& anyOf(const std::vector<std::string>& paths) {
  // The list must not be empty, since at() then throws whatever the index.
  return paths.at(size_t(Random::App().whole(0, int(paths.size()))));
}

// A generator of its own, so that varying a pitch takes no number from Random::App().
static Global<Random> chance;

void SoundPlayer::playSound(const std::shared_ptr<SoundClip>& clip, float volume, float pitch,
                            bool forcePlay, Callback callback) {
  if (!clip) return;
  // Pitch 1 is the default and counts as not chosen, even when a caller passes it on purpose.
  if (pitch == 1 && std::ranges::find(_varied, clip->name) != _varied.end())
    pitch = float(chance->real(0.95, 1.05));
  const bool isJingle = clip->name.starts_with("sting");  // which no shower of effects may drown
  // A jingle is forced, so the pool adds a source for it when all are busy.
  play(clip, {volume, pitch, forcePlay || isJingle, std::move(callback),
              isJingle ? priorityGroup : mixerGroup});
}

void SoundPlayer::PlaySound(const std::string& path, float volume, float pitch, bool forcePlay,
                            Callback callback) {
  Live().playSound(Live().load(path), volume, pitch, forcePlay, std::move(callback));
}

void SoundPlayer::PlayRandomSound(const std::vector<std::string>& paths, float volume, float pitch,
                                  bool forcePlay, Callback callback) {
  PlaySound(anyOf(paths), volume, pitch, forcePlay, std::move(callback));
}

void SoundPlayer::PlayPrioritySound(const std::string& path, float volume, float pitch,
                                    bool forcePlay, Callback callback) {
  SoundPlayer& player = Live();
  // Not forced by itself, unlike a jingle: with all sources busy and the pool at its limit it is
  // dropped.
  player.play(player.load(path),
              {volume, pitch, forcePlay, std::move(callback), player.priorityGroup});
}

Ref<SoundSource> SoundPlayer::PlayLoopingSound(const std::string& path, bool looping, float volume,
                                               float pitch, bool forcePlay, Callback callback) {
  // A looping sound gets a source to itself, so stopping it cuts off no other. With looping false
  // it may share one that has just begun the same clip. The empty group means mixerGroup.
  return Live().play(Live().load(path),
                     {volume, pitch, forcePlay, std::move(callback), {}, looping});
}

void SoundPlayer::PlaySoundFromAssetBundle(const std::string& bundle, const std::string& path,
                                           float volume, float pitch, bool forcePlay,
                                           Callback callback) {
  Live().playSound(Load(bundle, path), volume, pitch, forcePlay, std::move(callback));
}

void SoundPlayer::PlayRandomSoundFromAssetBundle(const std::string& bundle,
                                                 const std::vector<std::string>& paths,
                                                 float volume, float pitch, bool forcePlay,
                                                 Callback callback) {
  PlaySoundFromAssetBundle(bundle, anyOf(paths), volume, pitch, forcePlay, std::move(callback));
}

void SoundPlayer::throwNoPlaces() const {
  if (!muted()) throw std::runtime_error("3D Sound playing has not been implemented yet");
}
void SoundPlayer::PlaySound3D(const std::string& path, Vector, float, float, Callback) {
  // A clip that is not found is logged by load() and does not throw.
  if (Live().load(path)) Live().throwNoPlaces();
}
void SoundPlayer::PlaySoundFromAssetBundle3D(const std::string& bundle, const std::string& path,
                                             Vector, float, float, Callback) {
  if (Live().Load(bundle, path)) Live().throwNoPlaces();
}

}  // namespace Tarnwell::Audio
