#pragma once
#include <functional>
#include <memory>

#include "base/Ref.h"
#include "base/Vector.h"
#include "engine/tween/Ease.h"

class Camera;
class Graphic;
class Group;
class Image;
class Node;

// Begins again, runs back and forth, goes on from where it ended.
enum class Loop : uint8_t { Restart, Yoyo, Add };
// One shortest turn (half a turn: the positive way); each angle to the given number, 1080 being
// three turns; by the angles about the node's own axes.
enum class Spin : uint8_t { Short, Full, Add };

struct Playback;

// What tweens and sequences have in common. Both are handles: copies mean the same tween, and
// dropping them ends nothing. A handle of nothing may be told everything and does nothing.
template <class Self>
class Playable {
 public:
  // Out-quad unless told; linear for a sequence, whose time is bent as a whole.
  Self& ease(Ease ease);
  Self& delay(float seconds);
  Self& loops(int passes, Loop loop = Loop::Restart);  // -1: endless
  // Speed, delay included; may change while it runs.
  Self& rate(float factor);
  Self& eachPass(std::function<void()> run);
  Self& then(std::function<void()> run);  // when all is done; a second action runs after the first

  Self& pause();
  Self& play();      // goes on
  Self& playBack();  // runs back to its beginning, and then() after that
  Self& restart();   // from its start value, with its delay
  Self& rewind();    // to its start value, where it waits
  void stop();       // leaves the value, runs nothing more
  // Jumps to the end (endless: to the end of its pass) and runs then().
  void finish(bool actions = true);

  bool running() const;    // neither done nor stopped nor paused
  bool done() const;       // ran to its end; it can play anew
  float duration() const;  // of all passes, without the delay; infinite when endless
  explicit operator bool() const { return _playback != nullptr; }

 protected:
  friend class Tween;
  friend class Sequence;
  std::shared_ptr<Playback> _playback;
};

// Changes one value over a time. It plays by itself, from the next frame on, unless it is put into
// a sequence. The start value is read when it begins to move; a tween whose target is gone ends
// silently, without then().
class Tween : public Playable<Tween> {
 public:
  Tween() = default;
  explicit Tween(std::shared_ptr<Playback> playback) { _playback = std::move(playback); }
  template <class Other>
  Tween(const Playable<Other>& other) {
    _playback = other._playback;
  }

  // In the world.
  static Tween Move(Ref<Node> node, Vector to, float seconds);
  static Tween MoveX(Ref<Node> node, float to, float seconds);
  static Tween MoveY(Ref<Node> node, float to, float seconds);
  static Tween MoveZ(Ref<Node> node, float to, float seconds);
  // In the parent's space.
  static Tween LocalMove(Ref<Node> node, Vector to, float seconds);
  static Tween LocalMoveX(Ref<Node> node, float to, float seconds);
  static Tween LocalMoveY(Ref<Node> node, float to, float seconds);
  static Tween LocalMoveZ(Ref<Node> node, float to, float seconds);
  static Tween Scale(Ref<Node> node, Vector to, float seconds);
  static Tween Scale(Ref<Node> node, float to, float seconds);
  static Tween Turn(Ref<Node> node, Vector degrees, float seconds, Spin spin = Spin::Short);
  // The place or the angles tremble by up to `strength`, `swings` times a second, each off the last
  // direction by up to `randomness` degrees, and end where they began.
  static Tween Shake(Ref<Node> node, float seconds, Vector strength, float swings = 10,
                     float randomness = 90, bool fades = true);
  static Tween Shake(Ref<Node> node, float seconds, float strength, float swings = 10,
                     float randomness = 90, bool fades = true) {
    return Shake(std::move(node), seconds, Vector{strength, strength, strength}, swings, randomness,
                 fades);
  }
  static Tween ShakeTurn(Ref<Node> node, float seconds, Vector strength, float swings = 10,
                         float randomness = 90, bool fades = true);
  // The place circles about the z axis, ever wider up to the radius, and
  // `depth` away from the viewer.
  static Tween Spiral(Ref<Node> node, float seconds, float radius, float turns = 1,
                      float depth = 0);

  // Rectangles of interface elements.
  static Tween Anchored(Ref<Node> node, Vector to, float seconds);
  static Tween AnchoredX(Ref<Node> node, float to, float seconds);
  static Tween AnchoredY(Ref<Node> node, float to, float seconds);
  static Tween Anchors(Ref<Node> node, Vector min, Vector max, float seconds);
  static Tween Size(Ref<Node> node, Vector to, float seconds);  // the size delta
  static Tween Pivot(Ref<Node> node, Vector to, float seconds);

  // What is drawn. The target is the component: stopping the moves of its node leaves these alone.
  static Tween Fade(Ref<Group> group, float alpha, float seconds);
  // An image, text, sprite renderer.
  static Tween Fade(Ref<Graphic> graphic, float alpha, float seconds);
  static Tween Colour(Ref<Graphic> graphic, ::Colour to, float seconds);
  static Tween Fill(Ref<Image> image, float to, float seconds);
  static Tween Zoom(Ref<Camera> camera, float size, float seconds);

  // Hands each value on the way to `step`. Has no target unless on() ties it to one.
  static Tween Number(double from, double to, float seconds, std::function<void(double)> step);
  static Tween Number(Vector from, Vector to, float seconds, std::function<void(Vector)> step);
  static Tween Number(::Colour from, ::Colour to, float seconds,
                      std::function<void(::Colour)> step);

  Tween& by();     // the value is added to the start
  Tween& from();   // runs from the given value, which is set at once, to the present one
  Tween& speed();  // the seconds mean units per second
  Tween& whole();  // only whole numbers on the way
  Tween& on(Ref<Object> target);

  static void Stop(const Object* target);  // every tween of that target, inside sequences too
  template <class T>
  static void Stop(const Ref<T>& target) {
    Stop(target.get());
  }

  static void Step();  // the app calls it once per frame
};

// Tweens, pauses, actions and other sequences in their order. Let E be the end of everything in it
// and J the place where the last item began, both 0 at first. Set up an item before it is added;
// items can be added until the sequence begins to run. When the target of an item is gone the rest
// plays on, with its actions and then(); an endless sequence ends silently once all its targets are
// gone. A field that keeps one for stop() is a Tween.
//
//   Sequence().append(Tween::Scale(card, 1.2, 0.1)).append(Tween::Scale(card, 1, 0.1)).then(f);
class Sequence : public Playable<Sequence> {
 public:
  Sequence();
  Sequence& append(const Tween& item);                 // begins at E, and its delay later
  Sequence& join(const Tween& item);                   // at J, and its delay later; those add up
  Sequence& insert(float seconds, const Tween& item);  // at that time, and its delay later
  Sequence& wait(float seconds);                       // from E on
  Sequence& call(std::function<void()> run);           // at E, in every pass

 private:
  Sequence& put(double seconds, const Tween& item);
};
