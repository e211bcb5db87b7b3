#pragma once
#include <memory>

#include "core/machines/BaseTouchManager.h"

class Group;
class SharedMainNavigator;

// Lets the shown panel follow a finger that moves sideways, and turns a flick into a change of
// panel.
class PanelSwipe {
 public:
  void step(const std::shared_ptr<BaseTouchManager::Touch>& held);  // every frame

 private:
  void follow(SharedMainNavigator& nav);
  void release(SharedMainNavigator& nav);
  bool sideways(float pixels) const;

  std::shared_ptr<BaseTouchManager::Touch> _touch;
  Ref<Group> _dragged;  // of the panel under the finger, which takes no touches meanwhile
};
