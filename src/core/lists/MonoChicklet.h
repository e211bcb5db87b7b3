#pragma once
#include "core/machines/MonoStateMachine.h"

// The base of the items that trays show. Their data comes through the TieInDispatcher beside them.
class MonoChicklet : public MonoStateMachine {
  DESCRIBED(MonoChicklet, MonoStateMachine)
 public:
  Event<> onAddedToTray;

  // A descendant by its path, or none.
  Ref<Node> find(std::string_view name) const { return node().find(name); }
  template <class T>
  Ref<T> find(std::string_view name) const {
    Node* found = node().find(name);
    return found ? found->get<T>() : nullptr;
  }
  void wasAddedToTray() { onAddedToTray(); }  // the tray calls it
};
