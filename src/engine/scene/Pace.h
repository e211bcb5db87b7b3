#pragma once

// How many pictures a second the screen gets: 60, and half of them while nobody touches anything and
// only the scenery moves.
class Pace {
 public:
  static constexpr float AfterTouch = 5;  // seconds in which the player may well go on
  // Something else moves, now and for so many seconds.
  static void Stir(float seconds = 0.5f);
  static void Step();  // the app calls it once per frame
};
