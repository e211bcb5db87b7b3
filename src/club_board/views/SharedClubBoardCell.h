#pragma once
#include "club_board/board/ClubBoardCell.h"
#include "engine/scene/Component.h"

class SpriteRenderer;
class Text;

class SharedClubBoardCell : public Component {
  DESCRIBED(SharedClubBoardCell, Component)
 public:
  static Ref<SharedClubBoardCell> Make(ClubBoardCell& cell);

  Ref<ClubBoardCell> cell;

  void showKind(ClubBoardCell::ClubSpecial kind);
  // A dragged tile comes and goes. It takes the size of the cell, which is sign enough.
  void enabledDropZoneHighlight() {}
  void disableDropZoneHighlight() {}

 private:
  Ref<SpriteRenderer> _cellImage;
  Ref<Text> _cellText;
  std::shared_ptr<Sprite> _empty, _start, _doubleLetter, _tripleLetter, _quadLetter, _doubleWord,
      _tripleWord, _quadWord;
};
