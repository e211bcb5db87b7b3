#include "match/turns/LocalTurnManager.h"

#include <algorithm>

#include "base/Json.h"
#include "base/Log.h"
#include "core/root/Game.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/system/LocalStore.h"
#include "match/board/Tile.h"
#include "match/board/TileMediator.h"
#include "match/events/SocketQueue.h"
#include "match/flow/PlayState.h"
#include "match/players/LocalPlayerManager.h"
#include "match/rooms/OpponentConnectionManager.h"
#include "match/rooms/RoomConnectionManager.h"
#include "match/turns/RoundManager.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "match_screen/banners/SharedPreTurn.h"
#include "match_screen/board/SharedTile.h"
#include "match_screen/controls/SharedScoreboard.h"
#include "match_screen/racks/SharedFocusMyTiles.h"
#include "server/commands/Server.h"
#include "server/platform/PlatformHelpers.h"

namespace {

using Glow = SharedTile::Glow;

// Lights the tiles that were laid in this turn,
// and faintly those of earlier turns that they build on.
void setGlows(const Node& context, Glow ofLaid, const TurnValidation::Tiles& extended = {}) {
  for (const Player* player : context.need<LocalPlayerManager>().players())
    for (Tile* tile : player->tiles()) {
      Glow otherwise = std::ranges::count(extended, tile) ? Glow::LightGlow : Glow::Off;
      if (tile->visual)
        tile->visual->updateGlow(tile->inHand() && tile->cell() ? ofLaid : otherwise);
    }
}

// While the line is down only this device knows a submitted move, and the app may be ended before
// the room does. So it is kept, with the name of its turn.
constexpr const char* submittedMove = "submittedMove";

Value runningTurn(const Node& context) {
  const auto& rounds = context.need<RoundManager>();
  return List{context.need<PlayState>().room(), rounds.currentRound(), rounds.currentTurn()};
}

void keepMove(const Node& context) {
  const auto places = context.need<GameBoardManager>().serializeTilePlacements();
  const Map kept{{"turn", runningTurn(context)}, {"tiles", List(places.begin(), places.end())}};
  LocalStore::Set(submittedMove, Json::Write(kept));
  LocalStore::Save();
}

// Puts its tiles where they were, when it is of this turn.
bool layKeptMove(const Node& context, const Player& player) {
  const Value kept = Json::ReadOrNone(LocalStore::Text(submittedMove));
  GameBoardManager::Placements places;
  for (const Value& byte : kept["tiles"].list())
    places.push_back(uint8_t(byte.toInt().value_or(0)));
  auto& board = context.need<GameBoardManager>();
  if (kept["turn"] != runningTurn(context) || !board.validTilePlacements(places, &player))
    return false;
  board.setTilePlacements(places, &player);
  return true;
}

}  // namespace

class LocalTurnManager::StateTurn : public RunningTurn {
 public:
  void enter(const Map&) override {
    clock = TurnClock(*m()._turn, true);
    _mayHaveKeptMove = m()._turn->startedSyncing();
    auto& screen = node().need<HumanInterfaceManager>();
    screen.onTapEndTurn.listen(this, [this] { tapSubmit(); });
    screen.onVisualsCreated.listen(this, [this] { visualsCreated(); });
    auto changed = [this](auto&&...) { schedulePlacementCheck(); };
    TileMediator::OnTilePlacedInCellOrSlot->listen(this, [this](Tile& tile) {
      if (tile.cell()) m()._placedAnyTile = true;
      if (&tile.player() == &m()._turn->player())
        _tapWaits = false;  // it was meant for another move
      schedulePlacementCheck();
    });
    TileMediator::OnTiledDiscarded->listen(this, changed);
    Tile::OnTileValueChanged->listen(this, changed);
    GameBoardCell::OnSpecialChanged->listen(this, changed);
    if (GlowTilesAtStart) m().glowMyTiles();
  }

