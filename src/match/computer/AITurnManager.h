#pragma once
#include <optional>
#include <string>
#include <vector>

#include "base/Global.h"
#include "match/turns/TurnManager.h"

// Plays the computer's turns at the pace of a person: it thinks, casts a spell, thinks again, and
// lays its tiles one by one. All of it goes through the room, so that a rejoined match finds the
// computer where it was.
class AITurnManager : public TurnManager {
  DESCRIBED(AITurnManager, TurnManager)
 public:
  // For tutorials.
  static inline Global<int> ThinkingTime{-1};  // from 1 on: every pause takes so many seconds
  static inline Global<bool> AllowStrongSpells{true};
  static inline Global<int> SuckForGames{0};  // in so many coming matches it looks for bad moves
  // It waits at these steps while they are false.
  static inline Global<bool> StartTurns{true}, PlayWords{true};
  static inline Global<bool> AIPoints{true};

  // The next turn lays this, of whatever tiles it holds; a space skips a cell.
  void forceWord(const std::string& word, int startCol, int startRow, bool horizontal);
  void forceSpell(int typeId) { _forceSpell = typeId; }  // as soon as it holds one

  void endTurn(Turn::EndTurnReason reason, int64_t endTime, const Placements* placements,
               bool syncing) override;

  // What the running turn had decided before the match was rejoined.
  void flagSpellPlayed();
  void setWord(std::vector<int> move);  // tile, column and row for each tile

  void create() override;

 private:
  class StatePreTurn;
  class StateTurn;

  struct ForcedWord {
    std::string word;
    int col, row;
    bool horizontal;
  };

  void begin() override;
  void turnEnded() override;

  bool _suck = false;
  std::optional<ForcedWord> _forceWord;
  int _forceSpell = 0;
  int _opponentPrevious = 0;  // the human's points when the computer's last turn began
};
