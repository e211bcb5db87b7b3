#pragma once
#include "core/canvas/CanvasManager.h"
#include "engine/scene/Node.h"

// Invisible, over the whole screen: it swallows touches, but for those on its target. A dialog that
// comes up below it, to say that the connection is lost, say, can still be answered.
class TutorialBlock : public Component {
  DESCRIBED(TutorialBlock, Component)
 public:
  Event<> OnBlockHit, OnBlockMiss;
  bool allowClick = true, allowDown = false, allowClickAnywhere = false;

  static TutorialBlock& Make(CanvasManager::Layer layer);
  void setTarget(Ref<Node> target) { _target = std::move(target); }

  bool touch(const TouchEvent& event) override;
  void frame() override;

 private:
  bool isOnTarget(Vector at) const;

  Ref<Node> _target;
};

// Hears the clicks of its node, beside whoever else does.
class TutorialClickListener : public Component {
  DESCRIBED(TutorialClickListener, Component)
 public:
  std::function<void()> callback;
  bool touch(const TouchEvent& event) override;
};
