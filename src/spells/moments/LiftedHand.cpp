/*
 * Brings the hand of the caster's opponent to the middle of the board and puts it back. _tray is
 * set exactly while a hand is shown, so lift() and lower() both go by it. lower() is called from
 * outside or by the end of the turn, whichever comes first, and undoes what lift() changed.
 */
#include "spells/moments/LiftedHand.h"

#include <algorithm>

#include "core/assets/FactoryHelpers.h"
#include "core/root/Context.h"
#include "data/tables/TypeRow.h"
#include "engine/ui/Group.h"
#include "engine/ui/SpriteRenderer.h"
#include "match/board/Tile.h"
#include "match/players/Player.h"
#include "match/turns/RoundManager.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "match_screen/board/SharedGameBoard.h"
#include "match_screen/board/SharedTile.h"
#include "presentation/sound/SoundPlayer.h"

void LiftedHand::lift(const Spell& spell) {
  // Who did not cast sees the card first, and meanwhile its caster may have submitted his word.
  if (_tray || Context::Get<RoundManager>()->postTurnEntered()) return;
  bool castHere = spell.player->isLocallyControlled();
  _tiles = spell.player->opponent().tilesInHand();
  for (Tile* tile : _tiles) {
    // A tile without a visual is not moved, but it stays in _tiles and holds() still finds it.
    if (!tile->visual) continue;
    tile->visual->setTrail(castHere ? SharedTile::TrailColor::Green : SharedTile::TrailColor::Red);
    tile->visual->showInMiddle();
  }
  _tray = FactoryHelpers::create("3D/handTray");
  auto screen = Context::Get<HumanInterfaceManager>();
  if (screen->board())
    _tray->find("veil")->setWorldPosition(screen->board()->node().worldPosition());
  _tray->find("icon")->need<SpriteRenderer>().setSprite(spell.type->getSprite("icon"));
  Tween::Fade(_tray->need<Group>(), 0, 0.25f).from();
  SoundPlayer::PlaySound("sfxCardDisperse");

  _turnOver = Context::Get<RoundManager>()->onPostTurnEntered.add(this, [this](Turn&) { lower(); });
  // Whose hand is being looked at may not change it meanwhile.
  _blocksShuffle = !castHere;
  if (_blocksShuffle) screen->disallowShuffle();
}

void LiftedHand::lower() {
  // Emptying _tray first makes a second call return at once, and lets a new hand be lifted while
  // the old tray is still fading.
  Ref<Node> tray = std::exchange(_tray, nullptr);
  if (!tray) return;
  Tween::Fade(tray->need<Group>(), 0, 0.25f).then([tray] { destroy(tray); });
  for (Tile* tile : std::exchange(_tiles, {})) {
    Ref<SharedTile> view = tile->visual;
    if (!view) continue;
    view->returnFromMiddle();
    // The trail keeps its colour for the way back and only then returns to the default.
    view->after(1, [view] { view->setTrail(SharedTile::TrailColor::Default); });
  }
  _turnOver.end();
  // Shuffling is given back only on the device where lift() took it away.
  if (_blocksShuffle) Context::Get<HumanInterfaceManager>()->allowShuffle();
}

// Compares addresses, not letters, and is false for every tile once lower() has emptied the list.
bool LiftedHand::holds(const Tile& tile) const {
  return std::ranges::find(_tiles, &tile) != _tiles.end();
}
