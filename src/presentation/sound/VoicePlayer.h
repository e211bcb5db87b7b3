#pragma once
#include "base/Global.h"
#include "presentation/sound/SoundPool.h"

namespace Tarnwell::Audio {

// Speaks recorded lines and lowers everything else meanwhile. What holds for callbacks of
// SoundPlayer holds here too.
class VoicePlayer : public SoundPool {
  DESCRIBED(VoicePlayer, SoundPool)
 public:
  using Callback = std::function<void()>;
  static inline Global<Ref<VoicePlayer>> Singleton;
  static bool SingletonExists();  // throws in place of false

  static bool Mute();  // the player's choice; outlives the run
  static void SetMute(bool muted);

  static void PlayVoice(const std::string& path, float volume = 1, float pitch = 1,
                        bool forcePlay = false, Callback callback = {});
  static void PlayVoiceFromAssetBundle(const std::string& bundle, const std::string& path,
                                       float volume = 1, float pitch = 1, bool forcePlay = false,
                                       Callback callback = {});
  // From the archive of the player's language: "lines_fr" for "lines", else "lines_en" when that is
  // allowed.
  static void PlayLocalizedVoiceFromAssetBundle(const std::string& bundle, const std::string& path,
                                                float volume = 1, float pitch = 1,
                                                bool forcePlay = false, bool fallbackEnglish = true,
                                                Callback callback = {});

  // Lower all but voices, and raise it again, over so many seconds. Muted or not.
  static void DuckAudio(float fadeOutTime);
  static void UnDuckAudio(float fadeInTime);
  static void DuckAudioForDuration(float time, float fadeTime);

  VoicePlayer() { mixerGroup = SoundGroup::Voices; }
  void create() override;

 private:
  static VoicePlayer& Live();
  bool muted() const override;
};

}  // namespace Tarnwell::Audio

using Tarnwell::Audio::VoicePlayer;
