/*
 * Draws one cell and whatever lies on it, at the bidding of the GameBoardCell that holds it as its
 * visual. make links the two and brings the view up to the cell's present state; later changes
 * come through the IVisual methods, which read bonus, loot and blocker from the cell again.
 * Blocker, trap and ghost each have one slot here, emptied before it is filled anew, whereas the
 * loot's view is kept by the loot itself.
 */
#include "match_screen/board/SharedGameBoardCell.h"

#include "core/assets/FactoryHelpers.h"
#include "core/root/Context.h"
#include "core/widgets/SharedPopupText.h"
#include "data/texts/Localization.h"
#include "engine/effects/Particles.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/text/Theme.h"
#include "engine/ui/SpriteRenderer.h"
#include "engine/ui/Stack.h"
#include "engine/ui/Text.h"
#include "match/board/Loot.h"
#include "match/turns/LocalTurnManager.h"
#include "match_screen/assembly/SharedBackground.h"
#include "match_screen/board/SharedCellGhost.h"
#include "match_screen/board/SharedGameBoard.h"
#include "match_screen/board/SharedGameBoardLoot.h"
#include "presentation/sound/SoundPlayer.h"

static void shakeBoard() {
  if (auto* board = Scene::First<SharedGameBoard>()) board->shake();
}

void SharedGameBoardCell::describe(Class<SharedGameBoardCell>& c) {
  using Cell = SharedGameBoardCell;
  c.field("_dlArtSprite", &Cell::_dlArtSprite).field("_tlArtSprite", &Cell::_tlArtSprite);
  c.field("_dwArtSprite", &Cell::_dwArtSprite).field("_twArtSprite", &Cell::_twArtSprite);
  c.field("_stArtSprite", &Cell::_stArtSprite).field("_noneArtSprite", &Cell::_noneArtSprite);
  c.field("_text", &Cell::_text).field("_ring", &Cell::_ring);
}

Ref<SharedGameBoardCell> SharedGameBoardCell::Make(GameBoardCell& cell) {
  auto view = FactoryHelpers::create<SharedGameBoardCell>(
      SharedBackground::InLayout("shared/sharedGameBoardCell"));
  view->make(cell);
  return view;
}

// In a rejoined match anything may lie here already.
void SharedGameBoardCell::make(GameBoardCell& cell) {
  // Has to come first, since the methods below read the cell through it.
  _cell = cell;
  cell.visual = this;
  revealSpecial();
  revealLoot();
  if (cell.blocked()) setBlockerArt();
  if (cell.isTrapped()) hideTrap(true);
}

void SharedGameBoardCell::revealSpecial() {
  struct Look {
    const std::shared_ptr<Sprite>& art;
    const char *label = "", *colour = "white";
  };
  // In the order of GameBoardCell::Special.
  const Look looks[] = {{_noneArtSprite},
                        {_stArtSprite},
                        {_dlArtSprite, "DL", "label_double_letter"},
                        {_tlArtSprite, "TL"},
                        {_dwArtSprite, "DW", "label_double_word"},
                        {_twArtSprite, "TW"}};
  // The bonus itself is the index, so a new one needs its row at the same place.
  const Look& look = looks[int(_cell->special())];
  node().need<SpriteRenderer>().setSprite(look.art);
  _text->setText(localized(look.label));
  _text->setColour(Theme::App().colour(look.colour));
  // The first character of an empty label is 0, which hides the text.
  _text->node().show(*look.label);
}

void SharedGameBoardCell::highlight(bool on) {
  Tween::Fade(node().get<SpriteRenderer>(), on ? 0.5f : 1, 0.25f);
  _ring->setAlpha(on ? 1 : 0);  // at once, or it would trail behind a quick finger
}

void SharedGameBoardCell::popUp(int seq) {
  Ref<Stack> stack = node().get<Stack>();
  // Raised at once, even while the delay runs: a cell with seq 4 begins to grow only 0.6 s later.
  stack->order = 100;  // over its neighbours
  Sequence()
      .append(Tween::Scale(node(), 1.5f, 0.5f))
      .append(Tween::Turn(node(), {0, 0, 360}, 0.5f, Spin::Add))
      .append(Tween::Scale(node(), 1, 0.5f))
      .then(later(this, [stack] { stack->order = 0; }))
      .delay(float(seq) * 0.15f);
}

// --- What lies on it ---

