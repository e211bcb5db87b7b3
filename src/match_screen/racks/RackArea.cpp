/*
 * Gives a player's slots, tiles and cards their views, both those present when setPlayer runs and
 * those that come later. The listeners and the loops lead to the same four methods. New tiles and
 * cards wait one frame and then go to the virtual deal, where a subclass chooses how they come in.
 */
#include "match_screen/racks/RackArea.h"

#include <algorithm>

#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/ui/SpriteRenderer.h"
#include "match/board/Tile.h"
#include "match/board/TileSlot.h"
#include "match/players/Player.h"
#include "match_screen/board/SharedTile.h"
#include "match_screen/board/SharedTileSlot.h"
#include "spells/cards/SharedSpell.h"
#include "spells/cards/SharedSpellSlot.h"
#include "spells/casting/Spell.h"
#include "spells/casting/SpellSlot.h"

void RackArea::describe(Class<RackArea>& c) {
  c.field("_tileSlots", &RackArea::_tileSlots).field("_spellSlots", &RackArea::_spellSlots);
  c.field("_rack", &RackArea::_rack);
}

void RackArea::setPlayer(Player& player) {
  player.onNewTileSlot.listen(this, [this](TileSlot& slot) { onNewTileSlot(slot); });
  player.onNewTile.listen(this, [this](Tile& tile) { onNewTile(tile); });
  player.onNewSpellSlot.listen(this, [this](SpellSlot& slot) { onNewSpellSlot(slot); });
  player.onNewSpell.listen(this, [this](Spell& spell) { onNewSpell(spell); });
  for (TileSlot* slot : player.tileSlots()) onNewTileSlot(*slot);
  for (Tile* tile : player.tiles()) onNewTile(*tile);
  for (SpellSlot* slot : player.spellSlots()) onNewSpellSlot(*slot);
  for (Spell* spell : player.spells()) onNewSpell(*spell);
}

void RackArea::onNewTileSlot(TileSlot& slot) {
  _sharedTileSlots.push_back(SharedTileSlot::Make(slot));
  _sharedTileSlots.back()->node().setParent(_tileSlots.get());
  arrangeTileSlots();
}

// Centres the row on x = 0. With 7 slots the pitch is 1.3 and x runs from -3.9 to 3.9; with 10 it
// is 1.1 and x runs from -4.95 to 4.95.
void RackArea::arrangeTileSlots() {
  constexpr float rim = 0.43f;  // of the rack, on both sides together
  const float count = float(_sharedTileSlots.size());
  const float pitch = 1.3f - 0.1f * std::max(0.0f, count - 8);  // spells can add slots
  float x = pitch * (1 - count) / 2;
  for (const auto& view : _sharedTileSlots) {
    view->node().setPosition({x, 0.4f});
    x += pitch;
    // An empty slot gives null and a tile may have no view; both are passed over.
    if (Tile* tile = view->slot()->tile(); tile && tile->visual) tile->visual->slotWasMoved();
  }
  // The size is in the rack's own units, hence the division by its scale. A row of 7 or fewer
  // leaves the size alone.
  if (_rack && count > 7)
    _rack->setSize({(pitch * count + rim) / _rack->node().scale().x, _rack->size().y});
}

// In the next frame the slots of all new tiles have their places.
void RackArea::onNewTile(Tile& tile) {
  Ref<SharedTile> view = SharedTile::Make(tile);
  nextFrame(later(this, [this, view] { deal(*view); }));
}

void RackArea::onNewSpellSlot(SpellSlot& slot) {
  Node& view = SharedSpellSlot::Make(slot)->node();
  // The slot's id is the index of its holder; at() throws if there is none.
  view.setParent(_spellSlots.at(size_t(slot.id())).get());
  view.setPosition({0, -0.2f});
}

void RackArea::onNewSpell(Spell& spell) {
  Ref<SharedSpell> card = SharedSpell::Make(spell);
  nextFrame(later(this, [this, card] { deal(*card); }));
}
