/*
 * Plays voice lines through the sources of SoundPool, and moves the mixer between two states to
 * lower and raise the rest. Playing and muting go through the one live instance, so a VoicePlayer
 * must have been created first. Each play method loads a clip and hands it to the inherited play,
 * while ducking touches only the mixer and needs no instance.
 */
#include "presentation/sound/VoicePlayer.h"

#include <stdexcept>

#include "core/root/Game.h"
#include "data/texts/LocalizationLoader.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"

namespace Tarnwell::Audio {

void VoicePlayer::describe(Class<VoicePlayer>&) {}

void VoicePlayer::create() {
  // A second instance destroys its own node and leaves before SoundPool::create, so the first one
  // stays the Singleton.
  if (Singleton) return destroy(node());
  Singleton = this;
  SoundPool::create();
}

VoicePlayer& VoicePlayer::Live() {
  if (!Singleton) throw std::runtime_error("No VoicePlayer Exists!");
  return **Singleton;
}
bool VoicePlayer::SingletonExists() { return Live().living(); }

bool VoicePlayer::muted() const { return Flag("voicesMuted"); }
bool VoicePlayer::Mute() { return Live().muted(); }
void VoicePlayer::SetMute(bool muted) {
  // Called only for its exception: without a player the flag stays as it was.
  Live();
  SetFlag("voicesMuted", muted, "VoicesVolume");
}

void VoicePlayer::PlayVoice(const std::string& path, float volume, float pitch, bool forcePlay,
                            Callback callback) {
  Live().play(Live().load(path), {volume, pitch, forcePlay, std::move(callback)});
}

void VoicePlayer::PlayVoiceFromAssetBundle(const std::string& bundle, const std::string& path,
                                           float volume, float pitch, bool forcePlay,
                                           Callback callback) {
  Live().play(Load(bundle, path), {volume, pitch, forcePlay, std::move(callback)});
}

void VoicePlayer::PlayLocalizedVoiceFromAssetBundle(const std::string& bundle,
                                                    const std::string& path, float volume,
                                                    float pitch, bool forcePlay,
                                                    bool fallbackEnglish, Callback callback) {
  VoicePlayer& player = Live();
  auto clip = Load(bundle + "_" + LocalizationLoader::MyLanguageCode(), path);
  // When the English clip is missing too, play gets an empty clip, and the callback never runs.
  if (!clip && fallbackEnglish) clip = Load(bundle + "_en", path);
  player.play(clip, {volume, pitch, forcePlay, std::move(callback)});
}

void VoicePlayer::DuckAudio(float fadeOutTime) { Mixer::MoveTo("VoicesCalled", fadeOutTime); }
void VoicePlayer::UnDuckAudio(float fadeInTime) { Mixer::MoveTo("Base", fadeInTime); }
void VoicePlayer::DuckAudioForDuration(float time, float fadeTime) {
  DuckAudio(fadeTime);
  // The delay counts from the call, not from the end of the fade: with time 5 and fadeTime 1 the
  // sound is down after 1 second, starts to rise at 5 and is back at 6.
  Game::DelayedCallback([fadeTime] { UnDuckAudio(fadeTime); }, time);
}

}  // namespace Tarnwell::Audio
