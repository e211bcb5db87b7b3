#pragma once
#include <cstdint>

// How a tween spreads its way over its time. Back overshoots by 1.70158, elastic swings with a
// period of 0.3.
enum class Ease : uint8_t {
  Linear,
  InSine,
  OutSine,
  InOutSine,
  InQuad,
  OutQuad,
  InOutQuad,
  InCubic,
  OutCubic,
  InOutCubic,
  InQuart,
  OutQuart,
  InOutQuart,
  InQuint,
  OutQuint,
  InOutQuint,
  InExpo,
  OutExpo,
  InOutExpo,
  InCirc,
  OutCirc,
  InOutCirc,
  InBack,
  OutBack,
  InOutBack,
  InElastic,
  OutElastic,
  InOutElastic,
  InBounce,
  OutBounce,
  InOutBounce,
};

// The share of the way after a share of the time: 0 at 0, 1 at 1, in between it may leave 0 to 1.
double eased(Ease ease, double time);
