#pragma once
#include <cstdint>
#include <memory>
#include <span>

class SoundBuffer;

// The sound card. Until it is open, and when there is none, Ready() stays false and
// nobody may ask for more.
class SoundDevice {
 public:
  static void Open();  // goes on in the background; again looks for one where there was none
  static bool Ready();

  // Samples of one or two channels, for the card to keep. From any thread.
  static std::shared_ptr<SoundBuffer> Keep(std::span<const int16_t> samples, int channels,
                                           int rate);
};

struct SoundSettings {
  float volume = 1, pitch = 1;
  bool loops = false;
};

// One of the 32 sounds that can be heard at once. Main thread only.
class SoundVoice {
 public:
  // From so many seconds on; none when all are taken.
  static SoundVoice* Begin(std::shared_ptr<SoundBuffer> buffer, float from,
                           const SoundSettings& settings);
  void set(const SoundSettings& settings);
  void stop();
  void leave();  // plays on to its end, then it is free again

 private:
  friend class SoundDevice;
  unsigned _source = 0;
  bool _isTaken = false;
  std::shared_ptr<SoundBuffer> _buffer;
};
