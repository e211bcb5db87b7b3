/*
 * Sets up the upper player's area and keeps the lamp in step with that player's viewing of
 * inspire. Make creates the area and runs make, which needs a SharedBackground in the scene to
 * hang it in. Tiles and cards reach deal through the base class, but only once setPlayer has been
 * called, which make does not do.
 */
#include "match_screen/racks/SharedOpponentArea.h"

#include "core/assets/FactoryHelpers.h"
#include "core/dialogs/ModalMessage.h"
#include "core/root/Context.h"
#include "core/root/User.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "match/board/Tile.h"
#include "match/players/LocalPlayerManager.h"
#include "match_screen/assembly/SharedBackground.h"
#include "match_screen/board/SharedTile.h"
#include "spells/cards/SharedSpell.h"
#include "spells/hint/OpponentInspire.h"

void SharedOpponentArea::describe(Class<SharedOpponentArea>& c) {
  c.field("_oppInspire", &SharedOpponentArea::_oppInspire);
}

Ref<SharedOpponentArea> SharedOpponentArea::Make() {
  auto area = FactoryHelpers::create<SharedOpponentArea>(
      SharedBackground::InLayout("shared/sharedOpponentArea"));
  area->make();
  return area;
}

void SharedOpponentArea::make() {
  node().setParent(Scene::First<SharedBackground>()->opponentAreaHolder());
  _opponent = Context::Get<LocalPlayerManager>()->upperPlayer();
  // Covers a viewing that began before the listener below was there.
  onInspireViewing(_opponent->isViewingInspire());
  _opponent->onInspireViewing.listen(this, [this](bool viewing) { onInspireViewing(viewing); });
}

void SharedOpponentArea::onInspireViewing(bool viewing) { _oppInspire->setActive(viewing); }

void SharedOpponentArea::inpsireIconTapped() {
  // The lamp's state is asked again at the tap, so no message names a player who has stopped
  // viewing.
  if (!_opponent->isViewingInspire()) return;
  ModalMessage::Make(localized("{0} is using the inspire feature.", {_opponent->who()->name()}));
}

void SharedOpponentArea::deal(SharedTile& tile) {
  if (tile.tile()->player().isLocallyControlled())  // both play on this device
    tile.moveToHome();
  else
    tile.fastToHome(false, false);
}

void SharedOpponentArea::deal(SharedSpell& card) { card.moveToHome(); }
