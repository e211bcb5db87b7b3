#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/Event.h"
#include "base/Global.h"
#include "base/Vector.h"

class GameBoard;
class Loot;
class Node;
class Tile;

// One place of the board, with all that lies on it.
// Whatever it tells its view is skipped while it has none.
class GameBoardCell : public Object {
 public:
  enum class Special { None, Start, DoubleLetter, TripleLetter, DoubleWord, TripleWord };

  class IVisual {
   public:
    virtual ~IVisual() = default;
    virtual Node& transform() = 0;
    virtual void addLoot(Loot& loot) = 0;  // makes the loot's own view
    virtual void removeBlockerArt() = 0;
    virtual void setBlockerArt() = 0;  // of the cell's blockerTemplate
    virtual void setSpecial(Special special) = 0;
    virtual void enabledDropZoneHighlight() = 0;
    virtual void disableDropZoneHighlight() = 0;
    virtual void addGhost(char16_t letter, int seq) = 0;  // seq: the letter's place in its word
    virtual void tileWasSet(Tile* tile) = 0;              // none: it was taken off
    virtual void popUp(int seq) = 0;
    virtual void clearGhost() = 0;
    virtual void hideTrap(bool silent) = 0;
    virtual void detonateTrap() = 0;
    virtual void revealSpecial() = 0;  // both show again what an effect has changed out of sight
    virtual void revealLoot() = 0;
  };

  static inline Global<Event<GameBoardCell&, Special>> OnSpecialChanged;
  Ref<IVisual> visual;

  GameBoardCell(GameBoard& board, int id, int col, int row, Special special);

  int id() const { return _id; }
  int col() const { return _col; }
  int row() const { return _row; }                  // 0 is the lowest
  GameBoardCell* beside(int cols, int rows) const;  // none outside the board
  std::vector<GameBoardCell*> neighbors() const;    // left, right, below, above
  bool touchesPlayedTile() const;

  Tile* tile() const { return _tile; }
  bool hasPlayedTile() const;
  void setTileFromMediator(Tile* tile);

  Special special() const { return _special; }
  bool hasMultiplier() const { return _special > Special::Start; }
  // Here and below: the view shows it at once, or whoever brings it with an animation reveals it
  // when it lands.
  void setSpecial(Special special, bool showAtOnce);
  // They count only for a tile that was laid in this turn.
  int letterMultiplier() const { return multiplier(Special::DoubleLetter, Special::TripleLetter); }
  int wordMultiplier() const { return multiplier(Special::DoubleWord, Special::TripleWord); }

  const std::shared_ptr<Loot>& loot() const { return _loot; }
  void setLoot(std::shared_ptr<Loot> loot, bool showAtOnce);

  bool isTrapped() const { return _trapped; }
  void hideTrap();
  void trapTrigger();

  bool blocked() const { return _blocked > 0; }
  const std::string& blockerTemplate() const { return _blockerTemplate; }
  // In place of what was left; all turns count.
  void setBlockedTurns(int amount, std::string blockerTemplate);

  std::optional<char16_t> ghostLetter() const { return _ghostLetter; }
  void setGhostLetter(char16_t letter, int seq);
  void clearGhostLetter();

  Vector origin() const { return _origin; }  // in the world: where tiles fly to
  void setOrigin();                          // to where the view is now

  void enabledDropZoneHighlight();
  void disableDropZoneHighlight();

 private:
  int multiplier(Special doubling, Special tripling) const;

  GameBoard& _gameBoard;
  int _id, _col, _row;
  Special _special;
  Tile* _tile = nullptr;
  std::shared_ptr<Loot> _loot;
  bool _trapped = false;
  int _blocked = 0;
  std::string _blockerTemplate;
  Subscription _turnListener;
  std::optional<char16_t> _ghostLetter;
  Vector _origin;
};
