#pragma once
#include <string>
#include <vector>

#include "base/Global.h"
#include "data/rows/Held.h"
#include "engine/scene/Component.h"
#include "engine/tween/Tween.h"

// Animates what its template tells: a row of steps for one or several targets, played at one of
// several moments.
class PolishingSequence : public Component {
  DESCRIBED(PolishingSequence, Component)
 public:
  enum class Target { Self, Children, TargetObject };
  enum class Trigger {
    AtStart,
    AtWake,
    Manual,
    LateStart,
    AfterLayoutGroup,
    AtEnable,
    AddedToTray
  };
  enum class ResetOption { Yes, No };  // whether the tweens are built anew at every play
  enum class PlayDirection { Forward, Backward };

  class Step : public Object {
    DESCRIBED(Step, Object)
   public:
    enum class AttachMethod { Append, Join };  // after the previous step, or together with it
    enum class TweenType { Move, LocalMove, Scale, Fade, Color, ShakeRotation };
    enum class DelayType { Time, ChickletIndex, SiblingIndex, SiblingIndexReverse };
    enum class MoveType { To, From };
    enum class AutoKillMode { Kill, KeepAlive };

    AttachMethod _attachMethod = AttachMethod::Append;
    TweenType _tweenType = TweenType::Move;
    float _duration = 1;  // of moves, scales and shakes
    DelayType _delayType = DelayType::Time;
    float _delay = 0;        // before it begins; also how long fades and colours take
    float _delayFactor = 0;  // added for each place before the target's
    Ease _ease = Ease::Linear;
    int _loops = 0;
    Loop _loopType = Loop::Restart;
    MoveType _moveType = MoveType::To;
    AutoKillMode _autoKillMode = AutoKillMode::Kill;
    bool _bool_1 = false;  // the value is added to the present one; a shake fades out
    bool _bool_2 = false;  // moves over whole units
    Vector _vector3_1;     // place or scale; strength of a shake
    float _float_1 = 0;    // alpha; randomness of a shake
    int _int_1 = 0;        // swings of a shake per second
    Colour _color_1{0, 0, 0, 1};
  };

  // The callback runs when the longest of the tweens is done.
  void play(std::function<void()> callback = {}, PlayDirection direction = PlayDirection::Forward);
  void rewind();
  void stop();
  void complete(bool withCallbacks);

  // The same for all that carry the tag; the callback runs once, after the last of them.
  static void PlayTag(const std::string& tag, std::function<void()> callback = {},
                      PlayDirection direction = PlayDirection::Forward);
  static void StopTag(const std::string& tag);
  static void CompleteTag(const std::string& tag, bool withCallbacks);

  void create() override;
  void shown() override;
  void start() override;
  void destroyed() override;

 private:
  struct Built {
    Tween tween;
    bool keepAlive;  // can play again once it is done
  };
  void playNow() { play(); }
  void prepare();
  void build(Node& target);
  Tween build(const Step& step, Node& target) const;
  float delay(const Step& step, const Node& target) const;
  static std::vector<PolishingSequence*> tagged(const std::string& tag);

  static inline Global<std::vector<std::pair<std::string, Ref<PolishingSequence>>>> _Tagged;

  std::vector<Held<Step>> _steps;
  Target _target = Target::Self;
  Ref<Node> _targetObject;
  Loop _loopType = Loop::Restart;  // of two or more steps together
  int _loops = 0;
  Trigger _trigger = Trigger::AtStart;
  std::string _tags;  // separated by commas
  ResetOption _resetOption = ResetOption::Yes;
  std::vector<Built> _tweens;
  Subscription _laidOut, _addedListener;
  bool _prepared = false;
};
