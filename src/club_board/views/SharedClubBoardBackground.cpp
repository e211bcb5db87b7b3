/*
 * Fades the layers around the club's board: the loading cover, the veil over the grid and the
 * backdrop of the closing show. Nodes are shown before they fade in and hidden only after they
 * have faded out.
 */
#include "club_board/views/SharedClubBoardBackground.h"

#include "core/assets/FactoryHelpers.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/SpriteRenderer.h"

static Sequence fadeAll(const std::vector<Ref<SpriteRenderer>>& sprites, float alpha) {
  // Joined fades run side by side, so a callback after the sequence comes once, when all sprites
  // are done.
  Sequence fades;
  for (const auto& sprite : sprites) fades.join(Tween::Fade(sprite, alpha, 0.5f));
  return fades;
}

void SharedClubBoardBackground::describe(Class<SharedClubBoardBackground>& c) {
  using B = SharedClubBoardBackground;
  c.field("_content", &B::_content)
      .field("_boardHolder", &B::_boardHolder)
      .field("_tileHolder", &B::_tileHolder);
  c.field("_loadingArea", &B::_loadingArea)
      .field("_loadingSprites", &B::_loadingSprites)
      .field("_veil", &B::_veil);
  c.field("_postBoardObj", &B::_postBoardObj).field("_postBoardSprites", &B::_postBoardSprites);
}

Ref<SharedClubBoardBackground> SharedClubBoardBackground::Make() {
  return FactoryHelpers::create<SharedClubBoardBackground>("shared/sharedClubBoardBackground");
}

void SharedClubBoardBackground::loaded() {
  // A cover that is already hidden is left alone, so a repeated call after that starts no new
  // fade.
  if (_loadingArea->ownShown())
    fadeAll(_loadingSprites, 0).then(later(this, [this] { _loadingArea->hide(); }));
}

void SharedClubBoardBackground::dim(bool dimmed) { Tween::Fade(_veil, dimmed ? 0.45f : 0, 0.25f); }

void SharedClubBoardBackground::toPostBoard() {
  _postBoardObj->show();
  fadeAll(_postBoardSprites, 1);
}

void SharedClubBoardBackground::donePostBoard() {
  // Hiding at once would cut the fade short.
  fadeAll(_postBoardSprites, 0).then(later(this, [this] { _postBoardObj->hide(); }));
}
