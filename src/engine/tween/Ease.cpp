/*
 * Turns a share of the time into a share of the way, and ties names to the values of Ease and
 * Loop. `eased` settles both ends and Linear itself, then finds a way-in curve by arithmetic on
 * the enum value and derives the other two forms from it. The order of the enumerators and the
 * order of the curve table therefore belong together: a new family needs its In, Out and InOut in
 * a row, and its curve at the matching place.
 */
#include "engine/tween/Ease.h"

#include <cmath>
#include <numbers>

#include "engine/names/Convert.h"
#include "engine/tween/Tween.h"

using std::numbers::pi;

// Every family is told by its way in; the way out is the same seen from the end, and in-out is both
// at half size.
static double sine(double t) { return 1 - std::cos(t * pi / 2); }
static double quad(double t) { return t * t; }
static double cubic(double t) { return t * t * t; }
static double quart(double t) { return t * t * t * t; }
static double quint(double t) { return t * t * t * t * t; }
// At 0 this is 2 to the power of -10, about 0.001, so the exact 0 at the start comes from `eased`.
static double expo(double t) { return std::pow(2, 10 * (t - 1)); }
static double circ(double t) { return 1 - std::sqrt(1 - t * t); }
static double back(double t) { return t * t * (2.70158 * t - 1.70158); }
static double elastic(double t) {
  constexpr double period = 0.3;
  // The quarter period makes the sine -1 at t = 1, so the curve ends at 1.
  return -std::pow(2, 10 * (t - 1)) * std::sin((t - 1 - period / 4) * 2 * pi / period);
}
static double bounce(double t) {
  // The arcs are written for the way out, so both time and result are turned round. For t = 0 the
  // last arc gives 0.015625 + 0.984375 = 1, and the result is 0.
  t = 1 - t;
  constexpr double strength = 7.5625, unit = 2.75;
  if (t < 1 / unit) return 1 - strength * t * t;
  double middle = t < 2 / unit     ? 1.5
                  : t < 2.5 / unit ? 2.25
                                   : 2.625,
         floor = t < 2 / unit     ? 0.75
                 : t < 2.5 / unit ? 0.9375
                                  : 0.984375;
  t -= middle / unit;
  return 1 - (strength * t * t + floor);
}

double eased(Ease ease, double time) {
  static constexpr double (*families[])(double) = {sine, quad, cubic, quart,   quint,
                                                   expo, circ, back,  elastic, bounce};
  if (time <= 0 || time >= 1 || ease == Ease::Linear) return time <= 0 ? 0 : time >= 1 ? 1 : time;
  // Linear is 0, so the families start at 1. OutCubic is 8: place 7, family 7 / 3 = 2, form 7 % 3
  // = 1.
  int place = int(ease) - 1;
  auto in = families[place / 3];
  switch (place % 3) {
    case 0:
      return in(time);
    case 1:
      return 1 - in(1 - time);
    default:
      return time < 0.5 ? in(2 * time) / 2 : 1 - in(2 - 2 * time) / 2;
  }
}

static Enumeration<Ease> eases{
    {"Linear", Ease::Linear},          {"InSine", Ease::InSine},
    {"OutSine", Ease::OutSine},        {"InOutSine", Ease::InOutSine},
    {"InQuad", Ease::InQuad},          {"OutQuad", Ease::OutQuad},
    {"InOutQuad", Ease::InOutQuad},    {"InCubic", Ease::InCubic},
    {"OutCubic", Ease::OutCubic},      {"InOutCubic", Ease::InOutCubic},
    {"InQuart", Ease::InQuart},        {"OutQuart", Ease::OutQuart},
    {"InOutQuart", Ease::InOutQuart},  {"InQuint", Ease::InQuint},
    {"OutQuint", Ease::OutQuint},      {"InOutQuint", Ease::InOutQuint},
    {"InExpo", Ease::InExpo},          {"OutExpo", Ease::OutExpo},
    {"InOutExpo", Ease::InOutExpo},    {"InCirc", Ease::InCirc},
    {"OutCirc", Ease::OutCirc},        {"InOutCirc", Ease::InOutCirc},
    {"InBack", Ease::InBack},          {"OutBack", Ease::OutBack},
    {"InOutBack", Ease::InOutBack},    {"InElastic", Ease::InElastic},
    {"OutElastic", Ease::OutElastic},  {"InOutElastic", Ease::InOutElastic},
    {"InBounce", Ease::InBounce},      {"OutBounce", Ease::OutBounce},
    {"InOutBounce", Ease::InOutBounce}};
static Enumeration<Loop> loops{
    {"Restart", Loop::Restart}, {"Yoyo", Loop::Yoyo}, {"Add", Loop::Add}};
