#pragma once
#include <memory>
#include <unordered_set>
#include <vector>

#include "core/machines/MonoStateMachine.h"
#include "match/events/InstructionProcessor.h"
#include "match/events/MovesUnderWay.h"
#include "services/rooms/RoomClient.h"

class Tile;

// The one sender and receiver of a match's events on this device. It hands them to the
// InstructionProcessor in the order of the room, each once, and holds back what is sent while the
// room is lost.
class SocketQueue : public MonoStateMachine {
  DESCRIBED(SocketQueue, MonoStateMachine)
 public:
  using EventCode = InstructionProcessor::EventCode;
  using enum MatchEvent::Key;

  // With sendToSelf it takes effect here too, when the room gives it back. Lost before the match
  // and during a replay.
  void send(EventCode code, RoomValue content, bool sendToSelf);
  void sendTileMove(const Tile& tile);  // tells the others of the slot or cell in which it lies now
  // While the player drags a tile about, it and those that make room for it are on their way. Where
  // they lie in the end is told when he lets go.
  void holdTileMoves();
  void releaseTileMoves();
  void add(const RoomEvent& event);
  // An own spell has been sent, or is held back, and has not taken effect yet.
  bool spellUnderWay() const;

  void setClient(std::shared_ptr<RoomClient> client);
  void startAccepting();  // a new match is made
  void willSyncronize();  // a running match is about to be rejoined: its events are collected
  void runSync(Action afterSync);  // replays them, if that is so, within this call

  void create() override;

 private:
  class ParentState;
  class Waiting;
  class Syncing;
  class Accepting;
  class Disconnected;

  bool seen(const RoomEvent& event) const;
  void sendOwnTiles();
  // The room has given it back, or refused it: it is no longer under way. Whether it was a move of
  // tiles, which has taken effect here long ago.
  bool answersOwnMove(const RoomEvent& event);
  bool firstDelivery(const RoomEvent& event);  // and notes it

  std::shared_ptr<RoomClient> _client;
  bool _holdsMoves = false;
  std::vector<const Tile*> _heldMoves;
  MovesUnderWay _ownMoves;
  std::unordered_set<int> _ownSpellCalls;  // ids of those that the room has still to give back
  std::unordered_set<int> _processed;      // ids of what was applied, or sent to the others only
};
