/*
 * Turns steps described in data into tweens for one or several nodes and plays them when a
 * trigger, a tag or a direct call asks for it. play clears out what is finished, has prepare build
 * what is needed, and starts all that _tweens then holds; stop, rewind and complete work on that
 * same list. Tweens are built paused, so building alone moves nothing. The tags lie in a list
 * shared by all sequences, which create enters and destroyed leaves.
 */
#include "presentation/motion/PolishingSequence.h"

#include <sstream>

#include "core/lists/MonoChicklet.h"
#include "core/root/Game.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Group.h"

using Step = PolishingSequence::Step;

static Enumeration<PolishingSequence::Target> targets{
    {"Self", PolishingSequence::Target::Self},
    {"Children", PolishingSequence::Target::Children},
    {"TargetObject", PolishingSequence::Target::TargetObject}};
static Enumeration<PolishingSequence::Trigger> triggers{
    {"AtStart", PolishingSequence::Trigger::AtStart},
    {"AtWake", PolishingSequence::Trigger::AtWake},
    {"Manual", PolishingSequence::Trigger::Manual},
    {"LateStart", PolishingSequence::Trigger::LateStart},
    {"AfterLayoutGroup", PolishingSequence::Trigger::AfterLayoutGroup},
    {"AtEnable", PolishingSequence::Trigger::AtEnable},
    {"AddedToTray", PolishingSequence::Trigger::AddedToTray}};
static Enumeration<PolishingSequence::ResetOption> resets{
    {"Yes", PolishingSequence::ResetOption::Yes}, {"No", PolishingSequence::ResetOption::No}};
static Enumeration<Step::AttachMethod> attachMethods{{"Append", Step::AttachMethod::Append},
                                                     {"Join", Step::AttachMethod::Join}};
static Enumeration<Step::TweenType> tweenTypes{
    {"Move", Step::TweenType::Move},   {"LocalMove", Step::TweenType::LocalMove},
    {"Scale", Step::TweenType::Scale}, {"Fade", Step::TweenType::Fade},
    {"Color", Step::TweenType::Color}, {"ShakeRotation", Step::TweenType::ShakeRotation}};
static Enumeration<Step::DelayType> delayTypes{
    {"Time", Step::DelayType::Time},
    {"ChickletIndex", Step::DelayType::ChickletIndex},
    {"SiblingIndex", Step::DelayType::SiblingIndex},
    {"SiblingIndexReverse", Step::DelayType::SiblingIndexReverse}};
static Enumeration<Step::MoveType> moveTypes{{"To", Step::MoveType::To},
                                             {"From", Step::MoveType::From}};
static Enumeration<Step::AutoKillMode> killModes{{"Kill", Step::AutoKillMode::Kill},
                                                 {"KeepAlive", Step::AutoKillMode::KeepAlive}};

void Step::describe(Class<Step>& c) {
  c.field("_attachMethod", &Step::_attachMethod).field("_tweenType", &Step::_tweenType);
  c.field("_duration", &Step::_duration)
      .field("_delayType", &Step::_delayType)
      .field("_delay", &Step::_delay);
  c.field("_delayFactor", &Step::_delayFactor)
      .field("_ease", &Step::_ease)
      .field("_loops", &Step::_loops);
  c.field("_loopType", &Step::_loopType).field("_moveType", &Step::_moveType);
  c.field("_autoKillMode", &Step::_autoKillMode)
      .field("_bool_1", &Step::_bool_1)
      .field("_bool_2", &Step::_bool_2);
  c.field("_vector3_1", &Step::_vector3_1)
      .field("_float_1", &Step::_float_1)
      .field("_int_1", &Step::_int_1);
  c.field("_color_1", &Step::_color_1);
}

void PolishingSequence::describe(Class<PolishingSequence>& c) {
  c.field("_steps", &PolishingSequence::_steps).field("_target", &PolishingSequence::_target);
  c.field("_targetObject", &PolishingSequence::_targetObject)
      .field("_loopType", &PolishingSequence::_loopType);
  c.field("_loops", &PolishingSequence::_loops).field("_trigger", &PolishingSequence::_trigger);
  c.field("_tags", &PolishingSequence::_tags)
      .field("_resetOption", &PolishingSequence::_resetOption);
  c.operation("play", &PolishingSequence::playNow).operation("stop", &PolishingSequence::stop);
  c.operation("rewind", &PolishingSequence::rewind)
      .operation("complete", &PolishingSequence::complete);
}

// --- Building ---

