// Steps that point at views and keep the player from the others.
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/helpers/SceneHelpers.h"
#include "engine/names/Convert.h"
#include "engine/scene/Pace.h"
#include "engine/scene/Timer.h"
#include "engine/system/Screen.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "server/commands/ServerBase.h"
#include "tutorial/engine/Tutorial.h"
#include "tutorial/engine/TutorialStep.h"
#include "tutorial/guides/TutorialArrow.h"
#include "tutorial/guides/TutorialBlock.h"
#include "tutorial/guides/TutorialGivesWay.h"
#include "tutorial/steps/ByName.h"

namespace {
using Layer = CanvasManager::Layer;

// A flag that is missing takes the default; one that is there counts as on only if it equals true.
bool isOn(const Value& flag, bool unlessSaid) { return flag.isNone() ? unlessSaid : flag == true; }

// Puts up a block that outlasts its step. It gets no target, so with its default flags it lets no
// touch through. Spotlight hides it while a veil of its own is up.
class Blocker : public TutorialStep {
 public:
  static void Suspend() {
    if (Retain) Retain->hide();
  }
  static void Unsuspend() {
    if (Retain) Retain->show();
  }

 private:
  void play() override {
    // The earlier block goes in either case, so that they do not pile up; "ClearBlock" just makes
    // no new one.
    destroy(TakeOver(*Retain));
    const Layer layer =
        field("layer").isNone() ? Layer::DoNotDestroy : field("layer").to<Layer>().value();
    if (field("blockAction") != "ClearBlock")
      Retain = parent().own(TutorialBlock::Make(layer).node());
    playCallback();
  }

  static inline Global<Ref<Node>> Retain;  // until the next of these steps
};

// A veil over the screen with one view above it. The view stays where it is and gets a canvas of
// its own: moved, it would leave a gap in its row, and lose the parents that its buttons call.
class Spotlight {
 public:
  // The veil belongs to the tutorial, but the canvas is added to a view of the game. So the canvas
  // needs its own onKill, or the view would stay lifted after the tutorial.
  void on(Tutorial& tutorial, Node& target, Layer layer) {
    _dim = tutorial.own(TutorialBlock::Make(layer).node());
    Tween::Fade(_dim->need<Image>(), 0.7f, 0.35f);
    Blocker::Suspend();
    _lift = target.add<Canvas>();
    _lift->kind = Canvas::Kind::Camera;
    // Read from the veil's canvas, so that the view's order follows whichever layer was asked for.
    _lift->order = _dim->above<Canvas>()->order;
    // When a foreign dialog opens, the veil fades and the lifted canvas is switched off with it.
    // The subject exempts a dialog that holds the target.
    auto& givesWay = _dim->add<TutorialGivesWay>();
    givesWay.subject = target;
    givesWay.lifted = _lift;
    tutorial.onKill([lift = _lift] { destroy(lift); });
  }
  void off() {
    // Callers may call off without having called on: Tapigator does so after targets that were not
    // dimmed.
    if (!_dim) return;
    // Touches pass at once, while the veil still fades. The block must be disabled as well,
    // because its frame sets touchable again.
    _dim->need<TutorialBlock>().enabled = _dim->need<Image>().touchable = false;
    Tween::Fade(_dim->need<Image>(), 0, 0.35f)
        .then([dim = std::exchange(_dim, nullptr), lift = _lift] {
          destroy(dim);
          destroy(lift);
        });
    Blocker::Unsuspend();
  }

 private:
  Ref<Node> _dim;
  Ref<Canvas> _lift;
};

// Goes through the entries of its "steps", each of which names a view.
class Guide : public TutorialStep {
 protected:
  // Whoever uses begin must see to it that doNext is called again, at once or later; nothing else
  // moves on to the next entry.
  virtual void guideTo(Node& target, const Value& entry) = 0;
  virtual void finish() {}

  void begin() {
    _block = TutorialBlock::Make(Layer::DoNotDestroy);
    parent().own(_block->node()).name = text("kind") + "  (BLOCKER)";
    doNext();
  }

  // Takes one entry. While its target is looked for, the block stands without a target and holds
  // back touches. After the last entry finish runs first, then the block goes, and the callback
  // comes last.
  void doNext() {
    _block->node().show();
    _block->setTarget(nullptr);
    if (_currentStep == field("steps").list().size()) {
      finish();
      destroy(_block->node());
      return playCallback();
    }
    const Value& entry = field("steps").at(_currentStep);
    Ref<Node> target = find(entry);
    // A path may come to lead somewhere as the screen fills, so it is tried again. A missing
    // reference is treated as an error at once.
    if (!target && isReference(entry))
      throw std::runtime_error("No such referenced object exists with the key " +
                               textOf(entry, "referenceKey") + ".");
    if (!target) {
      // The counter has not moved yet, so the same entry is tried again in a tenth of a second.
      Timer::After(this, 0.1f, [this] { doNext(); });
      return;
    }
    // Raised before guideTo, which may itself call doNext: BringForward would otherwise take the
    // same entry again. With two entries the counter goes 0, 1, 2, and 2 ends the step.
    ++_currentStep;
    // An optional target leaves the player free to touch other things, so the block is hidden.
    _block->node().show(entry["behaviour"] != "Optional");
    _block->allowDown = isOn(entry["sendMessages"], false);
    _block->setTarget(target);
    guideTo(*target, entry);
  }

