/*
 * Ties a slot of the model to a place in the scene, and tells through started() whether start()
 * has run on it yet.
 */
#pragma once
#include "engine/scene/Component.h"

class TileSlot;

// A place in a rack.
class SharedTileSlot : public Component {
  DESCRIBED(SharedTileSlot, Component)
 public:
  static Ref<SharedTileSlot> Make(TileSlot& slot);
  void make(TileSlot& slot);
  TileSlot* slot() const { return _slot.get(); }
  bool started() const { return _started; }

  void start() override { _started = true; }

 private:
  Ref<TileSlot> _slot;
  bool _started = false;
};
