#pragma once
#include "engine/scene/Node.h"

class Image;

// A hand that drags a card onto the board, again and again, until the player does.
class SharedTutorialSpellDrag : public Component {
  DESCRIBED(SharedTutorialSpellDrag, Component)
 public:
  static Ref<SharedTutorialSpellDrag> Make(int slotId);
  void cleanUp() { destroy(node()); }

 private:
  void make(int slotId);

  Ref<Node> _handUp, _handPress, _container;
  Ref<Image> _cardImage;
};
