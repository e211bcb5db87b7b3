#pragma once
#include <deque>
#include <functional>
#include <memory>
#include <string>

#include "core/canvas/CanvasManager.h"
#include "engine/scene/Node.h"
#include "engine/tween/Tween.h"

// Leads one object through several stations, one step after the other. Steps are added at any time,
// also while others run, and from different views: the players have names and stay through scene
// loads.
//
//   PolishingAtoBtoC::Obtain("prize", "shared/sharedPrize")->appendPopIn();
//   PolishingAtoBtoC::Obtain("prize")->appendLockTo(chest);        // until the next step comes
//   PolishingAtoBtoC::Obtain("prize")->appendSlideTo("bag", true);
//   PolishingAtoBtoC::Obtain("prize")->appendDispose();
class PolishingAtoBtoC : public std::enable_shared_from_this<PolishingAtoBtoC> {
 public:
  using Player = std::shared_ptr<PolishingAtoBtoC>;
  using Completion = std::function<void()>;  // to be called when the step is done

  static Player Obtain(const std::string& name);  // none when there is none, or its object is gone
  // Moves that object from now on. The object of an earlier player of that name is destroyed.
  static Player Obtain(const std::string& name, Node& object);
  // Makes the view when there is none of that name.
  static Player Obtain(const std::string& name, const std::string& templatePath);
  static bool Exists(const std::string& name) { return bool(Obtain(name)); }
  static void Destroy(const std::string& name);  // with its object

  // Each callback runs when its step is done.
  void appendAction(std::function<void(Completion)> action, Action callback = {});
  void appendCallback(Action action);
  void appendDelay(float seconds, Action callback = {});
  void appendTween(Tween tween, Action callback = {});  // it waits for its turn
  void appendSequence(Sequence sequence, Action callback = {}) {
    appendTween(sequence, std::move(callback));
  }
  void appendLayerChange(CanvasManager::Layer layer);
  void appendPopIn(Action callback = {}, float duration = 0.25f, Ease ease = Ease::OutBack,
                   float scaleTarget = 1);
  void appendScale(float scale, Action callback = {}, float duration = 0.25f,
                   Ease ease = Ease::OutQuad);
  void appendScaleHide(Action callback = {}, float duration = 0.25f, Ease ease = Ease::OutQuad);
  void appendSizeDelta(float x, float y, Action callback = {}, float duration = 0.25f,
                       Ease ease = Ease::OutQuad);
  void appendPlaceInParent(Ref<Node> parent, Action callback = {}, float duration = 0.25f,
                           Ease ease = Ease::OutQuad);
  // Stays on it until another step waits.
  void appendLockTo(Ref<Node> target, Action callback = {});
  // matchSize: also takes the size of the node with all that is below it.
  void appendPositionOn(Ref<Node> target, bool matchSize = false);
  void appendPositionOn(const std::string& name, bool matchSize = false);
  void appendSlideTo(Ref<Node> target, bool matchSize = false, Action callback = {},
                     float duration = 0.25f, Ease ease = Ease::OutQuad, bool matchRotation = false);
  // Nothing when there is no such object.
  void appendSlideTo(const std::string& name, bool matchSize = false, Action callback = {},
                     float duration = 0.25f, Ease ease = Ease::OutQuad, bool matchRotation = false);
  void appendDispose();  // the end: the object goes, and whatever is added is ignored

  size_t queueSize() const { return _q.size(); }
  Ref<Node> target() const { return _target; }

 private:
  void append(std::function<void(Completion)> step);
  void appendMove(std::function<Tween()> move, Action callback, Ease ease);
  void next();
  void dispose(bool withObject);
  void lockTo(Ref<Node> target, Completion done);
  Vector placeOf(const Node& target) const;

  std::string _name;
  Ref<Node> _target;  // without it nothing plays any more
  std::deque<std::function<void(Completion)>> _q;
  bool _playing = false;
};
