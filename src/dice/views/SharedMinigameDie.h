#pragma once
#include "core/machines/MonoStateMachine.h"

class MinigameDie;
class Text;

// A die as it is thrown in, lifted under the finger and taken away.
class SharedMinigameDie : public MonoStateMachine {
  DESCRIBED(SharedMinigameDie, MonoStateMachine)
 public:
  struct ParentState;
  struct StateIdle;
  struct StateSelected;

  static Ref<SharedMinigameDie> Make(MinigameDie& die, Node& dieHolder);

  Ref<MinigameDie> die() const { return _die; }
  void setLetter(const std::string& newLetter);
  void setLocalPosition(Vector localPos) { _localPosition = localPos; }  // where it is to land
  void setSelected();
  void clearSelected();
  void rotating(bool upright);  // keeps its letter upright while the board turns
  void animateIn();
  void animateOut();
  void dispose() { destroy(node()); }

  void frame() override;

 private:
  Ref<MinigameDie> _die;
  Ref<Text> _letterText;
  Ref<Node> _container;
  Vector _localPosition;
  bool _rotating = false;
};