void PolishingSequence::prepare() {
  if (_target == Target::Self) build(node());
  if (_target == Target::TargetObject && _targetObject) build(*_targetObject);
  // Each child gets a tween or sequence of its own. Delays by sibling index can thus let them
  // start one after the other.
  if (_target == Target::Children)
    for (Node* child : node().children()) build(*child);
  // Set even if nothing was built: a target that is absent now is looked for again only with
  // ResetOption::Yes.
  _prepared = true;
}

void PolishingSequence::build(Node& target) {
  // A single step is played as a plain tween. Its own loops count, the _loops of the whole do not,
  // and only here can KeepAlive have an effect.
  if (_steps.size() == 1) {
    Tween tween = build(*_steps[0], target).pause();
    if (tween)
      _tweens.push_back({tween, _steps[0]->_autoKillMode == Step::AutoKillMode::KeepAlive});
    return;
  }
  Sequence sequence;
  // A fade or a colour gives no tween when the target has nothing to apply it to; such a step is
  // left out and the others still play.
  for (const auto& step : _steps)
    if (Tween tween = build(*step, target)) {
      if (step->_attachMethod == Step::AttachMethod::Append)
        sequence.append(tween);
      else
        sequence.join(tween);
    }
  // Never kept alive, whatever its steps say, so the next play drops it once it is done.
  _tweens.push_back({sequence.loops(_loops, _loopType).pause(), false});
}

// The numbered fields change their meaning with the type. _vector3_1 is a place, a scale or a
// value for the shake, and _float_1 is an alpha or another value for the shake. A new type has to
// choose from the same fields and be checked against the conditions after the switch.
Tween PolishingSequence::build(const Step& step, Node& target) const {
  Tween tween;
  auto* group = target.get<Group>();
  auto* graphic = target.get<Graphic>();
  const Vector value = step._vector3_1;
  switch (step._tweenType) {
    case Step::TweenType::Move:
      tween = Tween::Move(target, value, step._duration);
      break;
    case Step::TweenType::LocalMove:
      // By so much from its anchors, which move when the parent changes its size.
      tween = (step._bool_1 && target.isElement() ? Tween::Anchored : Tween::LocalMove)(
          target, value, step._duration);
      break;
    case Step::TweenType::Scale:
      tween = Tween::Scale(target, value, step._duration);
      break;
    case Step::TweenType::Fade:
      // A group comes first; the graphic is faded only where there is no group.
      if (group) tween = Tween::Fade(group, step._float_1, step._delay);
      if (!group && graphic) tween = Tween::Fade(graphic, step._float_1, step._delay);
      break;
    case Step::TweenType::Color:
      if (graphic) tween = Tween::Colour(graphic, step._color_1, step._delay);
      break;
    case Step::TweenType::ShakeRotation:
      tween = Tween::ShakeTurn(target, step._duration, value, float(step._int_1), step._float_1,
                               step._bool_1);
      break;
  }
  const bool shakes = step._tweenType == Step::TweenType::ShakeRotation;
  // A shake has already used _bool_1 as an argument of its own, and a colour is taken as it
  // stands, so neither is made relative.
  if (step._bool_1 && !shakes && step._tweenType != Step::TweenType::Color) tween.by();
  // Goes by the order of the enumerators: a type declared before LocalMove would be included as
  // well.
  if (step._bool_2 && step._tweenType <= Step::TweenType::LocalMove) tween.whole();
  if (step._moveType == Step::MoveType::From && !shakes) tween.from();
  return tween.loops(step._loops, step._loopType).ease(step._ease).delay(delay(step, target));
}

// With a delay of 0.2 and a factor of 0.1, the child at index 1 of 5 waits 0.3 seconds, or 0.5 in
// reverse, where its place is 5 - 1 - 1 = 3. With DelayType::Time the place stays 0 and only
// _delay counts.
float PolishingSequence::delay(const Step& step, const Node& target) const {
  size_t place = 0;
  if (step._delayType == Step::DelayType::ChickletIndex) {
    // Looked up from this component's node and not from the target, so all targets of one sequence
    // get the same place.
    auto* chicklet = node().above<MonoChicklet>();
    place = chicklet ? chicklet->node().index() : 0;
  }
  if (step._delayType == Step::DelayType::SiblingIndex) place = target.index();
  if (step._delayType == Step::DelayType::SiblingIndexReverse && target.parent())
    place = target.parent()->count() - 1 - target.index();
  return step._delay + step._delayFactor * float(place);
}

// --- Playing ---

