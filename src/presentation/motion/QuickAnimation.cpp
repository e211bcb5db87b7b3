/*
 * Starts one endless tween on its own node, chosen by the kind of animation, and keeps it in a
 * single handle through which it is stopped when the component is destroyed. Turning, pulsing and
 * bobbing are single tweens, while fading and scaling are sequences that begin each round with the
 * delay.
 */
#include "presentation/motion/QuickAnimation.h"

#include "base/Log.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"

using Type = QuickAnimation::AnimType;
static Enumeration<Type> types{{"InfiniteRotate", Type::InfiniteRotate},
                               {"InfiniteRotateReverse", Type::InfiniteRotateReverse},
                               {"FadeInOut", Type::FadeInOut},
                               {"Pulse", Type::Pulse},
                               {"ScaleInOut", Type::ScaleInOut},
                               {"Bob", Type::Bob}};

void QuickAnimation::describe(Class<QuickAnimation>& c) {
  c.field("_anim", &QuickAnimation::_anim).field("_duration", &QuickAnimation::_duration);
  c.field("_delay", &QuickAnimation::_delay);
}

void QuickAnimation::start() {
  Node* self = &node();
  const float half = _duration / 2;
  switch (_anim) {
    case AnimType::InfiniteRotate:
      // Ten turns in ten durations make one turn per duration. Whole turns end at the angle where
      // they began, so the restart does not show.
      _seq = Tween::Turn(self, {0, 0, -3600}, 10 * _duration, Spin::Full).loops(-1);
      break;
    case AnimType::InfiniteRotateReverse:
      _seq = Tween::Turn(self, {0, 0, 3600}, 10 * _duration, Spin::Full).loops(-1, Loop::Add);
      break;
    case AnimType::FadeInOut:
      _seq = fadeInOut();
      break;
    case AnimType::Pulse:
      // There and back are two loops, so a full pulse takes twice the duration.
      _seq = Tween::Scale(self, 1.1f, _duration).ease(Ease::Linear).loops(-1, Loop::Yoyo);
      break;
    case AnimType::ScaleInOut:
      // A round lasts the delay and the duration: with 0.5 and 1 it is 1.5 s, of which the node
      // grows for 0.5 s and shrinks for 0.5 s.
      _seq = Sequence()
                 .wait(_delay)
                 .append(Tween::Scale(self, 1, half))
                 .append(Tween::Scale(self, 0, half))
                 .loops(-1);
      break;
    case AnimType::Bob:
      _seq = Tween::Turn(self, {0, 0, -25}, _duration).loops(-1, Loop::Yoyo);
      break;
  }
}

Tween QuickAnimation::fadeInOut() {
  auto* image = node().get<Image>();
  auto* group = node().get<Group>();
  // True when both are there or neither is; in both cases it is unclear what to fade, and nothing
  // plays.
  if (!image == !group) {
    Log::Error("QuickAnimation on " + node().path() +
               " fades exactly one of an image or a group on its object");
    return {};
  }
  auto fade = [&](float alpha) {
    return image ? Tween::Fade(image, alpha, _duration / 2)
                 : Tween::Fade(group, alpha, _duration / 2);
  };
  return Sequence().wait(_delay).append(fade(1)).append(fade(0)).loops(-1);
}