  static std::string textOf(const Value& entry, const char* name) {
    return std::string(entry[name].text());
  }
  static bool isReference(const Value& entry) { return entry["referenceType"] == "Reference"; }

  // None while a path leads nowhere.
  Ref<Node> find(const Value& entry) const {
    const Value& how = entry["referenceType"];
    const std::string path(
        entry[entry.map().has("targetString") ? "targetString" : "pathString"].text());
    // The index defaults to 0. One beyond the list throws, so unlike a path it is not waited for.
    if (how == "HasComponent")
      return ByName::components(ByName::classOf(path))
          .at(size_t(entry["componentIndex"].toInt().value_or(0)))
          ->node();
    // The member is asked of the first component of the class and must answer with a node;
    // anything else throws.
    if (how == "Function")
      return ByName::member(*ByName::components(ByName::classOf(entry["className"].text())).at(0),
                            entry)
          .to<Node*>()
          .value();
    if (!isReference(entry)) return SceneHelpers::findByPath(path);
    return parent().retrieveFromCache(entry["referenceKey"].text()).to<Node*>().value_or(nullptr);
  }

  // Answers what ends it.
  std::function<void()> pulse(Node& target, const Value& entry) const {
    // An empty function, so that callers can end the pulse without asking whether there is one.
    if (!isOn(entry["imageFlash"], true)) return [] {};
    // The scale is noted before the tween starts, since stopping may leave the view at a size
    // between 1 and 1.1 times its own. Both the caller and the tutorial's end may call this, and
    // the view may be gone by then.
    auto stop =
        [view = Ref<Node>(target), scale = target.scale(),
         tween = Tween::Scale(target, target.scale() * 1.1f, 1).loops(-1, Loop::Yoyo)]() mutable {
          tween.stop();
          if (view) view->setScale(scale);
        };
    parent().onKill(stop);
    return stop;
  }

  // None, with a report, when the script says that there is none.
  Ref<Node> makeArrow(const std::string& usual, const std::string& owner) const {
    // A missing arrowTemplate means the usual one, an empty one means none.
    const std::string path = _entry.map().has("arrowTemplate") ? text("arrowTemplate") : usual;
    if (path.empty()) {
      ServerBase::ErrorLog(owner + " Tutorial prefab is null", -1, {});
      return nullptr;
    }
    const Ref<Node> arrow = FactoryHelpers::create(path);
    TransformExtensions::SetCanvasLayer(*arrow, Layer::DoNotDestroy);
    return arrow;
  }

  Ref<TutorialBlock> _block;

 private:
  size_t _currentStep = 0;
};

class Tapigator : public Guide {
  void play() override {
    // An arrow kept by an earlier step glides on from where it is; a new one begins at
    // startPosition.
    _arrow = TakeOver(*Retain);
    if (!_arrow && (_arrow = makeArrow("shared/tutorialGuideArrow", "Tapigator"))) {
      _arrow->add<TutorialArrow>();
      _arrow->setWorldPosition(startPosition());
    }
    if (!_arrow) return playCallback();
    parent().own(*_arrow);  // also one that another tutorial has left
    begin();
  }

  // "TopRight" gives the full width and height, "MiddleLeft" gives 0 and half the height. Words
  // that match nothing, or an empty text, give 0 and 0, the lower left corner.
  Vector startPosition() const {
    const std::string where = text("startPosition");
    const float x = where.ends_with("Right") ? 1 : where.ends_with("Middle") ? 0.5f : 0;
    const float y = where.starts_with("Top") ? 1 : where.starts_with("Middle") ? 0.5f : 0;
    return {x * Screen::Width, y * Screen::Height};
  }

