#pragma once
#include "match_screen/touch/PlayTouchManager.h"

class PlayTouchManager::ParentState : public MonoState {
 protected:
  PlayTouchManager& manager() const { return *machine<PlayTouchManager>(); }
  // None while nothing touches.
  const Touch* finger() const { return manager().currentTouch().get(); }
  // Whether the last one did not lift by itself, as when a call comes.
  bool wasCancelled() const { return manager().lastTouch() && manager().lastTouch()->cancelled(); }
  Vector fingerAt(float z) const;  // in the world

  // The nearest of these views under the finger that is wanted.
  template <class View>
  View* viewUnderFinger(auto wanted) const {
    for (const auto& hit : manager().raycastAll())
      if (View* view = hit.node->above<View>(); view && wanted(*view)) return view;
    return nullptr;
  }
};

// A tile under the finger. Over the rack the others make room for it at once; the board hears of it
// when it is let go.
class PlayTouchManager::StateDragTile : public ParentState {
 public:
  static bool CanDrag(const Tile& tile);

  void with(SharedTile& view);
  void frame() override;
  void exit() override;

 private:
  void setDropCell(GameBoardCell* cell);
  void checkSlotZone();
  void letGo();
  bool accepts(const GameBoardCell& cell) const;
  void dropOn(GameBoardCell& cell);
  void dropBesideTheBoard();

  Ref<SharedTile> _sharedTile;
  Ref<Tile> _tile;
  Ref<GameBoardCell> _dropCell;  // shows the highlight
};