void SharedGameBoardCell::addLoot(Loot& loot) {
  // Loot that has a view keeps it, so revealing it twice adds no second token.
  if (loot.visual) return;
  loot.visual = SharedGameBoardLoot::Make(loot);
  Node& token = loot.visual->node();
  token.setParent(&node());
  token.setScale(0);
  Tween::Scale(token, 1, 0.5f).ease(Ease::OutBack);
}

void SharedGameBoardCell::revealLoot() {
  if (_cell->loot()) addLoot(*_cell->loot());
}

void SharedGameBoardCell::setBlockerArt() {
  removeBlockerArt();
  _blockerArt = FactoryHelpers::create(_cell->blockerTemplate());
  if (_blockerArt) _blockerArt->setParent(&node());
  const bool isWall = _cell->blockerTemplate() == "3D/permanentBlocker";
  const int slams = isWall ? 3 : 1;  // one for each course
  // A wall slams at 1, 1.5 and 2 s, any other blocker only at 1 s.
  for (int slam = 0; slam < slams; ++slam)
    after(1 + 0.5f * float(slam), [] {
      SoundPlayer::PlaySound("sfxBookSlam");
      shakeBoard();
    });
}

void SharedGameBoardCell::removeBlockerArt() { destroy(std::exchange(_blockerArt, nullptr)); }

void SharedGameBoardCell::hideTrap(bool silent) {
  destroy(_trapArt);
  Ref<Node> trap = _trapArt = FactoryHelpers::create("3D/trap");
  trap->setParent(&node());
  // Ends as the fall below does, shrunk to 0.15 and hidden, but without the show.
  if (silent) {
    trap->setScale(0.15f);
    return trap->hide();
  }
  // It drops from a height of 10 while turning by -400 degrees, which leaves it 40 off its first
  // angle, then shrinks and hides until detonateTrap fetches it.
  trap->setPosition({0, 10, 0});
  Sequence()
      .append(Tween::LocalMove(trap, {}, 1).ease(Ease::InCirc))
      .join(Tween::Turn(trap, {0, 0, -400}, 1, Spin::Add).ease(Ease::Linear))
      .call(shakeBoard)
      .append(Tween::Scale(trap, 0.15f, 0.5f).ease(Ease::OutBack))
      .then(later(trap.get(), [trap] { trap->hide(); }));
}

void SharedGameBoardCell::detonateTrap() {
  SharedPopupText::Make(localized("Points Stolen!"), Context::Get<LocalTurnManager>()->isMyTurn());
  // Emptying the slot first keeps a second call from blowing up the same trap. The popup comes in
  // either case, even when there is no trap art.
  Ref<Node> trap = std::exchange(_trapArt, nullptr);
  if (!trap) return;
  auto explode = [trap] {
    for (Particles* ink : trap->find("explosions")->allBelow<Particles>()) ink->play();
    destroy(trap->find("bomb"));
    shakeBoard();
  };
  Tween::Stop(trap);  // it may still be falling
  // A fall cut short leaves the trap in mid-air, and a finished one leaves it hidden, small and
  // askew; these lines and the first quarter of a second put all that right.
  trap->setPosition({});
  trap->show();
  Sequence()
      .append(Tween::Scale(trap, 1, 0.25f).ease(Ease::OutBack))
      .join(Tween::Turn(trap, {}, 0.25f))
      .wait(1)
      .call(later(trap.get(), explode))
      .wait(2)
      .then([trap] { destroy(trap); });
}

void SharedGameBoardCell::addGhost(char16_t letter, int seq) {
  clearGhost();
  _ghost = SharedCellGhost::Make(letter);
  _ghost->node().setParent(&node());
  _ghost->node().setScale(0);
  // With seq 3 it starts after 0.75 s, so a word can appear letter by letter.
  Tween::Scale(_ghost->node(), 1, 0.5f).delay(float(seq) * 0.25f);
  // A tile may lie here already; then the ghost starts out hidden.
  tileWasSet(_cell->tile());
}

void SharedGameBoardCell::clearGhost() {
  if (auto ghost = std::exchange(_ghost, nullptr)) destroy(ghost->node());
}

// The ghost is hidden, not destroyed, and shows again when null is passed.
void SharedGameBoardCell::tileWasSet(Tile* tile) {
  if (_ghost) _ghost->node().show(!tile);
}