  void guideTo(Node& target, const Value& entry) override {
    _arrow->toLast();
    auto& arrow = _arrow->need<TutorialArrow>();
    arrow.setTarget(target);
    // An arrow may lack this component; where it has one, a dialog that holds the target must not
    // hide the arrow.
    if (auto* givesWay = _arrow->get<TutorialGivesWay>()) givesWay->subject = target;
    arrow.offsetPosition =
        entry["offset"].isNone() ? Vector() : entry["offset"].to<Vector>().value();
    if (isOn(entry["dimBackground"], false)) _spotlight.on(parent(), target, Layer::TopMost);
    // The old target is let go of before doNext sets up the next one. A subscription left in place
    // would answer the next hit as well, and skip an entry.
    auto tapped = later(this, [this, endPulse = pulse(target, entry)] {
      _hit.end();
      destroy(_listener);
      endPulse();
      _spotlight.off();
      doNext();
    });
    if (entry["behaviour"] != "Optional") {
      _hit = _block->OnBlockHit.add(tapped);
      return;
    }
    // The block is hidden for an optional target and hears nothing, so the click is caught at the
    // view itself. That view is the game's, hence the onKill below.
    _listener = target.add<TutorialClickListener>();
    _listener->callback = tapped;
    parent().onKill([listener = _listener] { destroy(listener); });
  }

  // Unless the mode is "Clear", the arrow stays on screen for a later step to take over.
  void finish() override {
    if (field("clearingMode") == "Clear")
      destroy(_arrow);
    else
      Retain = _arrow;
  }

  static inline Global<Ref<Node>> Retain;  // the arrow that the next of these steps takes over
  Ref<Node> _arrow;
  Ref<TutorialClickListener> _listener;
  Subscription _hit;
  Spotlight _spotlight;
};

// Lifts views above a veil, where they stay until a later one of these clears them.
class BringForward : public Guide {
  void play() override { begin(); }

  void guideTo(Node& target, const Value& entry) override {
    _block->allowClickAnywhere = true;
    // What ends the pulse is not kept, so the pulse lasts until the tutorial is killed.
    pulse(target, entry);
    if (!isOn(entry["dimBackground"], false)) return doNext();
    // Clearing a view that was not lifted makes an empty Spotlight, whose off does nothing.
    // Erasing it right away does not cut the fade short, as the fade holds its own references.
    if (field("clearingMode") == "Clear") {
      (*Lifted)[&target].off();
      Lifted->erase(&target);
      return doNext();
    }
    (*Lifted)[&target].on(parent(), target, Layer::Modal);
    // As long as the veil's fade, so that the next entry begins when this one is fully dark.
    Timer::After(this, 0.35f, [this] { doNext(); });
  }

  // Shared by these steps, so that a later one can clear what an earlier one lifted.
  static inline Global<std::map<const Node*, Spotlight>> Lifted;
};

// Shows a drag from view to view, until a module says that it is done.
class Dragigator : public Guide {
  // Does without begin, and so has no block and does not wait: each view must be there now, or the
  // step throws. The places are read once, so the hand does not follow a view that moves later.
  void play() override {
    const Ref<Node> arrow = makeArrow("shared/tutorialGuideHand", "Dragigator");
    if (!arrow) return playCallback();
    parent().own(*arrow);
    Sequence drag;
    for (const Value& point : field("steps").list()) {
      const Ref<Node> view = find(point);
      if (!view)
        throw std::runtime_error(
            isReference(point)
                ? "No such referenced object exists with the key: " +
                      textOf(point, "referenceKey") + "!"
                : "Could not find object with path: " + textOf(point, "pathString") + "!");
      // Found by its address. The first move is a jump of 0.01 seconds to the start, whatever
      // duration the entry gives.
      const bool first = &point == &field("steps").list().front();
      const float seconds = point["duration"].isNone() ? 1 : point["duration"].toFloat().value();
      drag.append(Tween::Move(arrow, view->toScreen(), first ? 0.01f : seconds));
    }
    auto& group = arrow->need<Group>();
    group.alpha = 0;
    // The fade in runs beside the first moves, the fade out after the last. Three points without
    // durations take 0.01 + 1 + 1 + 0.5 = 2.51 seconds a round.
    drag.insert(0, Tween::Fade(group, 1, 0.5f)).append(Tween::Fade(group, 0, 0.5f)).loops(-1);
    completeWhen([this, arrow] {
      Pace::Stir();  // the drag has no end, but one is to follow it
      Component* module = ByName::findModuleByName(text("moduleName"));
      const bool done = module && ByName::member(*module, _entry).toBool().value();
      if (done) destroy(arrow);
      return done;
    });
  }
  void guideTo(Node&, const Value&) override {}
};

// The key "Draginator" and the type Dragigator are spelled differently; scripts use the key.
const TutorialStep::Kinds guidingSteps{
    {"Blocker", TutorialStep::New<Blocker>},
    {"Tapigator", TutorialStep::New<Tapigator>},
    {"BringForward", TutorialStep::New<BringForward>},
    {"Draginator", TutorialStep::New<Dragigator>},
};
}  // namespace
