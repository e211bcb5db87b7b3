/*
 * In each frame, measures on the screen how far the item is from a spot of its list, along the
 * direction of scrolling. The distance is cut to -1 to 1, eased, and used to blend between the two
 * vectors. The nodes and the reference size that this needs are looked up once in start.
 */
#include "presentation/motion/PolishingChicklet.h"

#include <algorithm>
#include <cmath>

#include "base/Log.h"
#include "core/lists/MonoChicklet.h"
#include "engine/names/Class.h"
#include "engine/system/Screen.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Scroll.h"

using Chicklet = PolishingChicklet;
static Enumeration<Chicklet::HotSpot> spots{{"TrayLeft", Chicklet::HotSpot::TrayLeft},
                                            {"TrayMid", Chicklet::HotSpot::TrayMid}};
static Enumeration<Chicklet::ApplyTo> chickletTargets{
    {"Scale", Chicklet::ApplyTo::Scale},
    {"LocalRotation", Chicklet::ApplyTo::LocalRotation},
    {"LocalPosition", Chicklet::ApplyTo::LocalPosition}};
static Enumeration<Chicklet::Ease> eases{{"Linear", Chicklet::Ease::Linear},
                                         {"Sqrt", Chicklet::Ease::Sqrt},
                                         {"Pow", Chicklet::Ease::Pow}};
static Enumeration<Chicklet::Axis> axes{{"Horizontal", Chicklet::Axis::Horizontal},
                                        {"Vertical", Chicklet::Axis::Vertical}};

void Chicklet::describe(Class<Chicklet>& c) {
  c.field("_hotSpot", &Chicklet::_hotSpot).field("_applyTo", &Chicklet::_applyTo);
  c.field("_vector3Min", &Chicklet::_vector3Min).field("_vector3Max", &Chicklet::_vector3Max);
  c.field("_distanceThresold", &Chicklet::_distanceThresold).field("_ease", &Chicklet::_ease);
  c.field("_axis", &Chicklet::_axis);
}

void Chicklet::start() {
  auto* scroll = node().above<Scroll>();
  auto* item = node().above<MonoChicklet>();
  if (!scroll || !item || !Canvas::Of(node())) {
    // Without these nodes frame would have nothing to measure, so it must not run.
    enabled = false;
    return Log::Error("PolishingChicklet on " + node().path() +
                      " is in no item of a list on the screen");
  }
  _host = scroll->node();
  // The list decides: an axis set in the data is overwritten here.
  _axis = scroll->horizontal ? Axis::Horizontal : Axis::Vertical;
  _item = item->node();
  _referenceResolution = Canvas::Of(node())->reference;
  frame();  // or the first picture would show every item alike
}

float Chicklet::distance() const {
  const bool sideways = _axis == Axis::Horizontal;
  // Turns reference units into screen pixels: a threshold of 200 with a reference width of 1000 on
  // a screen 2000 wide reaches 400 pixels.
  const float reach = _distanceThresold * (sideways ? Screen::Width / _referenceResolution.x
                                                    : Screen::Height / _referenceResolution.y);
  const Vector spot =
      _host->toScreen(_hotSpot == HotSpot::TrayMid ? _host->centre() : _host->corners()[0]);
  const Vector off = spot - _item->toScreen(_item->worldPosition());
  // An offset of 200 pixels with a reach of 400 gives 0.5. The sign tells on which side of the
  // spot the item lies.
  const float d = std::clamp((sideways ? off.x : off.y) / reach, -1.0f, 1.0f);
  // Root and square lose the side, so the sign is put back: -0.5 becomes about -0.71 with Sqrt and
  // -0.25 with Pow.
  switch (_ease) {
    case Ease::Sqrt:
      return std::copysign(std::sqrt(std::abs(d)), d);
    case Ease::Pow:
      return std::copysign(d * d, d);
    default:
      return d;
  }
}

void Chicklet::frame() {
  const float d = distance();
  auto between = [this](float part) { return _vector3Min + (_vector3Max - _vector3Min) * part; };
  switch (_applyTo) {
    case ApplyTo::Scale:
      // The part is 1 on the spot and falls to 0 at the reach, alike on both sides.
      return node().setScale(between(1 - std::abs(d)));
    case ApplyTo::LocalPosition:
      return node().setPosition(between(1 - std::abs(d)));
    case ApplyTo::LocalRotation:
      // Here the side counts: -1 gives the minimum, the spot itself the middle of both, and 1 the
      // maximum. With -30 and 30 degrees an item on the spot stands upright. The angles are set in
      // the world, so a turn of the parents does not add to them.
      return node().setWorldAngles(between(std::abs((d + 1) / 2)));
  }
}
