#include "match/events/SocketQueue.h"

#include <algorithm>
#include <deque>

#include "base/Log.h"
#include "core/helpers/RandomHelpers.h"
#include "engine/names/Class.h"
#include "match/board/Tile.h"
#include "match/board/TileSlot.h"
#include "match/flow/MatchState.h"
#include "match/players/LocalPlayerManager.h"
#include "match/rooms/RoomConnectionManager.h"

class SocketQueue::ParentState : public MonoState {
 public:
  virtual void add(const RoomEvent&) {}
  virtual void send(EventCode, RoomValue, bool /*sendToSelf*/) {}

 protected:
  SocketQueue& m() const { return *machine<SocketQueue>(); }
  InstructionProcessor& processor() const { return node().need<InstructionProcessor>(); }
};

class SocketQueue::Waiting : public ParentState {};

// After a restart of the app: all that the room has had is collected and then played back at once.
// Nothing is sent, since the room has had that too.
class SocketQueue::Syncing : public ParentState {
 public:
  void add(const RoomEvent& event) override {
    Log::Debug("Queued Item #" + std::to_string(_queue.size()));
    _queue.push_back(event);
  }

  void send(EventCode code, RoomValue, bool) override {
    Log::Debug("CANNOT SENT " + std::string(InstructionProcessor::NameOf(code)) + " WHILE SYNCING");
  }

  void replay() {
    node().need<MatchState>().playMatch(true);
    auto count = [this](const RoomEvent&) {
      Log::Debug(std::to_string(_queue.size()) + " items remainig");
    };
    while (!_queue.empty()) {
      RoomEvent event = std::move(_queue.front());
      _queue.pop_front();
      if (m().firstDelivery(event)) processor().processEvent(event, count, true);
    }
  }

 private:
  std::deque<RoomEvent> _queue;
};

class SocketQueue::Accepting : public ParentState {
 public:
  void enter(const Map&) override;
  void frame() override {
    _takenInFrame = 0;
    takeNext();
  }

  void add(const RoomEvent& event) override {
    _queue.push_back(event);
    takeNext();
  }

  void send(EventCode code, RoomValue content, bool sendToSelf) override {
    int id = RandomHelpers::RandomInt32();
    while (m()._processed.contains(id)) id = RandomHelpers::RandomInt32();
    if (!sendToSelf) m()._processed.insert(id);  // the room gives it back after a rejoin
    if (sendToSelf && code == EventCode::SpellRPC) m()._ownSpellCalls.insert(id);
    RoomValue::Map envelope{{Id, id}, {Sender, uint8_t(processor().lowerPlayer().playerId())}};
    envelope[Content] = std::move(content);
    bool echoed = sendToSelf || m()._ownMoves.sent(code, id);
    m()._client->raiseEvent(uint8_t(code), envelope,
                            echoed ? RoomClient::Receivers::All : RoomClient::Receivers::Others);
  }

 private:
  void takeNext() {
    while (!exited() && !_busy && !_queue.empty() && _takenInFrame < MostInFrame) {
      // One that has to wait holds up all that follow: both devices go by the same order.
      if (!m().seen(_queue.front()) && !processor().readyFor(_queue.front())) return;
      RoomEvent event = std::move(_queue.front());
      _queue.pop_front();
      if (m().answersOwnMove(event)) continue;
      // Applying one may raise the next, which then waits for its place in this loop.
      _busy = m().firstDelivery(event);
      if (!_busy) continue;
      ++_takenInFrame;
      m()._ownMoves.applied(EventCode(event.code));
      processor().processEvent(event, later(this, [this](const RoomEvent&) { _busy = false; }),
                               false);
    }
  }

  static constexpr int MostInFrame = 40;  // the opening has 20; a flood must not freeze this device
  std::deque<RoomEvent> _queue;
  int _takenInFrame = 0;
  bool _busy = false;
};

// What had come and was not applied yet comes again from the room's cache.
class SocketQueue::Disconnected : public ParentState {
 public:
  void enter(const Map&) override {
    node().need<RoomConnectionManager>().onRoomRejoined.listen(this, [this] { reopen(); });
  }

  void add(const RoomEvent& event) override {
    reopen();
    m().add(event);
  }

  // A player who waits for his line moves his tiles hundreds of times. Only where they lie in the
  // end is told, or the other device would be busy with that for seconds.
  void send(EventCode code, RoomValue content, bool sendToSelf) override {
    if (MovesUnderWay::IsMove(code))
      _haveTilesMoved = true;
    else
      _held.push_back({code, std::move(content), sendToSelf});
  }

