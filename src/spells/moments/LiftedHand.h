#pragma once
#include <vector>

#include "base/Event.h"
#include "engine/scene/Node.h"

class Tile;
class Spell;

// The hand of a caster's opponent, shown face up in the middle of the board on both devices.
class LiftedHand : public Object {
 public:
  void lift(const Spell& spell);
  void lower();  // at the latest when the turn ends; nothing while no hand is shown
  bool holds(const Tile& tile) const;

 private:
  std::vector<Tile*> _tiles;
  Ref<Node> _tray;
  Subscription _turnOver;
  bool _blocksShuffle = false;
};
