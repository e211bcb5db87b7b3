#pragma once
#include <memory>

#include "engine/scene/Node.h"

class Loot;
class Player;
class SpriteRenderer;
struct Sprite;

// A club tile or a puzzle piece that lies on a cell until somebody plays there.
class SharedGameBoardLoot : public Component {
  DESCRIBED(SharedGameBoardLoot, Component)
 public:
  static Ref<SharedGameBoardLoot> Make(const Loot& loot);
  void wasObtainedBy(const Player& player);  // flies to that player's stash, and stays there

 private:
  void make(const Loot& loot);

  Ref<SpriteRenderer> _spriteRenderer;
  std::shared_ptr<Sprite> _clubTileSprite, _puzzlePieceSprite;
  Ref<Node> _model;  // takes the flat token's place in flight
};
