#include "engine/ui/Input.h"

#include <algorithm>
#include <map>
#include <optional>

#include "base/Global.h"
#include "engine/scene/Node.h"
#include "engine/scene/Pace.h"
#include "engine/system/Device.h"
#include "engine/ui/Camera.h"
#include "engine/ui/Collider.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Interface.h"
#include "engine/ui/Scroll.h"
#include "engine/ui/TouchEvent.h"

static constexpr float dragBegins = 10, clickEnds = 100;  // pixels from the press

namespace {

struct Report {
  enum Kind { Press, Move, Lift, Wheel } kind;
  int finger;
  Vector at;
  float steps = 0;
};

// From the landing of a finger to its lift.
struct Touch {
  Vector start;
  Ref<Node> under;    // where it landed
  Ref<Node> pressed;  // took Down
  Ref<Node> dragged;  // took DragBegin
  bool moved = false;
};

struct State {
  std::vector<Report> reports;
  std::vector<Finger> fingers;  // the mouse too
  std::map<int, Touch> touches;
  Input::Pointer mouse{{-1, -1}};
  std::optional<std::vector<int>> covered;  // the fingers that lie on the interface
};

}  // namespace
static Global<State> state;

// --- Who gets what ---

// The topmost element, else the nearest thing of the world that a ray can hit.
static Node* nodeUnder(Vector at) {
  auto elements = Interface::Under(at);
  if (!elements.empty()) return elements.front();
  Camera* camera = Camera::Main();
  return camera ? Physics::Hit(camera->ray(at), Physics::Endless, camera->layers).node.get()
                : nullptr;
}

// To the node, then on to its parents until one takes it; answers who did.
static Ref<Node> send(Ref<Node> node, const TouchEvent& event) {
  while (node) {
    Ref<Node> parent = node->parent();
    if (node->touch(event)) return node;
    node = parent;
  }
  return {};
}

static void sendTo(const Ref<Node>& node, const TouchEvent& event) {
  if (node && node->shown() && !node->dying()) node->touch(event);
}

// A finger on a list that glides holds it, and means nothing that passes under it.
static Node* landingOn(Vector at) {
  Node* under = nodeUnder(at);
  const Scroll* list = under ? under->above<Scroll>() : nullptr;
  return list && list->glides() ? &list->node() : under;
}

static void land(int finger, Vector at) {
  Touch touch{at, landingOn(at), {}, {}, false};
  touch.pressed = send(touch.under, {TouchEvent::Down, at, finger});
  InputField* field = InputField::Focused();
  if (field && touch.pressed != &field->node()) field->blur();
  state->touches[finger] = touch;
}

static void drag(int finger, Vector at) {
  auto found = state->touches.find(finger);
  if (found == state->touches.end()) return;
  Touch touch = found->second;
  if (!touch.moved && distance(touch.start, at) > dragBegins) {
    touch.moved = true;
    touch.dragged = send(touch.under, {TouchEvent::DragBegin, touch.start, finger});
    if (touch.dragged && touch.pressed != touch.dragged) {  // a scroll never taps
      sendTo(touch.pressed, {TouchEvent::Up, at, finger});
      touch.pressed = nullptr;
    }
    state->touches[finger] = touch;
  }
  sendTo(touch.dragged, {TouchEvent::Drag, at, finger});
}

static void lift(int finger, Vector at) {
  auto found = state->touches.find(finger);
  if (found == state->touches.end()) return;
  Touch touch = found->second;
  state->touches.erase(found);
  if (touch.pressed) {
    Node* under = distance(touch.start, at) <= clickEnds ? nodeUnder(at) : nullptr;
    bool clicks = under && under->below(*touch.pressed);
    sendTo(touch.pressed, {TouchEvent::Up, at, finger});
    if (clicks) sendTo(touch.pressed, {TouchEvent::Click, at, finger, bool(touch.dragged)});
  }
  sendTo(touch.dragged, {TouchEvent::DragEnd, at, finger});
}

// --- What is reported ---

