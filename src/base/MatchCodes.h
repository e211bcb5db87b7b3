#pragma once
#include <cstdint>

// What the devices of a match tell each other through its room. The server keeps a record of it.

struct MatchEvent {
  // With their contents. Those marked * go to the others only: the sender has made the change
  // itself. The numbers travel: new ones go to the end.
  enum Code : uint8_t {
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
  // The content travels in a map, with an id and the player for whom it speaks.
  enum Key : uint8_t { Id, Sender, Content };
  enum class EndTurnReason { Submission, OutOfTime, RemoteForce };
};

struct MatchRules {
  static constexpr int Rounds = 5;  // of two turns
  static constexpr int RackSize = 7;
  static constexpr int Pause = 5;  // seconds between a turn's end and the start of the next clock
};
