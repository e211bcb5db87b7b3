#pragma once
#include "base/Ref.h"

class Player;
class SharedTileSlot;
class Tile;

// One place in a player's rack.
class TileSlot : public Object {
 public:
  TileSlot(Player& player, int id) : _player(player), _id(id) {}

  Ref<SharedTileSlot> visual;

  int id() const { return _id; }  // its place among the player's slots
  Player& player() const { return _player; }
  Tile* tile() const { return _tile; }
  void setTileFromMediator(Tile* tile) { _tile = tile; }

 private:
  Player& _player;
  int _id;
  Tile* _tile = nullptr;
};