  void frame() override {
    RunningTurn::frame();
    if (std::exchange(_mayHaveKeptMove, false) && layKeptMove(node(), m()._turn->player()))
      tapSubmit();
    if (!spellUnderWay()) {
      if (std::exchange(_tapWaits, false)) tapSubmit();
      if (clock.timeLeft() <= 0) outOfTime();
    }
    // A card that never takes effect must not hold the turn for ever.
    if (clock.overdue() && !std::exchange(_gaveUp, true))
      m().sendTurnEnd(SocketQueue::EventCode::EndTurn, Turn::EndTurnReason::OutOfTime,
                      {RoomValue()});
  }

  void exit() override {
    if (node().dying()) return;
    m().onEndedTurn();
    setGlows(node(), Glow::Off);
    m()._placedAnyTile = m()._madeValidPlacement = false;
  }

  void outOfTime() {
    if (submitted) return;
    m().recallTiles(true);
    submit(Turn::EndTurnReason::OutOfTime);
  }

  void schedulePlacementCheck() {
    if (!std::exchange(_placementCheckScheduled, true))
      nextFrame(later(this, [this] { checkPlacement(); }));
  }

  bool submitted = false;

 private:
  LocalTurnManager& m() const { return *machine<LocalTurnManager>(); }
  const TurnValidation& validation() const { return node().need<TurnValidation>(); }
  // The end of a turn names the tiles by their places in the hand,
  // which such a spell may be about to change.
  bool spellUnderWay() const { return node().need<SocketQueue>().spellUnderWay(); }

  void checkPlacement() {
    _placementCheckScheduled = false;
    TurnValidation::WordCollection words;
    if (validation().validPlacement()) words = validation().placedWords();
    if (words.isValidMove()) {
      m()._madeValidPlacement = true;
      m().onValidTilePlacement(words);
      setGlows(node(), Glow::Valid, words.extendTiles());
    } else {
      m().onInvalidTilePlacement();
      setGlows(node(), Glow::Invalid);
    }
  }

  void visualsCreated() {
    if (m()._interuptCallback)
      node().need<HumanInterfaceManager>().scoreboard()->opponentSurrendered();
    if (validation().getPlacedTiles().empty())
      nextFrame(later(this, [this] { m().glowMyTiles(); }));
    else
      schedulePlacementCheck();
  }

  void tapSubmit() {
    if (submitted) return;
    if (!validation().validPlacement()) return Log::Debug("INVALID TILE PLACEMENT");
    auto words = validation().placedWords();
    List texts;
    for (const auto& word : words) texts.push_back(word.text());
    Log::Debug(Json::Write(texts));
    if (words.empty()) return Log::Debug("NO VALID WORDS PLACED");
    if (words.containInvalid()) return Log::Debug("INVALID WORD PLACED");
    if (spellUnderWay())
      _tapWaits |= clock.timeLeft() > 0;
    else
      submit(Turn::EndTurnReason::Submission);
  }

  void submit(Turn::EndTurnReason reason) {
    submitted = true;
    if (reason == Turn::EndTurnReason::Submission) keepMove(node());
    m().sendEndTurn(reason);
    m().onTurnSubmited();
  }

  bool _placementCheckScheduled = false, _tapWaits = false, _gaveUp = false;
  bool _mayHaveKeptMove = false;
};

// The opponent has been away for long. Only the room knows for how long: it gives the event back,
// which ends the match, or refuses it. When the line breaks that answer may be lost, and the match
// goes on, too: an event that was taken still comes.
class LocalTurnManager::StateClaimingVictory : public MonoState {
 public:
  void with(const Player& absent) {
    constexpr auto code = SocketQueue::EventCode::ForceSurrender;
    auto& connection = node().need<RoomConnectionManager>();
    connection.onRoomRejoined.listen(this, [this] { playOn(); });
    connection.onEventRefused.listen(this, [this](const RoomEvent& refused) {
      if (refused.code == uint8_t(code)) playOn();
    });
    node().need<SocketQueue>().send(code, absent.playerId(), true);
    // What the other one has done meanwhile may stand in the queue before the room's answer, and
    // waits for his turn.
    after(5, [this] { playOn(); });
  }

 private:
  void playOn() {
    toState<StateIdle>();
    std::exchange(machine<LocalTurnManager>()->_resume, {})();
  }
};

