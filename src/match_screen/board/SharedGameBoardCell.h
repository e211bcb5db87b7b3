#pragma once
#include <memory>

#include "engine/scene/Node.h"
#include "match/board/GameBoardCell.h"

class SharedCellGhost;
class SpriteRenderer;
class Text;
struct Sprite;

// One cell of the board: its bonus, and the loot, wall, trap or ghost letter on it.
class SharedGameBoardCell : public Component, public GameBoardCell::IVisual {
  DESCRIBED(SharedGameBoardCell, Component)
 public:
  static Ref<SharedGameBoardCell> Make(GameBoardCell& cell);
  GameBoardCell* cell() const { return _cell.get(); }

  Node& transform() override { return node(); }
  // All three draw what the cell has now.
  void setSpecial(GameBoardCell::Special) override { revealSpecial(); }
  void hideSpecial() { revealSpecial(); }
  void revealSpecial() override;
  void popUp(int seq) override;
  void enabledDropZoneHighlight() override { highlight(true); }
  void disableDropZoneHighlight() override { highlight(false); }

  void addLoot(Loot& loot) override;
  void revealLoot() override;
  void setBlockerArt() override;
  void removeBlockerArt() override;
  void hideTrap(bool silent) override;
  void detonateTrap() override;
  void addGhost(char16_t letter, int seq) override;
  void clearGhost() override;
  void tileWasSet(Tile* tile) override;

 private:
  void make(GameBoardCell& cell);
  void highlight(bool on);

  std::shared_ptr<Sprite> _dlArtSprite, _tlArtSprite, _dwArtSprite, _twArtSprite, _stArtSprite,
      _noneArtSprite;
  Ref<Text> _text;
  Ref<SpriteRenderer> _ring;  // around the cell that a tile would be dropped on
  Ref<GameBoardCell> _cell;
  Ref<Node> _blockerArt, _trapArt;
  Ref<SharedCellGhost> _ghost;
};
