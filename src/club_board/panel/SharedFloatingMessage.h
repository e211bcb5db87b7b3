#pragma once
#include "core/machines/MonoStateMachine.h"

class Group;
class Text;

// Guides a new member: first to draw a hand of tiles, then to play a word.
class SharedFloatingMessage : public MonoStateMachine {
  DESCRIBED(SharedFloatingMessage, MonoStateMachine)
 public:
  class StateDrawTiles;
  class StatePlayWord;
  class StateDestory;
  class TapUp : public MonoState {};  // of the pointer
  class TapDown : public MonoState {};
  class TapNone : public MonoState {};

  static bool Needed();
  // Both places are in the world: above the tray, and for the second hint.
  static Ref<SharedFloatingMessage> Make(Vector drawingPosition, Vector floatingPosition);

  void animateOut();
  void tapHelp() { animateOut(); }

 private:
  Ref<Text> _message;
  Ref<Group> _group;
  Ref<Node> _gotItButton, _tapagtator;
  Ref<MonoStateMachine> _tapMachine;
  Vector _floatingPosition, _drawingPosition;
};
