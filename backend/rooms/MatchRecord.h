#pragma once
#include <vector>

#include "base/Value.h"

namespace backend {
// What the events of a room tell of its match: who sat there, which turns have ended, who gave up, how long it took. Of
// the rules it knows only these, so it can say what cannot have happened, but not who has won.
class MatchRecord {
 public:
  enum Event {
    StartGame = 5,
    SpellRPC = 6,
    Shuffle = 7,
    EndTurn = 8,
    TileToCell = 9,
    TileToSlot = 10,
    ForceEndTurn = 11,
    HintOpened = 12,
    HintClosed = 13,
    ForceSurrender = 15,
    Surrender = 16,
    Emote = 17
  };

  MatchRecord() = default;
  explicit MatchRecord(const Value& saved);
  Map saved() const;

  std::vector<int64_t> members;  // users; who is alone plays against the computer, or somebody at the same device

  void add(int code, int sender, const Value& data, int64_t time);

  bool begun() const { return _begun; }
  bool playedOut() const { return _turnsEnded == Turns; }
  bool givenTo(int64_t user) const;                                             // the other one gave up
  bool mayHaveEnded(int64_t user) const;                                        // for this one
  bool mustStay(int player) const { return _turnsEnded < Turns - 2 + player; }  // he has turns to play
  // The earliest moment at which the running turn can have run out, when turns take so many seconds.
  int64_t runsOutAt(int turnTime) const;

  static const Value& Content(const Value& data);  // of an event, without its envelope
  static bool OnlyShows(int code);                 // what the other does; the match goes on without it
  // The clock of a turn starts with the time that the event before it names. When that is another one than now, it
  // becomes now: its sender was away, or wishes the other a short turn.
  static void CorrectTime(int code, Value& data, int64_t now);

 private:
  static constexpr int Turns = 10;
  int playerOf(int64_t user) const;  // 0: he was not there
  void cast(const Value& call);

  int64_t _begun = 0, _turnEnded = 0;  // when: Unix seconds
  int _turnsEnded = 0;
  int _gaveUp = 0;        // the number of that player
  bool _hurried = false;  // a spell has shortened all turns
  int _stolen[2] = {};    // seconds of each player's next turn
};
}  // namespace backend
