/*
 * Shows one cell of the grid as a sprite with an optional bonus label. Make() ties the view to its
 * cell, through which a dropped tile finds where it is to be laid; showKind() then sets the look.
 */
#include "club_board/views/SharedClubBoardCell.h"

#include "club_board/board/ClubBoardCell.h"
#include "core/assets/FactoryHelpers.h"
#include "data/texts/Localization.h"
#include "engine/draw/Sprite.h"
#include "engine/names/Class.h"
#include "engine/text/Theme.h"
#include "engine/ui/SpriteRenderer.h"
#include "engine/ui/Text.h"

void SharedClubBoardCell::describe(Class<SharedClubBoardCell>& c) {
  using C = SharedClubBoardCell;
  c.field("_cellImage", &C::_cellImage)
      .field("_cellText", &C::_cellText)
      .field("_empty", &C::_empty)
      .field("_start", &C::_start);
  c.field("_doubleLetter", &C::_doubleLetter)
      .field("_tripleLetter", &C::_tripleLetter)
      .field("_quadLetter", &C::_quadLetter);
  c.field("_doubleWord", &C::_doubleWord)
      .field("_tripleWord", &C::_tripleWord)
      .field("_quadWord", &C::_quadWord);
}

Ref<SharedClubBoardCell> SharedClubBoardCell::Make(ClubBoardCell& cell) {
  auto view = FactoryHelpers::create<SharedClubBoardCell>("shared/sharedClubBoardCell");
  view->cell = cell;
  return view;
}

void SharedClubBoardCell::showKind(ClubBoardCell::ClubSpecial kind) {
  // The rows must stand in the order of ClubSpecial, whose value is the index: 2 picks
  // _doubleLetter with "DL". A new kind needs a row here, since the index is not checked.
  const struct {
    const std::shared_ptr<Sprite>& sprite;
    const char* label = nullptr;
    const char* ink = "white";
  } looks[] = {{_empty},
               {_start},
               {_doubleLetter, "DL", "label_double_letter"},
               {_tripleLetter, "TL"},
               {_quadLetter, "QL"},
               {_doubleWord, "DW", "label_double_word"},
               {_tripleWord, "TW"},
               {_quadWord, "QW"}};
  const auto& look = looks[size_t(kind)];
  _cellImage->setSprite(look.sprite);
  _cellText->node().show(look.label != nullptr);
  // Plain and start cells have no label; their text is hidden and keeps its old content.
  if (!look.label) return;
  _cellText->setText(localized(look.label));
  _cellText->setColour(Theme::App().colour(look.ink));
  _cellText->layout();  // now, or all cells would do it in the frame that first shows the board
}
