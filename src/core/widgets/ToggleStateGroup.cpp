/*
 * Keeps one button of a group on. A tap arrives as the button's own event, changed decides whether
 * it is a switch, and setToggle brings all buttons into line silently before it raises the group's
 * event. Were the buttons not silent, each would call changed again from within setToggle.
 */
#include "core/widgets/ToggleStateGroup.h"

#include "engine/names/Class.h"

void ToggleStateGroup::describe(Class<ToggleStateGroup>& c) {
  c.field("_defaultToggle", &ToggleStateGroup::_defaultToggle);
  c.operation("setToggle", static_cast<void (ToggleStateGroup::*)(const std::string&)>(
                               &ToggleStateGroup::setToggle));
  c.event("onToggleChanged", &ToggleStateGroup::onToggleChanged);
}

void ToggleStateGroup::start() {
  // A choice made before start wins over the default, even when that choice was null.
  if (!_wasSet) setToggle(_defaultToggle);
  for (ToggleStateButton* button : buttons())
    button->onToggleStateChanged.listen(
        this, [this](bool, ToggleStateButton* tapped) { changed(tapped); });
}

void ToggleStateGroup::changed(ToggleStateButton* button) {
  // The tap has already switched the current button off, so it is put back on; the group's event
  // is not raised, as nothing has changed.
  if (_current == button)
    button->toggleStateSilent(true);  // one stays on
  else
    setToggle(button);
}

void ToggleStateGroup::setToggle(Ref<ToggleStateButton> target) {
  _wasSet = true;
  _current = target;
  for (ToggleStateButton* button : buttons()) button->toggleStateSilent(target == button);
  if (target) onToggleChanged(target.get());
}

void ToggleStateGroup::setToggle(const std::string& name) {
  Node* named = node().find(name);
  if (named) setToggle(named->get<ToggleStateButton>());
}
