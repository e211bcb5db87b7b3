#pragma once
#include <cstdint>
#include <functional>
#include <string_view>

#include "engine/scene/Component.h"

class GameBoardCell;
class Player;
struct RoomEvent;

// Applies one event of the room to the match, live or in the replay of a rejoined match. An event
// of the wrong kind, length, id or sender is logged and changes nothing.
class InstructionProcessor : public Component {
  DESCRIBED(InstructionProcessor, Component)
 public:
  // With their contents. Those marked * go to the others only: the sender has made the change
  // itself. Their numbers travel, and the server knows them, too (backend/rooms/MatchRecord.h): new
  // ones go to the end.
  enum class EventCode : uint8_t {
    HideLoot,        //   Ints: loot type, cell
    GiveTileSlots,   //   Ints: player, count
    GiveTile,        //   Ints: player, slot, letter, value
    GiveSpellSlots,  //   Ints: player, count
    GiveSpell,       //   List: player, slot, spell type, freebie, draw reason
    StartGame,       //   List: time
    SpellRPC,        //   List: method, caster, spell, arguments
    Shuffle,         // * Ints: player, for each slot a tile or -1
    EndTurn,         //   List: round, turn, reason, time, placements or nothing
    TileToCell,      // * Bytes: player, tile, cell
    TileToSlot,      // * Bytes: player, tile, the slot's player, slot
    ForceEndTurn,    //   List: round, turn, reason, time
    InpsireOpened,   // * int: player
    InpsireClosed,   // * int: player
    InpsirePaid,     // * int: player
    ForceSurrender,  //   int: the player who has to give up
    Surrender,       // * nothing
    Emote,           // * int: a row of "emotes"
    AISpell,         // * nothing
    AIWord           // * Ints: tile, column and row for each tile
  };
  static std::string_view NameOf(EventCode code);

  // False while this device has not yet come to the point of the match at which the event was sent.
  bool readyFor(const RoomEvent& event) const;
  void processEvent(const RoomEvent& event,
                    const std::function<void(const RoomEvent&)>& afterProcess, bool syncing);

  Player& getPlayer(int playerId) const;
  GameBoardCell& getCell(int cellId) const;
  Player& lowerPlayer() const;
};
