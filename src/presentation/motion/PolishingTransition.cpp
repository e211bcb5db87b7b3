/*
 * Plays one named animation on a group of targets, staggered or all at once. An enter or exit
 * picks a name and a variant, and playByName() looks up the animation, collects the targets
 * through found(), prepares them all and then starts one tween for each. Chicklets enter by way of
 * a listener on the tray, the other scenarios from start() if they play by themselves. The list of
 * stopped scrolls links the two directions: an exit fills it, and the next enter empties it.
 */
#include "presentation/motion/PolishingTransition.h"

#include "base/Log.h"
#include "core/lists/MonoTray.h"
#include "core/root/Game.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/scene/Node.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Scroll.h"

using Transition = PolishingTransition;

static Enumeration<Transition::TargettingScenario> scenarios{
    {"Self", Transition::TargettingScenario::Self},
    {"Children", Transition::TargettingScenario::Children},
    {"TargetList", Transition::TargettingScenario::TargetList},
    {"Chicklets", Transition::TargettingScenario::Chicklets}};
static Enumeration<Transition::EnterAnimations> enters{
    {"PopIn", Transition::EnterAnimations::PopIn},
    {"SlideIn", Transition::EnterAnimations::SlideIn}};
static Enumeration<Transition::ExitAnimations> exits{
    {"PopOut", Transition::ExitAnimations::PopOut},
    {"SlideOut", Transition::ExitAnimations::SlideOut}};

// The gap lies between two starts, not between an end and a start, so neighbours overlap: the
// second target sets out at 0.15 s while the first is busy until 0.25 s.
static constexpr float Seconds = 0.25f, Gap = 0.15f, Outside = 2000;

static const struct Animation {
  std::string_view name;
  // Runs for all targets before the first tween starts. PopIn needs it, as a target that still
  // waits for its turn would otherwise stand there at its old size.
  void (*prepare)(Node& target);
  Tween (*play)(Node& target);
} animations[] = {
    {"PopIn", [](Node& n) { n.setScale(0); },
     [](Node& n) { return Tween::Scale(n, 1, Seconds).ease(Ease::OutBack); }},
    {"PopOut", [](Node&) {},
     [](Node& n) { return Tween::Scale(n, 0, Seconds).ease(Ease::OutBack); }},
    {"SlideIn", [](Node&) {},
     [](Node& n) { return Tween::AnchoredX(n, Outside, Seconds).from().ease(Ease::OutCirc); }},
    {"SlideOut", [](Node&) {},
     [](Node& n) { return Tween::AnchoredX(n, -Outside, Seconds).ease(Ease::InCirc); }},
};

void PolishingTransition::describe(Class<PolishingTransition>& c) {
  c.field("targettingScenario", &Transition::targettingScenario)
      .field("targets", &Transition::targets);
  c.field("enterTransition", &Transition::enterTransition)
      .field("enterVariant", &Transition::enterVariant);
  c.field("autoPlay", &Transition::autoPlay).field("autoPlayDelay", &Transition::autoPlayDelay);
  c.field("exitTransition", &Transition::exitTransition)
      .field("exitVariant", &Transition::exitVariant);
  c.operation("playEnter", &Transition::enterNow).operation("playExit", &Transition::exitNow);
}

void PolishingTransition::create() {
  // The other scenarios need no tray and are played by start() or by a call.
  if (targettingScenario != TargettingScenario::Chicklets) return;
  _tray = node().below<MonoTray>();
  if (!_tray) return;
  _trayListener = _tray->OnAdd.add(this, [this](auto&&...) {
    if (std::exchange(_trayPending, true)) return;  // once for all items of one frame
    // playEnter() takes in all that the tray then holds, so items that were there before play
    // again along with the new ones.
    nextFrame(later(this, [this] {
      _trayPending = false;
      playEnter();
    }));
  });
}

void PolishingTransition::start() {
  // Chicklets are left to the listener on the tray, so neither autoPlay nor its delay applies to
  // them.
  if (autoPlay && targettingScenario != TargettingScenario::Chicklets) playEnter({}, autoPlayDelay);
}

// Looked up at every play, since lists change.
std::vector<Node*> PolishingTransition::found() const {
  std::vector<Node*> nodes;
  switch (targettingScenario) {
    case TargettingScenario::Self:
      nodes = {&node()};
      break;
    case TargettingScenario::Children:
      nodes = node().children();
      break;
    case TargettingScenario::TargetList:
      for (const Ref<Node>& target : targets)
        if (target) nodes.push_back(target.get());
      break;
    case TargettingScenario::Chicklets:
      if (_tray)
        for (Node* child : _tray->chicklets().children())
          if (child->count()) nodes.push_back(child->child(0));
      break;
  }
  return nodes;
}

void PolishingTransition::playEnter(std::function<void()> callback, float delay) {
  // The exchange leaves the list empty, so each scroll is set free once and a later enter does not
  // touch it again.
  for (const Ref<Scroll>& scroll : std::exchange(_scrollRects, {}))
    if (scroll) scroll->enabled = true;
  playByName(enterTransition == EnterAnimations::PopIn ? "PopIn" : "SlideIn", std::move(callback),
             delay, enterVariant);
}

void PolishingTransition::playExit(std::function<void()> callback, float delay) {
  for (Scroll* scroll : node().allBelow<Scroll>()) {
    // A scroll that is off already is not noted down, so the next enter will not switch on what
    // something else had switched off. A second exit in a row adds nothing and keeps the list of
    // the first.
    if (!scroll->enabled) continue;
    scroll->enabled = false;
    _scrollRects.push_back(scroll);
  }
  playByName(exitTransition == ExitAnimations::PopOut ? "PopOut" : "SlideOut", std::move(callback),
             delay, exitVariant);
}

void PolishingTransition::playByName(const std::string& name, std::function<void()> callback,
                                     float delay, const std::string& variant) {
  auto animation = std::find_if(std::begin(animations), std::end(animations),
                                [&](auto& a) { return a.name == name; });
  if (animation == std::end(animations)) return Log::Error("There is no transition " + name);
  const std::vector<Node*> nodes = found();
  // Without a target there is no tween to carry the callback, so it is run after the delay alone
  // and whoever waits for it still goes on.
  if (nodes.empty() && callback) return Game::DelayedCallback(std::move(callback), delay);
  // Any other variant, the empty one too, gives the staggered play.
  const float gap = variant == "All At Once" ? 0 : Gap;
  for (Node* target : nodes) animation->prepare(*target);
  for (size_t i = 0; i < nodes.size(); ++i) {
    // With a delay of 1, three targets start at 1, 1.15 and 1.3 s, and the last is done at 1.55 s.
    Tween tween = animation->play(*nodes[i]).delay(delay + gap * float(i));
    // All tweens last equally long and the last starts no earlier than the others, so its end is
    // the end of the whole play.
    if (i + 1 == nodes.size()) tween.then(callback);
  }
}
