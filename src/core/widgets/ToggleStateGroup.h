#pragma once
#include "core/widgets/ToggleStateButton.h"

// One of the buttons on or below its node is on.
class ToggleStateGroup : public Component {
  DESCRIBED(ToggleStateGroup, Component)
 public:
  Event<ToggleStateButton*> onToggleChanged;  // the button that is on now

  // Those shown.
  std::vector<ToggleStateButton*> buttons() const { return node().allBelow<ToggleStateButton>(); }
  void setToggle(Ref<ToggleStateButton> target);
  // By its path below the group; nothing when there is none.
  void setToggle(const std::string& name);

  void start() override;

 private:
  void changed(ToggleStateButton* button);

  Ref<ToggleStateButton> _defaultToggle, _current;
  bool _wasSet = false;
};
