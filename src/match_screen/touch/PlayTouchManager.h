#pragma once
#include <functional>
#include <string>
#include <vector>

#include "core/machines/BaseTouchManager.h"

class GameBoardCell;
class SharedSpell;
class SharedTile;
class Spell;
class Tile;

// Turns the finger into moves: drags tiles and cards, inspects cards, and lets spells ask for a
// tile, a cell or a card.
class PlayTouchManager : public BaseTouchManager {
  DESCRIBED(PlayTouchManager, BaseTouchManager)
 public:
  enum class CellSelectFilter { Empty };
  using Tiles = std::vector<Tile*>;

  class ParentState;
  class StateIdle;
  class StatePress;
  class StateDragTile;
  class StateDragSpell;
  class StateInspectSpell;
  class StateCatchAll;
  template <class Thing>
  class StateSelect;
  class StateSelectableTile;
  class StateSelectTile;
  class StateSelectMultipleTiles;
  class StateSelectCell;
  class StateSelectSpell;

  // Each pick replaces whatever the finger was doing; toIdle() ends one without its callback.
  // Without candidates the two for tiles call back at once, with none.
  void selectTile(std::function<void(Tile*)> callback, const Tiles& candidates);
  void selectMultipleTiles(std::function<void(const Tiles&)> callback, const Tiles& candidates,
                           const std::string& selectMessage = "");
  void selectCell(std::function<void(GameBoardCell*)> callback,
                  CellSelectFilter filter = CellSelectFilter::Empty);
  void selectSpell(std::function<void(Spell*)> callback, const std::vector<Spell*>& candidates);
  void toIdle();

  void catchAll(std::function<void()> callback);  // runs after the next tap, wherever that is
  void abortCatchAll();

  static void ShowLockedMessage(const SharedTile& view);
  static void ShowLockedMessage(const SharedSpell& view);

  void create() override;

 protected:
  bool touchesSomething(const Finger& finger) const override;
};
