#pragma once
#include <memory>
#include <string>
#include <vector>

#include "base/Event.h"
#include "core/root/User.h"
#include "spells/casting/Spell.h"

class Loot;
class SpellSlot;
class Tile;
class TileSlot;
class Turn;
struct RoomMember;

// One of the two players of a match. Tiles, spells and their slots are named by their places in its
// lists, which grow alike on both devices. All of them live as long as the play context.
class Player : public Object {
 public:
  // The human here, the computer here, the other device.
  enum class Controllability { Local, LocalAI, Remote };

  Event<TileSlot&> onNewTileSlot;
  Event<Tile&> onNewTile;
  Event<SpellSlot&> onNewSpellSlot;
  Event<Spell&> onNewSpell;
  Event<> onTurnBegan, onPostTurnBegan, onTurnEnded;  // of this player's own turns
  Event<Turn&, int> onPointsEarned;                   // with the new total
  Event<bool> onInspireViewing;
  Event<> onSpellUsed;

  Player(int playerId, Controllability controllability, std::string userId,
         std::shared_ptr<const RoomMember> roomMember);
  Player(const Player&) = delete;

  int playerId() const { return _playerId; }  // 1 or 2; 1 opens every round
  Controllability controllability() const { return _controllability; }
  bool isLocallyControlled() const { return _controllability == Controllability::Local; }
  bool isLocal() const { return _controllability != Controllability::Remote; }
  const std::string& userId() const { return _userId; }
  const Held<User>& who() const { return _who; }
  const std::shared_ptr<const RoomMember>& roomMember() const { return _roomMember; }
  Player& opponent() const;

  const std::vector<TileSlot*>& tileSlots() const { return _tileSlots; }
  // Also the played and the discarded ones.
  const std::vector<Tile*>& tiles() const { return _tiles; }
  std::vector<Tile*> tilesInHand() const;
  TileSlot& addTileSlot();
  // Into the first empty slot when that one is taken.
  Tile& giveTile(int slotIndex, char16_t letter, int value);
  TileSlot* findASlot() const;  // the first empty one, if any
  // On the screen; the tile's own counts as empty.
  TileSlot* nearestEmptySlot(const Tile& tile) const;

  const std::vector<SpellSlot*>& spellSlots() const { return _spellSlots; }
  const std::vector<Spell*>& spells() const { return _spells; }
  void addSpellSlot();
  // Without a slot: into the first empty one, if any.
  Spell& spellToSlot(int typeId, SpellSlot* slot, bool freebie, Spell::DrawReason drawReason);
  // Another of the user's spells takes that place, through the room.
  void drawFromSwaps(const SpellSlot& slot);
  // What the refill after the last turn has still to bring.
  int tilesDue() const { return _tilesDue; }
  bool isCasting() const { return _isCasting; }
  void beginCasting() { _isCasting = true; }
  void endCasting() { _isCasting = false; }
  void spellUsed() { onSpellUsed(); }

  int points() const { return _points; }
  void earnedPoints(Turn& turn);
  const std::vector<std::string>& playedWords() const { return _playedWords; }
  void playedWord(std::string word) { _playedWords.push_back(std::move(word)); }
  const std::vector<std::shared_ptr<Loot>>& loot() const { return _loot; }
  void gotLoot(std::shared_ptr<Loot> loot) { _loot.push_back(std::move(loot)); }

  bool isMyTurn() const { return _isMyTurn; }  // until the turn's scoring has been shown
  bool hasPlayedLastTurn() const;
  void turnStartedFromCycleState() { onTurnBegan(); }
  void timePenalty(int seconds);  // taken off the next turn
  int popTimePenalty() { return std::exchange(_timePenalty, 0); }

  bool isViewingInspire() const { return _isViewingInspire; }
  void inspireViewing(bool open);
  bool muted() const { return _muted; }  // chat and emotes of this player are hidden on this device
  void toggleMuted() { _muted = !_muted; }

 private:
  friend class TileMediator;
  template <class T, class... Args>
  T& make(std::vector<T*>& list, Args&&... args);
  void followTurns();
  SpellSlot* emptySpellSlot() const;

  int _playerId;
  Controllability _controllability;
  std::string _userId;
  Held<User> _who;
  std::shared_ptr<const RoomMember> _roomMember;

  // What the lists point to; a tile may have gone over to the opponent.
  std::vector<std::shared_ptr<Object>> _made;
  std::vector<TileSlot*> _tileSlots;
  std::vector<Tile*> _tiles;
  std::vector<SpellSlot*> _spellSlots;
  std::vector<Spell*> _spells;

  int _points = 0, _timePenalty = 0;
  std::vector<std::string> _playedWords;
  std::vector<std::shared_ptr<Loot>> _loot;
  int _tilesDue = 0;
  bool _isMyTurn = false, _isCasting = false, _isViewingInspire = false, _muted = false;
};
