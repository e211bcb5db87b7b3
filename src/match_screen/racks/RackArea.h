#pragma once
#include <vector>

#include "engine/scene/Node.h"

class Player;
class SharedSpell;
class SharedTile;
class SharedTileSlot;
class Spell;
class SpellSlot;
class SpriteRenderer;
class Tile;
class TileSlot;

// What both players' sides have in common: a view for every tile and card that the player has or
// gets, and for their slots.
class RackArea : public Component {
  DESCRIBED(RackArea, Component)
 public:
  void setPlayer(Player& player);

 private:
  // How new things come in, in the frame after they were made.
  virtual void deal(SharedTile& tile) = 0;
  virtual void deal(SharedSpell& card) = 0;

  void onNewTileSlot(TileSlot& slot);
  void onNewTile(Tile& tile);
  void onNewSpellSlot(SpellSlot& slot);
  void onNewSpell(Spell& spell);
  void arrangeTileSlots();

  Ref<Node> _tileSlots;                // holds nothing but slots
  std::vector<Ref<Node>> _spellSlots;  // a holder for each
  Ref<SpriteRenderer> _rack;           // grows with the row of slots; may be missing
  std::vector<Ref<SharedTileSlot>> _sharedTileSlots;
};
