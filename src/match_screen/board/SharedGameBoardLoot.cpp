/*
 * Shows loot in two guises: a flat sprite while it lies on its cell, and a 3D model, created
 * hidden along with it, once someone has found it. wasObtainedBy swaps the two, frees the token
 * from its cell and flies it, enlarged and spinning, to the finder's stash.
 */
#include "match_screen/board/SharedGameBoardLoot.h"

#include "core/assets/FactoryHelpers.h"
#include "core/helpers/TweenHelpers.h"
#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "engine/ui/SpriteRenderer.h"
#include "match/board/Loot.h"
#include "match/board/LootManager.h"
#include "match/players/LocalPlayerManager.h"
#include "match_screen/assembly/SharedBackground.h"

void SharedGameBoardLoot::describe(Class<SharedGameBoardLoot>& c) {
  c.field("_spriteRenderer", &SharedGameBoardLoot::_spriteRenderer);
  c.field("_clubTileSprite", &SharedGameBoardLoot::_clubTileSprite);
  c.field("_puzzlePieceSprite", &SharedGameBoardLoot::_puzzlePieceSprite);
}

Ref<SharedGameBoardLoot> SharedGameBoardLoot::Make(const Loot& loot) {
  auto view = FactoryHelpers::create<SharedGameBoardLoot>("shared/sharedGameBoardLoot");
  view->make(loot);
  return view;
}

void SharedGameBoardLoot::make(const Loot& loot) {
  // Whatever is not a club tile is shown as a puzzle piece.
  const bool club = loot.lootType() == Loot::LootType::ClubTile;
  _spriteRenderer->setSprite(club ? _clubTileSprite : _puzzlePieceSprite);
  _model = FactoryHelpers::create(club ? "3D/loot/club" : "3D/loot/puzzle");
  _model->setParent(&node());
  _model->setScale(0.25f);
  _model->hide();
}

void SharedGameBoardLoot::wasObtainedBy(const Player& player) {
  const int foundBefore = Context::Get<LootManager>()->lootThisTurn();
  // Decides both the height at which the token is held up, -1.5 or 5, and the stash it goes to.
  const bool lower = &player == &Context::Get<LocalPlayerManager>()->lowerPlayer();
  // Both stash nodes must be in the scene under these names; the flight ends 1 below the one
  // chosen.
  const Vector stash =
      Scene::Find(lower ? "myStash" : "theirStash")->worldPosition() + Vector{0, -1, 0};
  _model->show();
  _spriteRenderer->enabled = false;
  // No longer part of its cell, which goes on without it.
  node().setParent(node().above<SharedBackground>()->worldHolder(), Keep::World);

  Sequence flight;
  // With a count of 0 it goes at once, with 2 after 4 s.
  flight.wait(2 * float(foundBefore));  // one is shown after the other
  TweenHelpers::AppendSound(flight, "sfxFoundPPorCT")
      .append(Tween::Move(node(), {0, lower ? -1.5f : 5, -1}, 1))
      .join(Tween::Turn(node(), {0, 720, 0}, 1, Spin::Add).ease(Ease::Linear))
      .join(Tween::Scale(node(), 3, 1))
      .wait(1)
      .append(Tween::Scale(node(), 1.5f, 0.25f).ease(Ease::InOutBack))
      .join(Tween::Turn(node(), {0, 0, -360}, 0.5f, Spin::Add).ease(Ease::Linear))
      .join(Tween::Move(node(), stash, 0.25f).delay(0.25f));
}