void Input::Press(int finger, Vector at) { state->reports.push_back({Report::Press, finger, at}); }
void Input::Move(int finger, Vector at) { state->reports.push_back({Report::Move, finger, at}); }
void Input::Lift(int finger, Vector at) { state->reports.push_back({Report::Lift, finger, at}); }
void Input::Wheel(Vector at, float steps) {
  state->reports.push_back({Report::Wheel, MouseFinger, at, steps});
}

void Input::Cancel() {
  std::erase_if(state->reports, [](const Report& one) { return one.kind == Report::Press; });
  for (Finger& finger : state->fingers) finger.cancelled = true;
  for (auto& [finger, touch] : state->touches)
    sendTo(std::exchange(touch.pressed, nullptr), {TouchEvent::Up, touch.start, finger});
}

const std::vector<Finger>& Input::Fingers() {
  static const std::vector<Finger> none;
  return Device::IsHandheld() ? state->fingers : none;
}

const Input::Pointer& Input::Mouse() { return state->mouse; }

// False when it has to wait for the next frame: a finger is seen where it lands and where it lifts,
// so nothing else that it does comes in the frame of its landing, nor after its lift.
static bool take(const Report& report) {
  auto& fingers = state->fingers;
  const auto finger = std::ranges::find(fingers, report.finger, &Finger::id);
  bool known = finger != fingers.end();
  switch (report.kind) {
    case Report::Press:
      if (!known) fingers.push_back({report.finger, report.at, {}, Finger::Began});
      // The lift of its last touch got lost.
      if (known && finger->phase == Finger::Held) finger->phase = Finger::Ended;
      return !known;
    case Report::Move:
      if (!known) return true;
      if (finger->phase != Finger::Held) return false;
      finger->moved += report.at - finger->at;
      finger->at = report.at;
      return true;
    case Report::Lift:
      if (!known) return true;
      if (finger->phase != Finger::Held) return false;
      finger->moved += report.at - finger->at;
      finger->at = report.at;
      finger->phase = Finger::Ended;
      return true;
    case Report::Wheel:
      state->mouse.wheel += report.steps;
      return true;
  }
  return true;
}

void Input::Sample() {
  std::erase_if(state->fingers, [](const Finger& finger) { return finger.phase == Finger::Ended; });
  for (Finger& finger : state->fingers) {
    finger.moved = {};
    finger.phase = Finger::Held;
  }
  state->mouse.wheel = 0;
  state->covered.reset();

  std::vector<Report> now, later;
  for (const Report& report : std::exchange(state->reports, {})) {
    const bool waits = std::ranges::find(later, report.finger, &Report::finger) != later.end();
    (waits || !take(report) ? later : now).push_back(report);
  }
  state->reports = std::move(later);
  if (!state->fingers.empty() || state->mouse.wheel != 0) Pace::Stir(Pace::AfterTouch);
  for (const Report& report : now) {
    if (report.finger == MouseFinger) state->mouse.at = report.at;
    if (report.finger == MouseFinger && report.kind == Report::Press) state->mouse.held = true;
    if (report.finger == MouseFinger && report.kind == Report::Lift) state->mouse.held = false;
  }
  // A tap may take away what it hits, and still lay on it.
  if (!now.empty()) Interface::Covered();
  for (const Report& report : now) {
    if (report.kind == Report::Press) land(report.finger, report.at);
    if (report.kind == Report::Move) drag(report.finger, report.at);
    if (report.kind == Report::Lift) lift(report.finger, report.at);
    if (report.kind == Report::Wheel)
      send(nodeUnder(report.at),
           {TouchEvent::Wheel, report.at, report.finger, false, report.steps});
  }
}

static const std::vector<int>& coveredFingers() {
  if (state->covered) return *state->covered;
  std::vector<int>& fingers = state->covered.emplace();
  if (!Device::IsHandheld() && !Interface::Under(state->mouse.at).empty())
    fingers.push_back(Input::MouseFinger);
  for (const Finger& finger : state->fingers)
    if (!Interface::Under(finger.at).empty()) fingers.push_back(finger.id);
  return fingers;
}

bool Interface::Covered() { return !coveredFingers().empty(); }
bool Interface::Covered(int finger) { return std::ranges::count(coveredFingers(), finger); }
