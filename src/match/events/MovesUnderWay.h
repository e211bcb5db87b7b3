#pragma once
#include <unordered_set>
#include <utility>

#include "match/events/InstructionProcessor.h"

// A player's moves of tiles take effect on the own device at once, but everywhere else at their
// place in the room's order. When a refill, a spell or the end of a turn gets in between, the two
// have done the same things in another order, and the racks differ. This notices that, by the place
// at which the room gives each move back.
class MovesUnderWay {
 public:
  using EventCode = InstructionProcessor::EventCode;

  static bool IsMove(EventCode code) {
    using enum EventCode;
    return code == Shuffle || code == TileToCell || code == TileToSlot;
  }

  // Whether it is such a move.
  bool sent(EventCode code, int id) { return IsMove(code) && _ids.insert(id).second; }
  bool cameBack(int id) { return _ids.erase(id); }
  void hold(bool untold) { _untold = untold; }  // a move was made here and is still to be sent

  void applied(EventCode code) {
    using enum EventCode;
    const bool movesTiles =
        code == GiveTile || code == SpellRPC || code == EndTurn || code == ForceEndTurn;
    _overtaken |= movesTiles && (_untold || !_ids.empty());
  }
  // True once, when all moves are back and one of them was overtaken:
  // time to tell where the tiles really lie.
  bool takeOvertaken() { return !_untold && _ids.empty() && std::exchange(_overtaken, false); }

 private:
  std::unordered_set<int> _ids;
  bool _untold = false, _overtaken = false;
};
