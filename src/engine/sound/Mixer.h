#pragma once
#include <string_view>

enum class SoundGroup { Effects, Priority, Music, Voices };

// How loud and how fast the groups of sounds play. Music is lower while priority
// sounds or voices are heard.
class Mixer {
 public:
  // "SFXVolume" (effects and priority), "MusicVolume", "VoicesVolume": 0 is full, 1 silent.
  // "MusicPitch": 1 is normal.
  static void Set(std::string_view parameter, float value);
  static float Get(std::string_view parameter);

  // Moves to a state over so many seconds: "TransitionMusicOn" and "TransitionMusicOff";
  // "VoicesCalled" lowers all but voices to a quarter until "Base".
  static void MoveTo(std::string_view snapshot, float seconds);

  static float Volume(SoundGroup group);  // 0 to 1, all taken together
  static float Pitch(SoundGroup group);

  // One frame of all that sounds. The app calls it; without a sound device it keeps the time alone.
  static void Frame(float seconds);
};
