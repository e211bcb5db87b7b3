#pragma once
#include <vector>

#include "engine/scene/Node.h"
#include "engine/tween/Tween.h"

class GameBoardCell;
class Image;
class Tile;

// A hand that shows again and again how to drag the right tile onto a ghost letter, until the
// player has done it.
class SharedGhostDragonator : public Component {
  DESCRIBED(SharedGhostDragonator, Component)
 public:
  // For the first cell, or for one after the other. None when the player holds no tile with its
  // letter.
  static Ref<SharedGhostDragonator> Make(const std::vector<GameBoardCell*>& cells, bool allLetters);
  void start() override;
  void destroyed() override;

 private:
  void loop();
  void showHand(bool pressing);
  void tilePlaced(Tile& tile);

  Ref<Node> _handUp, _handPress, _container;
  Ref<Image> _cardImage;
  bool _allLetters = false;
  std::vector<GameBoardCell*> _cells;  // the hand leads to the first
  Ref<Tile> _tile;
  Tween _seq;
};
