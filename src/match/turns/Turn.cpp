#include "match/turns/Turn.h"

#include "match/board/GameBoardCell.h"
#include "match/board/Tile.h"
#include "match/board/TileMediator.h"
#include "match/players/Player.h"

void Turn::sentEndParameters(EndTurnReason reason, int64_t endTime,
                             std::optional<TurnValidation::WordCollection> words,
                             bool endingSyncing, bool assignPoints) {
  _reason = reason == EndTurnReason::Submission && !words ? EndTurnReason::OutOfTime : reason;
  _endTime = endTime;
  _endedSyncing = endingSyncing;
  _words = std::move(words);
  if (!_words) return;
  _playedTiles = _words->playedTiles();
  _primaryWordTiles = _words->primaryWord().tiles();
  _points = _words->points();  // while the cells still multiply
  for (Tile* tile : _playedTiles) TileMediator::WasPlayed(*tile);
  if (assignPoints) this->assignPoints();
}

void Turn::assignPoints() {
  _trapped = _words && _words->trapped();
  (_trapped ? _player.opponent() : _player).earnedPoints(*this);
  for (Tile* tile : _playedTiles) tile->cell()->trapTrigger();
}