  bool holdsSpell() const {
    return std::ranges::count(_held, EventCode::SpellRPC, &SendBundle::eventCode);
  }

 private:
  struct SendBundle {
    EventCode eventCode;
    RoomValue content;
    bool sendToSelf;
  };

  void reopen() {
    toState<Accepting>();
    if (_haveTilesMoved) m().sendOwnTiles();
    for (SendBundle& held : _held)
      m().send(held.eventCode, std::move(held.content), held.sendToSelf);
  }

  std::vector<SendBundle> _held;
  bool _haveTilesMoved = false;
};

void SocketQueue::Accepting::enter(const Map&) {
  node().need<RoomConnectionManager>().onRoomDisconnect.listen(this, [this] {
    Log::Debug("ROOM DISCONNECTED");
    toState<Disconnected>();
  });
}

void SocketQueue::describe(Class<SocketQueue>& c) {
  c.states<Waiting, Syncing, Accepting, Disconnected>();
  // What waited for a turn is applied before that turn's clock is first read.
  c.stage(FrameStage::Net);
}

void SocketQueue::create() {
  Super::create();
  toState<Waiting>();
}

void SocketQueue::send(EventCode code, RoomValue content, bool sendToSelf) {
  if (auto* current = state<ParentState>()) current->send(code, std::move(content), sendToSelf);
}

void SocketQueue::sendTileMove(const Tile& tile) {
  if (_holdsMoves) {
    _ownMoves.hold(true);
    if (!std::ranges::count(_heldMoves, &tile)) _heldMoves.push_back(&tile);
    return;
  }
  auto owner = uint8_t(tile.player().playerId()), id = uint8_t(tile.id());
  if (const TileSlot* slot = tile.slot())
    send(EventCode::TileToSlot,
         RoomValue::Bytes{owner, id, uint8_t(slot->player().playerId()), tile.holderId()}, false);
  else if (tile.cell())
    send(EventCode::TileToCell, RoomValue::Bytes{owner, id, tile.holderId()}, false);
}

void SocketQueue::holdTileMoves() { _holdsMoves = true; }

void SocketQueue::releaseTileMoves() {
  _holdsMoves = false;
  for (const Tile* tile : std::exchange(_heldMoves, {}))
    if (tile->inHand() && tile->player().isLocal())
      sendTileMove(*tile);  // a spell may have taken it meanwhile
  _ownMoves.hold(false);
}

void SocketQueue::sendOwnTiles() {
  for (const Player* player : node().need<LocalPlayerManager>().localPlayers())
    for (const Tile* tile : player->tilesInHand()) sendTileMove(*tile);
}

void SocketQueue::add(const RoomEvent& event) {
  if (!event.data.as<RoomValue::Map>() || !event.data[Id].as<int>())
    return Log::Warning("Dropped a room event without an id");
  if (auto* current = state<ParentState>()) current->add(event);
}

bool SocketQueue::spellUnderWay() const {
  return !_ownSpellCalls.empty() || (state<Disconnected>() && state<Disconnected>()->holdsSpell());
}

bool SocketQueue::seen(const RoomEvent& event) const {
  return _processed.contains(*event.data[Id].as<int>());
}

bool SocketQueue::firstDelivery(const RoomEvent& event) {
  int id = *event.data[Id].as<int>();
  bool first = _processed.insert(id).second;
  if (!first) Log::Debug("Ignoring already processed event: " + std::to_string(id));
  return first;
}

bool SocketQueue::answersOwnMove(const RoomEvent& event) {
  const int id = *event.data[Id].as<int>();
  _ownSpellCalls.erase(id);
  if (!_ownMoves.cameBack(id)) return false;
  if (_ownMoves.takeOvertaken()) sendOwnTiles();
  return true;
}

void SocketQueue::setClient(std::shared_ptr<RoomClient> client) {
  if (!state<Waiting>()) return;
  _client = std::move(client);
  // What the room refuses does not come back, and nothing may wait for it.
  _client->onEventRefused.listen(this, [this](const RoomEvent& event) { answersOwnMove(event); });
}

void SocketQueue::startAccepting() {
  if (state<Waiting>()) toState<Accepting>();
}

void SocketQueue::willSyncronize() { toState<Syncing>(); }

void SocketQueue::runSync(Action afterSync) {
  auto* syncing = state<Syncing>();
  if (syncing) syncing->replay();
  afterSync();
  if (syncing) toState<Accepting>();
}
