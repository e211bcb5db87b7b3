#pragma once
#include <memory>

#include "base/Global.h"
#include "engine/scene/Component.h"
#include "engine/sound/Mixer.h"
#include "engine/sound/SoundClip.h"

class SoundVoice;

// Plays one sound at a time, silent until told. The game's clock says how far it is, so that a
// machine without sound goes through the same steps.
class SoundSource : public Component {
  DESCRIBED(SoundSource, Component)
 public:
  std::shared_ptr<SoundClip> clip;
  float volume = 1, pitch = 1;
  bool loops = false;
  SoundGroup group = SoundGroup::Effects;

  ~SoundSource() override { stop(); }
  void play();  // from the beginning
  void stop();
  bool playing() const { return _sounding != nullptr; }
  float place() const { return _place; }  // how many seconds of it have been played
  float delay() const { return _delay; }  // how many it had to wait for its samples

  static inline Global<Event<SoundSource&>> Played;  // raised by every play()
  static void Step(float seconds);                   // all that sounds; the mixer calls it
  static bool Sounds(SoundGroup group);              // whether any of the group does

 private:
  void step(float seconds);
  bool awaitsSamples() const;
  void updateVoice();

  std::shared_ptr<SoundClip> _sounding;  // stays when `clip` changes meanwhile
  float _place = 0, _delay = 0;          // in seconds
  SoundVoice* _voice = nullptr;
};
