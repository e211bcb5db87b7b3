#pragma once
#include "base/Global.h"
#include "match/turns/TurnManager.h"

// Plays the turns of the human on this device. A move counts when its EndTurn event has come back
// through the room, exactly as on the other device.
class LocalTurnManager : public TurnManager {
  DESCRIBED(LocalTurnManager, TurnManager)
 public:
  static inline Global<bool> GlowTilesAtStart{true};
  static inline Global<bool> DoNotEndTurn{false};  // holds the match after the turn's scoring

  Event<> onPreTurn, onTurnSubmited, onEndedTurn, onPostTurn;
  // In the frame after any change of the tiles.
  Event<> onInvalidTilePlacement;
  Event<const TurnValidation::WordCollection&> onValidTilePlacement;

  // The opponent's surrender waits.
  void interupt(MatchState::PostGameReason reason, Action callback) override;
  void endTurn(Turn::EndTurnReason reason, int64_t endTime, const Placements* placements,
               bool syncing) override;

  bool isMyTurn() const;
  bool isPostTurn() const;
  bool restrictTileMovement() const;  // the move is on its way
  double timeLeft() const;            // 0 outside the turn
  bool placedAnyTile() const { return _placedAnyTile; }
  bool madeValidPlacement() const { return _madeValidPlacement; }

  void scanMove() { schedulePlacementCheck(); }
  void schedulePlacementCheck();
  void forceOutOfTime();
  void glowMyTiles();
  void focusMyTiles();

 private:
  class StateTurn;
  class StateClaimingVictory;

  void begin() override;
  void turnEnded() override;
  void handBack() override;

  Action _interuptCallback;
  bool _placedAnyTile = false, _madeValidPlacement = false;
};
