#include "engine/sound/SoundDevice.h"

#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <thread>

#include "base/Log.h"
#include "engine/scene/App.h"

class SoundBuffer {
 public:
  SoundBuffer() { alGenBuffers(1, &id); }
  ~SoundBuffer() { alDeleteBuffers(1, &id); }
  ALuint id = 0;
};

static std::atomic<bool> isReady = false;
static std::array<SoundVoice, 32>& voices = *new std::array<SoundVoice, 32>;

// A phone is silent while another app is in front.
static void pauseWith(ALCdevice* device) {
  auto pause =
      reinterpret_cast<LPALCDEVICEPAUSESOFT>(alcGetProcAddress(device, "alcDevicePauseSOFT"));
  auto resume =
      reinterpret_cast<LPALCDEVICERESUMESOFT>(alcGetProcAddress(device, "alcDeviceResumeSOFT"));
  if (!pause || !resume) return;
  nextFrame([=] {
    App::Paused->listen(nullptr, [=](bool paused) {
      if (paused)
        pause(device);
      else
        resume(device);
    });
  });
}

void SoundDevice::Open() {
  static std::atomic<bool> isOpened = false;
  if (isOpened.exchange(true)) return;
  std::thread([] {
    ALCdevice* device = alcOpenDevice(nullptr);
    // Many at once get quieter, never distorted.
    const ALCint limited[] = {ALC_OUTPUT_LIMITER_SOFT, ALC_TRUE, 0};
    ALCcontext* context = device ? alcCreateContext(device, limited) : nullptr;
    if (!context || !alcMakeContextCurrent(context)) {
      if (device) alcCloseDevice(device);
      isOpened = false;
      return Log::Debug("No sound device: playing in silence");
    }
    for (SoundVoice& voice : voices) alGenSources(1, &voice._source);
    pauseWith(device);
    isReady = true;
  }).detach();
}

bool SoundDevice::Ready() { return isReady; }

std::shared_ptr<SoundBuffer> SoundDevice::Keep(std::span<const int16_t> samples, int channels,
                                               int rate) {
  auto buffer = std::make_shared<SoundBuffer>();
  ALenum format = channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16;
  alBufferData(buffer->id, format, samples.data(), ALsizei(samples.size_bytes()), rate);
  return buffer;
}

SoundVoice* SoundVoice::Begin(std::shared_ptr<SoundBuffer> buffer, float from,
                              const SoundSettings& settings) {
  auto isFree = [](const SoundVoice& voice) {
    ALint state = 0;
    if (!voice._isTaken) alGetSourcei(voice._source, AL_SOURCE_STATE, &state);
    return !voice._isTaken && state != AL_PLAYING;
  };
  auto voice = std::ranges::find_if(voices, isFree);
  if (voice == voices.end()) return nullptr;
  alSourcei(voice->_source, AL_BUFFER, ALint(buffer->id));
  alSourcef(voice->_source, AL_SEC_OFFSET, from);
  voice->_buffer = std::move(buffer);
  voice->_isTaken = true;
  voice->set(settings);
  alSourcePlay(voice->_source);
  return &*voice;
}

void SoundVoice::set(const SoundSettings& settings) {
  alSourcef(_source, AL_GAIN, std::clamp(settings.volume, 0.0f, 1.0f));
  alSourcef(_source, AL_PITCH, std::clamp(settings.pitch, 0.01f, 100.0f));
  alSourcei(_source, AL_LOOPING, settings.loops);
}

void SoundVoice::stop() {
  alSourceStop(_source);
  alSourcei(_source, AL_BUFFER, 0);
  _buffer = nullptr;
  _isTaken = false;
}

void SoundVoice::leave() { _isTaken = false; }
