#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "base/Event.h"
#include "base/Global.h"

class GameBoardCell;
class Player;
class SharedTile;
class TileSlot;

// One letter tile of a match. Only the TileMediator moves, plays and discards it.
class Tile : public Object {
 public:
  // In hand also while it lies on the board in the running turn.
  enum class TileState { InHand, Played, Discarded };
  enum class Holder : uint8_t { None, Slot, Cell };

  Event<> onPlayed, onHolderChanged;
  Event<int> onPointValueChanged;
  Event<char16_t> onLetterChanged;
  Event<int> onLockStatusChanged;  // the turns that are left
  Event<bool> onSelectionStateChanged;
  Event<Player&> onOwnerChanged;
  static inline Global<Event<Tile&, int>> OnTileValueChanged;

  Ref<SharedTile> visual;

  // Takes one copy of its letter out of this device's bag.
  Tile(char16_t letter, int value, Player& owner);

  // Its place among the owner's tiles: it changes when an earlier one goes to the other player.
  int id() const;
  Player& player() const { return *_player; }
  char16_t letter() const { return _letter; }
  std::string text() const;             // the letter
  void changeLetter(int letterTypeId);  // to a row of "letter_tiles", with its plain value

  int value() const;  // (base + boosts) x factors, halves to even
  void addPointBoost(int amount);
  void addPointMultiplier(float factor);
  void setPointValue(int value);  // without boosts and factors

  TileState tileState() const { return _tileState; }
  bool inHand() const { return _tileState == TileState::InHand; }
  bool played() const { return _tileState == TileState::Played; }
  bool discarded() const { return _tileState == TileState::Discarded; }

  TileSlot* slot() const { return _slot; }
  GameBoardCell* cell() const { return _cell; }
  Holder holderType() const { return _slot ? Holder::Slot : _cell ? Holder::Cell : Holder::None; }
  uint8_t holderId() const;
  TileSlot* findASlot() const;          // the owner's first empty one, if any
  TileSlot* neareastEmptySlot() const;  // on the screen; its own counts as empty
  void flyHome() const;  // its view, if any, goes to its holder and lands with a sound

  bool isLocked() const { return _lockedForTurns > 0; }
  int turnsLockedRemaining() const { return _lockedForTurns; }
  void lockForTurns(int turns);  // more of the owner's turns

  bool selected() const { return _selected; }
  void setSelected(bool selected);

 private:
  friend class TileMediator;
  void setSlotFromMediator(TileSlot* slot);
  void setCellFromMediator(GameBoardCell* cell);
  void setPlayerFromMediator(Player& owner);
  void flagWasPlayedFromMediator();
  void discardFromMediator(bool sendToGrave);

  void belongTo(Player& owner);
  void valueChanged();

  char16_t _letter;
  int _value;
  std::vector<int> _pointBoosts;
  std::vector<float> _multipliers;
  Player* _player = nullptr;
  TileSlot* _slot = nullptr;
  GameBoardCell* _cell = nullptr;
  TileState _tileState = TileState::InHand;
  int _lockedForTurns = 0;
  bool _selected = false;
  Subscription _turnEnded;
};
