#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "base/MatchCodes.h"
#include "match/words/TurnValidation.h"

class Player;
class Tile;

// The record of one turn. It lives as long as the play context. Times are the server's, in seconds.
class Turn : public Object {
 public:
  using EndTurnReason = MatchEvent::EndTurnReason;

  Turn(Player& player, int64_t previousEnd, bool startedSyncing)
      : _player(player),
        _startTime(previousEnd + MatchRules::Pause),
        _startedSyncing(startedSyncing) {}

  Player& player() const { return _player; }
  int64_t startTime() const { return _startTime; }
  bool startedSyncing() const { return _startedSyncing; }  // in the replay of a rejoined match

  // Ends it: the new tiles of the words become part of the board. A submission without words counts
  // as out of time.
  void sentEndParameters(EndTurnReason reason, int64_t endTime,
                         std::optional<TurnValidation::WordCollection> words, bool endingSyncing,
                         bool assignPoints);
  void assignPoints();  // to the opponent when the move stepped into a trap

  EndTurnReason reason() const { return _reason; }
  int64_t endtime() const { return _endTime; }
  bool endedSyncing() const { return _endedSyncing; }
  const std::vector<Tile*>& playedTiles() const { return _playedTiles; }
  const std::vector<Tile*>& primaryTiles() const { return _primaryWordTiles; }
  int points() const { return _points; }
  bool trapped() const { return _trapped; }

 private:
  Player& _player;
  int64_t _startTime, _endTime = 0;
  bool _startedSyncing, _endedSyncing = false;
  EndTurnReason _reason = EndTurnReason::Submission;
  std::optional<TurnValidation::WordCollection> _words;
  std::vector<Tile*> _playedTiles, _primaryWordTiles;
  int _points = 0;
  bool _trapped = false;
};
