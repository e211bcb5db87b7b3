#pragma once
#include "engine/scene/Node.h"

class Text;

// The badge for one letter beyond the usual length; its star flies to the points.
class SharedLengthBonus : public Component {
  DESCRIBED(SharedLengthBonus, Component)
 public:
  // The first one has the count 1. The callback runs when the star has landed.
  static Ref<SharedLengthBonus> Make(int bonusCount, Vector position, Ref<Node> iconTarget,
                                     Action callback);

 private:
  void make(int bonusCount, Vector position);
  void fly();

  Ref<Text> _bonusText, _bonusPercent;
  Ref<Node> _icon, _iconTarget;
  Action _callback;
};
