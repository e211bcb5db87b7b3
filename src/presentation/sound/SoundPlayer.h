#pragma once
#include "base/Global.h"
#include "base/Vector.h"
#include "presentation/sound/SoundPool.h"

namespace Tarnwell::Audio {

// Plays every effect ("sfx...") and jingle ("sting...") of the game by name; the music steps back
// under a jingle. While sounds are muted, or all sources are busy with an effect, nothing is heard
// and no callback comes: never let a flow depend on one. Without a player all of this throws.
class SoundPlayer : public SoundPool {
  DESCRIBED(SoundPlayer, SoundPool)
 public:
  using Callback = std::function<void()>;
  static inline Global<Ref<SoundPlayer>> Singleton;
  static bool SingletonExists();  // throws in place of false

  static bool Mute();  // the player's choice; outlives the run
  static void SetMute(bool muted);

  static void PlaySound(const std::string& path, float volume = 1, float pitch = 1,
                        bool forcePlay = false, Callback callback = {});
  static void PlayRandomSound(const std::vector<std::string>& paths, float volume = 1,
                              float pitch = 1, bool forcePlay = false, Callback callback = {});
  static void PlayPrioritySound(const std::string& path, float volume = 1, float pitch = 1,
                                bool forcePlay = false, Callback callback = {});
  // The answer is there to stop it; none when nothing plays.
  static Ref<SoundSource> PlayLoopingSound(const std::string& path, bool looping = true,
                                           float volume = 1, float pitch = 1,
                                           bool forcePlay = false, Callback callback = {});
  // From an asset archive that is loaded.
  static void PlaySoundFromAssetBundle(const std::string& bundle, const std::string& path,
                                       float volume = 1, float pitch = 1, bool forcePlay = false,
                                       Callback callback = {});
  static void PlayRandomSoundFromAssetBundle(const std::string& bundle,
                                             const std::vector<std::string>& paths,
                                             float volume = 1, float pitch = 1,
                                             bool forcePlay = false, Callback callback = {});
  // Sounds with a place are not there yet: these throw unless muted.
  static void PlaySound3D(const std::string& path, Vector position, float volume = 1,
                          float pitch = 1, Callback callback = {});
  static void PlaySoundFromAssetBundle3D(const std::string& bundle, const std::string& path,
                                         Vector position, float volume = 1, float pitch = 1,
                                         Callback callback = {});

  SoundGroup priorityGroup = SoundGroup::Priority;
  void playSound(const std::shared_ptr<SoundClip>& clip, float volume = 1, float pitch = 1,
                 bool forcePlay = false, Callback callback = {});
  void create() override;

 private:
  static SoundPlayer& Live();
  void hearTap(double when);
  void throwNoPlaces() const;
  bool muted() const override;

  // What comes dozens of times in a match sounds a little higher or lower each time, unless its
  // caller chooses the pitch.
  std::vector<std::string> _varied;
};

}  // namespace Tarnwell::Audio

using Tarnwell::Audio::SoundPlayer;
