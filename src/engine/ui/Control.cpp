/*
 * Passes real changes of interactable on to showState() and works out whether a control may act
 * now. A change of enabled or of a group above alters usable() without a call of showState() from
 * here.
 */
#include "engine/ui/Control.h"

#include "engine/names/Class.h"
#include "engine/ui/Group.h"

void Control::describe(Class<Control>& c) {
  c.property("interactable", &Control::_interactable, &Control::setInteractable);
}

void Control::setInteractable(bool interactable) {
  if (_interactable == interactable) return;
  _interactable = interactable;
  showState();
}

bool Control::usable() const { return _interactable && enabled && Group::On(node()).interactable; }
