#include "engine/sound/SoundSource.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/names/Class.h"
#include "engine/sound/SoundDevice.h"

static Enumeration<SoundGroup> groups{{"Effects", SoundGroup::Effects},
                                      {"Priority", SoundGroup::Priority},
                                      {"Music", SoundGroup::Music},
                                      {"Voices", SoundGroup::Voices}};

// Those that play now.
static Global<std::vector<SoundSource*>> sources;

void SoundSource::describe(Class<SoundSource>& c) {
  c.field("clip", &SoundSource::clip)
      .field("volume", &SoundSource::volume)
      .field("pitch", &SoundSource::pitch);
  c.field("loops", &SoundSource::loops).field("group", &SoundSource::group);
  c.operation("play", &SoundSource::play).operation("stop", &SoundSource::stop);
}

void SoundSource::play() {
  stop();
  if (!clip) return;
  _sounding = clip;
  _place = _delay = 0;
  sources->push_back(this);
  clip->load();
  updateVoice();
  Played(*this);
}

void SoundSource::stop() {
  if (!_sounding) return;
  _sounding = nullptr;
  std::erase(sources.get(), this);
  if (_voice) std::exchange(_voice, nullptr)->stop();
}

void SoundSource::Step(float seconds) {
  for (SoundSource* source : std::vector(sources.get())) {
    try {
      source->step(seconds);
    } catch (...) {
      logCaught(source);  // a sound that the device refuses is no reason to draw nothing
    }
  }
}

bool SoundSource::Sounds(SoundGroup group) {
  return std::ranges::find(sources.get(), group, &SoundSource::group) != sources->end();
}

// A long piece is decoded only now, and begins once it can, so as to lose none of its notes.
bool SoundSource::awaitsSamples() const {
  return !_voice && !_sounding->preload && SoundDevice::Ready() && !_sounding->buffer();
}

void SoundSource::step(float seconds) {
  if (awaitsSamples()) {
    _sounding->load();
    _delay += seconds;
    return;
  }
  _place += seconds * std::max(0.0f, pitch * Mixer::Pitch(group));
  if (loops) _place = std::fmod(_place, _sounding->length());
  if (_place < _sounding->length()) return updateVoice();
  // The device began a little later and may still have some of it left.
  if (_voice) std::exchange(_voice, nullptr)->leave();
  stop();
}

void SoundSource::updateVoice() {
  if (!SoundDevice::Ready()) return;
  SoundSettings settings{volume * Mixer::Volume(group), pitch * Mixer::Pitch(group), loops};
  if (_voice) return _voice->set(settings);
  auto buffer = _sounding->buffer();
  if (!buffer) return _sounding->load();
  // A long piece has its beginning, however late the device is ready.
  if (!_sounding->preload) _delay += std::exchange(_place, 0.0f);
  // Who comes much too late joins in where the others are; a short delay must not
  // cost a sound its beginning.
  _voice = SoundVoice::Begin(std::move(buffer), _place < 0.1f ? 0 : _place, settings);
}
