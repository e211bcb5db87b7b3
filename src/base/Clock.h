#pragma once

// Everything that measures time takes it from a clock, which tests
// step by hand. Seconds throughout.
class Clock {
 public:
  double now = 0;   // game time: stands still while the app is away
  float frame = 0;  // length of this frame
  double real = 0;  // since the start, never limited
  double utc = 0;   // since 1970, with fraction
  float zone = 0;   // offset of the device's zone in hours, daylight saving included

  // So that a return from the background jumps over nothing.
  static constexpr float longestFrame = 1.0f / 3;

  static Clock& App();
  void advance(float seconds);
  // Advances by what has passed on the device, and takes the time of day from it.
  void readSystem(bool firstTime = false);
};