void LocalTurnManager::describe(Class<LocalTurnManager>& c) {
  c.global("GlowTilesAtStart", &LocalTurnManager::GlowTilesAtStart);
  c.global("DoNotEndTurn", &LocalTurnManager::DoNotEndTurn);
  c.property("isMyTurn", &LocalTurnManager::isMyTurn)
      .property("isPostTurn", &LocalTurnManager::isPostTurn);
  c.property("restrictTileMovement", &LocalTurnManager::restrictTileMovement);
  c.property("placedAnyTile", &LocalTurnManager::placedAnyTile);
  c.property("madeValidPlacement", &LocalTurnManager::madeValidPlacement);
  c.operation("scanMove", &LocalTurnManager::scanMove)
      .operation("forceOutOfTime", &LocalTurnManager::forceOutOfTime);
  c.operation("glowMyTiles", &LocalTurnManager::glowMyTiles)
      .operation("focusMyTiles", &LocalTurnManager::focusMyTiles);
  c.states<StateIdle, StatePreTurn, StateTurn, StatePostTurn, StateClaimingVictory>();
}

void LocalTurnManager::begin() {
  toState<StatePreTurn>();
  onPreTurn();
  if (needsTurnBanner(*_turn)) {
    recallTiles(false);
    SharedPreTurn::Make();
  }
  if (!_turn->startedSyncing()) PlatformHelpers::Vibrate(Haptics::Type::HeavyImpact);
  toState<StateTurn>();
}

void LocalTurnManager::endTurn(Turn::EndTurnReason reason, int64_t endTime,
                               const Placements* placements, bool syncing) {
  if (!state<StateTurn>()) return;
  auto words = layMove(*_turn, reason, placements);
  if (words && !syncing) words->report();
  _turn->sentEndParameters(reason, endTime, std::move(words), syncing, true);
  finish();
}

void LocalTurnManager::turnEnded() {
  onPostTurn();
  if (!_turn->endedSyncing()) refillRack(_turn->player());  // else its tiles follow in the replay
}

void LocalTurnManager::handBack() {
  if (DoNotEndTurn) {
    state()->after(0.25f, [this] { handBack(); });
    return;
  }
  if (_interuptCallback) return std::exchange(_interuptCallback, {})();
  const Player& opponent = _turn->player().opponent();
  const bool mayBeAway = _turn->endedSyncing() || opponent.hasPlayedLastTurn();
  if (mayBeAway || !node().need<OpponentConnectionManager>().opponentTimedOut())
    TurnManager::handBack();
  else
    toState<StateClaimingVictory>()->with(opponent);
}

void LocalTurnManager::interupt(MatchState::PostGameReason reason, Action callback) {
  if (reason == MatchState::PostGameReason::OpponentSurrendered && isMyTurn()) {
    if (auto* scoreboard = node().need<HumanInterfaceManager>().scoreboard())
      scoreboard->opponentSurrendered();
    _interuptCallback = std::move(callback);
    return;
  }
  toState<StateIdle>();
  // Who has been given the match keeps it, whatever happens now.
  (_interuptCallback ? std::exchange(_interuptCallback, {}) : callback)();
}

bool LocalTurnManager::isMyTurn() const { return state<StateTurn>(); }
bool LocalTurnManager::isPostTurn() const { return state<StatePostTurn>(); }
bool LocalTurnManager::restrictTileMovement() const {
  return isMyTurn() && state<StateTurn>()->submitted;
}
double LocalTurnManager::timeLeft() const {
  return isMyTurn() ? state<StateTurn>()->clock.timeLeft() : 0;
}

void LocalTurnManager::schedulePlacementCheck() {
  if (isMyTurn()) state<StateTurn>()->schedulePlacementCheck();
}

void LocalTurnManager::forceOutOfTime() {
  if (isMyTurn()) state<StateTurn>()->outOfTime();
}

void LocalTurnManager::glowMyTiles() {
  if (!isMyTurn()) return;
  for (Tile* tile : _turn->player().tilesInHand())
    if (tile->visual) tile->visual->startOfTurn();
}

void LocalTurnManager::focusMyTiles() { SharedFocusMyTiles::Make(); }
