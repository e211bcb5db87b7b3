#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/scene/Component.h"
#include "engine/sound/SoundSource.h"

namespace Tarnwell::Audio {

// What the players of effects and of voices have in common: sounds by name, and sources that are
// used again and again.
class SoundPool : public Component {
  DESCRIBED(SoundPool, Component)
 public:
  SoundGroup mixerGroup = SoundGroup::Effects;

  void create() override;
  void start() override;

 protected:
  struct Play {
    float volume = 1, pitch = 1;
    bool forcePlay = false;  // makes a further source when all are busy
    // After the sound's time, also when it was stopped; never for a dropped one.
    std::function<void()> callback = {};
    std::optional<SoundGroup> group = {};
    bool loops = false;
  };
  // None for a missing sound, when muted, and when all sources are busy and no more may be made. A
  // sound that would begin twice at the same instant is played once.
  Ref<SoundSource> play(const std::shared_ptr<SoundClip>& clip, Play how);

  // None, and a log line, when there is no such sound.
  std::shared_ptr<SoundClip> load(const std::string& path) const;
  static std::shared_ptr<SoundClip> Load(const std::string& bundle, const std::string& path);
  double lastBegun() const { return _lastBegun; }  // game time

  virtual bool muted() const = 0;
  static bool Flag(const char* key);
  // Nothing when it is so already.
  static void SetFlag(const char* key, bool muted, const char* mixerVolume);

 private:
  SoundSource* justBegun(const std::shared_ptr<SoundClip>& clip) const;
  SoundSource* begin(const std::shared_ptr<SoundClip>& clip, const Play& how);
  SoundSource* idleSource(bool forcePlay);
  SoundSource& addSource();

  std::string _audioFileLocation = "audio/";
  int _audioSourceCount = 3, _audioSourceMax = 10;
  bool _expandable = true;
  std::vector<Ref<SoundSource>> _audioSources;
  double _lastBegun = -1;
};

}  // namespace Tarnwell::Audio
