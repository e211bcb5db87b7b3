#pragma once
#include <functional>
#include <memory>

#include "base/Ref.h"
#include "engine/tween/Tween.h"

// What a tween or sequence is doing. Its own time is 0 when the first pass begins, and below 0
// while the delay lasts.
struct Playback : std::enable_shared_from_this<Playback> {
  static constexpr double Close = 1e-5;  // sums of frames never meet a time exactly

  Ease ease = Ease::OutQuad;
  Loop loop = Loop::Restart;
  float delay = 0, rate = 1;
  double length = 0;  // of one pass
  int passes = 1;     // below 0: endless
  std::function<void()> eachPass, then;

  double at = 0;
  int pass = 0;        // passes that are done
  int runs = 0;        // counts what an action may do to its own tween: stop, finish, restart
  double born = 0;     // the time of the frame in which it was made or begun anew
  bool begun = false;  // has read its start value
  bool over = false;
  bool stopped = false;
  bool paused = false;
  bool backwards = false;
  bool inside = false;  // a sequence steps it
  bool listed = false;  // among those that the app steps
  bool isOrnament = false;

  virtual ~Playback() = default;

  // Reads the start value.
  virtual void begin() = 0;
  // Shows that time of that pass; `actions` tells whether what is passed on the way runs.
  virtual void show(int pass, double time, bool actions) = 0;
  virtual void enterPass(bool) {}  // another pass begins, or the one before when going back
  // Begins anew at the next step. Carrying on, it goes as far as before from wherever it is then.
  virtual void again(bool carryOn);
  virtual bool gone() const = 0;                     // nothing that it moves is there any more
  virtual bool moves() const = 0;                    // something of that is there and not stopped
  virtual bool drop(const Object* target) = 0;       // stops what moves it; false: nothing does
  virtual Object* whose() const { return nullptr; }  // for the log
  virtual void measure() {}                          // finds the length that follows from the speed

  double total() const;  // of all passes
  // Whether one looks at it now. What has no end is scenery.
  bool matters() const;
  void forward(double to, bool actions = true);
  void back(double to, bool actions = true);
  void step(double seconds);
  void play(bool back);
  void stop();
  void rewind();
  void finish(bool actions);
  void run(const std::function<void()>& action) const;

  void list();  // the app steps it from the next frame on
  static void StepAll();
  static void StopAll(const Object* target);
};
