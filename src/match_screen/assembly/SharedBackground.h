#pragma once
#include "engine/scene/Node.h"

// The root of a match's world: the backdrop, and the places of board, racks and tiles.
class SharedBackground : public Component {
  DESCRIBED(SharedBackground, Component)
 public:
  static Ref<SharedBackground> Make();
  // Of board, cells, racks and scoreboard: the template of the layout that the server has chosen.
  static std::string InLayout(const std::string& path);

  Node* gameboardHolder() const { return _gameboardHolder.get(); }
  Node* worldHolder() const { return _worldHolder.get(); }  // of all tiles
  Node* playerAreaHolder() const { return _playerAreaHolder.get(); }
  Node* opponentAreaHolder() const { return _opponentAreaHolder.get(); }

  // The backdrop fills so much of the world to each side of its middle; new tiles and cards wait
  // beside it.
  void cover(Vector halfView);

 private:
  Ref<Node> _gameboardHolder, _worldHolder, _playerAreaHolder, _opponentAreaHolder;
  Ref<Node> _art, _offStage;
};
