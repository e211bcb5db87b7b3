/*
 * Keeps the state of one tile and tells listeners when its letter, value, lock, selection, holder
 * or owner changes. The value is worked out anew on each call from base, boosts and factors. The
 * FromMediator methods change only the tile's side; TileMediator sees to the slot, the cell and
 * the order of calls.
 */
#include "match/board/Tile.h"

#include <algorithm>
#include <cmath>

#include "core/root/Context.h"
#include "data/tables/TypeSelect.h"
#include "match/board/GameBoardCell.h"
#include "match/board/LetterBagManager.h"
#include "match/board/Letters.h"
#include "match/board/Loot.h"
#include "match/board/TileSlot.h"
#include "match/players/Player.h"
#include "match_screen/board/SharedGameBoardLoot.h"
#include "match_screen/board/SharedTile.h"

Tile::Tile(char16_t letter, int value, Player& owner) : _letter(letter), _value(value) {
  if (auto bag = Context::Get<LetterBagManager>()) bag->remove(letter);
  belongTo(owner);
}

void Tile::belongTo(Player& owner) {
  _player = &owner;
  // Held in the tile's single subscription, so after a change of owner the new owner's turns count
  // the lock down. A lock of 2 reports 1, then 0, then nothing more.
  _turnEnded = owner.onTurnEnded.add(this, [this] {
    if (isLocked()) onLockStatusChanged(--_lockedForTurns);
  });
}

// A tile missing from the list would get the list's size, one past the last valid id.
int Tile::id() const {
  return int(std::ranges::find(_player->tiles(), this) - _player->tiles().begin());
}

std::string Tile::text() const { return Letters::Text(_letter); }

void Tile::changeLetter(int letterTypeId) {
  Held<TypeRow> type = TypeSelect::Select("letter_tiles", letterTypeId);
  _letter = Letters::First(type->getString("letter"));
  _value = type->getInt("value");
  _pointBoosts.clear();
  _multipliers.clear();
  onPointValueChanged(value());
  onLetterChanged(_letter);
  OnTileValueChanged(*this, value());
}

// Base 3 with a boost of 2 and a factor of 1.5 makes 7.5 and gives 8; with a factor of 0.5 it
// makes 2.5 and gives 2.
int Tile::value() const {
  constexpr float limit = 1e6f;  // whatever the other device sends, it stays an int
  float value = float(_value);
  for (int boost : _pointBoosts) value += float(boost);
  // Limited after each factor, as a long run of large ones could reach infinity, which times 0 is
  // no number.
  for (float factor : _multipliers) value = std::clamp(value * factor, -limit, limit);
  return int(std::nearbyint(std::clamp(value, -limit, limit)));
}

void Tile::addPointBoost(int amount) {
  _pointBoosts.push_back(amount);
  valueChanged();
}

void Tile::addPointMultiplier(float factor) {
  _multipliers.push_back(factor);
  valueChanged();
}

void Tile::setPointValue(int value) {
  _pointBoosts.clear();
  _multipliers.clear();
  _value = value;
  valueChanged();
}

void Tile::valueChanged() {
  onPointValueChanged(value());
  OnTileValueChanged(*this, value());
}

// 0 means either no holder or the holder with id 0; only holderType tells them apart.
uint8_t Tile::holderId() const { return uint8_t(_slot ? _slot->id() : _cell ? _cell->id() : 0); }
TileSlot* Tile::findASlot() const { return _player->findASlot(); }
TileSlot* Tile::neareastEmptySlot() const { return _player->nearestEmptySlot(*this); }

// One that a spell shows in the middle stays there until the spell brings it back.
void Tile::flyHome() const {
  if (visual && !visual->inMiddle()) visual->fastToHome(false, true);
}

void Tile::lockForTurns(int turns) { onLockStatusChanged(_lockedForTurns += turns); }
void Tile::setSelected(bool selected) { onSelectionStateChanged(_selected = selected); }

void Tile::setSlotFromMediator(TileSlot* slot) {
  _slot = slot;
  onHolderChanged();
}

void Tile::setCellFromMediator(GameBoardCell* cell) {
  _cell = cell;
  onHolderChanged();
}

void Tile::setPlayerFromMediator(Player& owner) {
  belongTo(owner);
  onOwnerChanged(owner);
}

// Needs a cell, which TileMediator::WasPlayed checks first. The state is set before onPlayed, so
// listeners already see a played tile.
void Tile::flagWasPlayedFromMediator() {
  _tileState = TileState::Played;
  onPlayed();
  // This copy keeps the loot alive until the cell has let go of it.
  std::shared_ptr<Loot> loot = _cell->loot();
  if (!loot) return;
  _player->gotLoot(loot);
  if (loot->visual) loot->visual->wasObtainedBy(*_player);
  _cell->setLoot(nullptr, true);
}

void Tile::discardFromMediator(bool sendToGrave) {
  _tileState = TileState::Discarded;
  if (sendToGrave && visual) visual->sendToGrave();
}