// What plays already goes on: only what is done begins anew.
void PolishingSequence::play(std::function<void()> callback, PlayDirection direction) {
  // Goes before prepare, so that finished tweens do not pile up beside the new ones. Those kept
  // alive stay and are restarted below.
  std::erase_if(_tweens, [](const Built& built) { return built.tween.done() && !built.keepAlive; });
  if (!_prepared || _resetOption == ResetOption::Yes) prepare();
  Tween* longest = nullptr;
  for (Built& built : _tweens) {
    if (direction == PlayDirection::Backward)
      built.tween.playBack();
    else if (built.tween.done())
      built.tween.restart();
    else
      built.tween.play();
    // The longest one stands for the end of all: of 0.3 and 0.8 seconds the second carries the
    // callback. Among equals it is the first.
    if (!longest || built.tween.duration() > longest->duration()) longest = &built.tween;
  }
  // Without any tween there is no end to wait for, and the callback does not run.
  if (longest && callback)
    longest->then([callback = std::move(callback)]() mutable {
      // Emptied before the call, because the tween may be restarted and end again, while the
      // callback belongs to this one play.
      if (auto once = std::exchange(callback, {})) once();
    });
}

void PolishingSequence::rewind() {
  for (Built& built : _tweens) built.tween.rewind();
}

void PolishingSequence::stop() {
  // A paused tween is not done, so the next play lets it go on from where it stopped.
  for (Built& built : _tweens) built.tween.pause();
}

void PolishingSequence::complete(bool withCallbacks) {
  for (Built& built : _tweens) built.tween.finish(withCallbacks);
}

// --- Tags ---

std::vector<PolishingSequence*> PolishingSequence::tagged(const std::string& tag) {
  // A list of its own, so that callbacks which add or remove tags while the caller goes through it
  // do not disturb the loop.
  std::vector<PolishingSequence*> found;
  for (const auto& [name, sequence] : *_Tagged)
    if (name == tag && sequence) found.push_back(sequence.get());
  return found;
}

void PolishingSequence::PlayTag(const std::string& tag, std::function<void()> callback,
                                PlayDirection direction) {
  auto sequences = tagged(tag);
  // Counts the sequences still playing and is shared by their callbacks, which outlive this call.
  // It is full before the first one starts, so with three sequences only the third end brings it
  // to 0, even if one ends at once. When nothing has the tag, the callback does not run.
  auto left = std::make_shared<size_t>(sequences.size());
  for (PolishingSequence* sequence : sequences)
    sequence->play(
        [left, callback] {
          if (--*left == 0 && callback) callback();
        },
        direction);
}

void PolishingSequence::StopTag(const std::string& tag) {
  for (PolishingSequence* sequence : tagged(tag)) sequence->stop();
}

void PolishingSequence::CompleteTag(const std::string& tag, bool withCallbacks) {
  for (PolishingSequence* sequence : tagged(tag)) sequence->complete(withCallbacks);
}

// --- Triggers ---

void PolishingSequence::create() {
  std::istringstream tags(_tags);
  // Splits at commas and trims nothing: "a, b" gives "a" and " b", and the space is part of the
  // tag.
  for (std::string tag; std::getline(tags, tag, ',');) _Tagged->emplace_back(tag, this);
  if (_trigger == Trigger::AtWake) play();
  if (_trigger != Trigger::AddedToTray) return;
  // Listens for one addition only: the listener ends before play, so later ones do not start it
  // again. Outside of a list item this trigger never comes.
  if (auto* chicklet = node().above<MonoChicklet>())
    _addedListener = chicklet->onAddedToTray.add(this, [this] {
      _addedListener.end();
      play();
    });
}

void PolishingSequence::shown() {
  if (_trigger == Trigger::AtEnable) play();
}

void PolishingSequence::start() {
  if (_trigger == Trigger::AtStart) play();
  if (_trigger == Trigger::LateStart) nextFrame(later(this, [this] { play(); }));
  // Waits for the next layout, so that the tweens start from where it has put the nodes. Later
  // layouts are ignored, as the listener ends itself first.
  if (_trigger == Trigger::AfterLayoutGroup)
    _laidOut = App::LaidOut->add(this, [this] {
      _laidOut.end();
      play();
    });
}

void PolishingSequence::destroyed() {
  // The shared list outlives this object, so its entries must go with it.
  std::erase_if(*_Tagged, [this](const auto& tagged) { return tagged.second == this; });
  // The tweens may move nodes other than this one, such as _targetObject, and would otherwise go
  // on without their owner.
  for (Built& built : _tweens) built.tween.stop();
}
