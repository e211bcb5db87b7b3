#pragma once

// What moves by itself in every frame, after the tweens, while its node is shown.
class Effect {
 public:
  static void StepAll();  // the app calls it once per frame

 protected:
  void begin();  // from the next frame on; called by shown()
  void end();    // called by hidden()
  virtual void step(float seconds) = 0;
  ~Effect() = default;
};
