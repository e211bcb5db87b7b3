/*
 * Runs the computer's turn as a chain of timed steps. StatePreTurn waits for permission to start
 * and shows the banner; StateTurn then casts a spell, asks AIMove for a word, lays the tiles one
 * per timer and sends the end of the turn. Two fields of StateTurn, `playedSpell` and `move`,
 * record how far the turn has come. Forced words and the restoring of a rejoined match write these
 * same fields, so that finished steps are skipped.
 */
#include "match/computer/AITurnManager.h"

#include <algorithm>
#include <deque>

#include "base/Log.h"
#include "core/helpers/RandomHelpers.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "match/board/Letters.h"
#include "match/board/Tile.h"
#include "match/board/TileMediator.h"
#include "match/computer/AIMove.h"
#include "match/events/SocketQueue.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/RoundManager.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "match_screen/banners/SharedPreTurn.h"
#include "match_screen/controls/SharedScoreboard.h"
#include "spells/casting/Spell.h"
#include "spells/casting/SpellImpact.h"

namespace {
constexpr float lookAgain = 0.1f, perTile = 1, perUnmovedTile = 0.01f;

// The setting holds the least and the most seconds.
float pauseOf(int setting) {
  if (AITurnManager::ThinkingTime >= 1) return float(AITurnManager::ThinkingTime);
  Value range = SettingHelpers::settingList(setting);
  // Each end of the range falls back by itself: with 4 and none, the pause lies between 4 and 6
  // seconds.
  auto seconds = [&](size_t place, float usual) {
    return range.at(place).isNone() ? usual : range.at(place).toFloat().value_or(usual);
  };
  return float(Random::App().real(seconds(0, 3), seconds(1, 6)));
}

// Newcomers are spared its feelings.
bool feelsLikeAnEmote() {
  auto plays = (*Game::Me.get())["stats"]->get("plays");
  return plays && plays->getInt("c") >= 3 &&
         Random::App().real(0, 1) <= SettingHelpers::settingFloat(Setting::ComputerEmoteChance);
}

void showEmote(const char* mood) {
  auto emote =
      TypeSelect::Select("emotes")->where("active", "=", "1")->where(mood, "=", "1")->random();
  SharedScoreboard* scoreboard = Context::Get<HumanInterfaceManager>()->scoreboard();
  if (emote && scoreboard) scoreboard->opponentEmote(emote->id());
}

bool computerMayCast(Spell& spell) {
  constexpr int strong = 2;
  // At 0 or less the computer does not pick the spell by itself, and at 2 only while strong spells
  // are allowed. A forced spell bypasses this whole check.
  int use = spell.type->getInt("ai");
  return spell.slot && !spell.casted && !spell.isLocked() && use > 0 &&
         (use != strong || AITurnManager::AllowStrongSpells) && spell.impact() &&
         spell.impact()->isCastable();
}
}  // namespace

class AITurnManager::StatePreTurn : public TurnManager::StatePreTurn {
 public:
  void enter(const Map& parameters) override {
    if (!StartTurns) {
      // The lambda holds a copy of the parameters, since the reference may be gone by the time the
      // timer fires.
      after(lookAgain, [=, this] { enter(parameters); });
      return;
    }
    Ref<AITurnManager> m = machine<AITurnManager>();
    if (m->needsTurnBanner(*m->_turn)) {
      m->recallTiles(false);
      SharedPreTurn::Make();
    }
    toState<StateTurn>();
  }
};

class AITurnManager::StateTurn : public RunningTurn {
 public:
  bool playedSpell = false;
  std::optional<std::vector<int>> move;  // empty: it passes

  void enter(const Map&) override {
    // The exchange empties the order, so a forced word serves for one turn only.
    if (auto forced = std::exchange(m()->_forceWord, std::nullopt)) loadForcedWord(*forced);
    clock = TurnClock(*m()->_turn, true);
    // With less than 1 left on the clock there is no time for a full thinking pause, so the first
    // step comes after 1 second.
    after(clock.timeLeft() < 1 ? 1 : pauseOf(Setting::ComputerThinkingSeconds), [this] { step(); });
    reactToTheHuman();
  }

 private:
  Ref<AITurnManager> m() const { return machine<AITurnManager>(); }
  Player& player() const { return m()->_turn->player(); }
  SocketQueue& queue() const { return node().need<SocketQueue>(); }

  void reactToTheHuman() {
    int points = node().need<LocalPlayerManager>().lowerPlayer().points();
    // The stored points are renewed at each entry, so the gain is what came in since the last one:
    // 40 before and 65 now make 25. The first turn counts from 0.
    int gained = points - std::exchange(m()->_opponentPrevious, points);
    if (gained >= SettingHelpers::settingInt(Setting::GoodMovePoints) && feelsLikeAnEmote())
      showEmote("negative");
  }

  void loadForcedWord(ForcedWord forced) {
    // Marks the spell as done, so the first step goes straight to laying this word.
    playedSpell = true;
    move.emplace();
    std::vector<Tile*> tiles = player().tilesInHand();
    RandomHelpers::Shuffle(tiles);
    auto letters = TypeSelect::Select("letter_tiles")->where("language", "=", 1);
    // Rows grow upwards, so a vertical word counts down: three letters from column 3, row 7 take
    // rows 7, 6 and 5. A space moves on without using a tile.
    for (char16_t character : Letters::Of(forced.word)) {
      if (character != ' ') {
        auto letter = letters->where("letter", "=", Letters::Text(character))->first();
        if (!letter || tiles.empty()) return Log::Error("The computer cannot lay " + forced.word);
        // One that has the letter already is still the same when the match is rejoined.
        auto tile = std::ranges::find(tiles, character, &Tile::letter);
        // Without a match the iterator stands at the end; stepping back picks the last tile, which
        // is given the letter. The same iterator then supplies the id and is erased, so no tile is
        // used twice.
        if (tile == tiles.end()) (*--tile)->changeLetter(letter->id());
        move->insert(move->end(), {(*tile)->id(), forced.col, forced.row});
        tiles.erase(tile);
      }
      if (forced.horizontal)
        ++forced.col;
      else
        --forced.row;
    }
  }

  // Called again after every pause: a spell first, then the search for a word, then its tiles.
  // After a rejoin it goes on with what is left.
  void step() {
    // A move made for the hand of before the spell would be dropped,
    // and nothing else ends the computer's turn.
    if (queue().spellUnderWay()) {
      after(lookAgain, [this] { step(); });
      return;
    }
    if (!playedSpell) return castSpell();
    if (move) return layTiles();
    // The floor of 1 also keeps a stored level of -1 from being taken for BadMoves.
    int level =
        m()->_suck ? AIMove::BadMoves : std::max(1, Game::Me->personal()->getInt("ai_level"));
    AIMove::Make(player(), level,
                 later(this, [this](const MoveFinder::PossibleMove* found) { gotAIWord(found); }));
  }

  void castSpell() {
    Spell* spell = chooseSpell();
    // Set whether or not a spell was found, so a turn makes one attempt and the next step goes on
    // to the word.
    playedSpell = true;
    after(spell ? pauseOf(Setting::ComputerAfterSpellSeconds) : 1, [this] { step(); });
    if (spell) spell->cast();
    // Sent even when nothing was cast: it says that this stage is over.
    queue().send(SocketQueue::EventCode::AISpell, {}, false);
  }

  Spell* chooseSpell() {
    std::vector<Spell*> spells = player().spells();
    for (Spell* spell : spells) {
      // A forced spell that is not held, or is already cast, stays on order for a later turn; the
      // order is cleared only when it is met.
      if (spell->typeId != m()->_forceSpell || spell->casted) continue;
      m()->_forceSpell = 0;
      return spell;
    }
    std::erase_if(spells, [](Spell* spell) { return !computerMayCast(*spell); });
    RandomHelpers::Shuffle(spells);
    return spells.empty() ? nullptr : spells.front();
  }

  void gotAIWord(const MoveFinder::PossibleMove* found) {
    // Serialized at once, because the found move is good only during this call. An empty list
    // means a pass, while an unset `move` means that no search has answered yet.
    move = found ? found->serialize() : std::vector<int>();
    queue().send(SocketQueue::EventCode::AIWord, *move, false);
    layTiles();
  }

  void layTiles() {
    if (!PlayWords) {
      after(lookAgain, [this] { layTiles(); });
      return;
    }
    // All of them: what lies elsewhere than the move says goes back into the rack.
    std::vector<Tile*> tiles = player().tilesInHand();
    _myTiles.assign(tiles.begin(), tiles.end());
    layNextTile();
  }

  void layNextTile() {
    using enum Turn::EndTurnReason;
    if (_myTiles.empty()) return m()->sendEndTurn(move->empty() ? OutOfTime : Submission);
    Tile& tile = *_myTiles.front();
    _myTiles.pop_front();
    GameBoardCell* cell = destination(tile);
    // A tile stays if it has left the hand, lies on its cell already, or has no cell and sits in a
    // slot. Such tiles take 0.01 seconds instead of 1: with three of seven to move, the pauses add
    // up to 3.04 seconds.
    bool stays = !tile.inHand() || (cell ? tile.cell() == cell : tile.slot() != nullptr);
    // Set before the exits below, so that each of them still leads on to the next tile and at last
    // to the end of the turn.
    after(stays ? perUnmovedTile : perTile, [this] { layNextTile(); });
    if (stays) return;
    if (!cell) return m()->toRack(tile, true);
    // Only an unplayed tile can be here, as destination() refuses cells with a played one. It must
    // make room before the new tile is laid.
    if (cell->tile()) m()->toRack(*cell->tile(), true);
    TileMediator::Displace(tile, *cell);
    queue().sendTileMove(tile);
    tile.flyHome();
  }

  // None: the tile belongs in the rack.
  GameBoardCell* destination(const Tile& tile) const {
    GameBoardCell* cell = nullptr;
    // Reads tile, column and row in threes; the bound leaves out an incomplete triple at the end,
    // so 7 numbers are read as two.
    for (size_t i = 0; i + 2 < move->size(); i += 3) {
      const int* triple = &(*move)[i];
      if (triple[0] == tile.id())
        cell = node().need<GameBoardManager>().gameBoard().getCell(triple[1], triple[2]);
    }
    // A cell that has meanwhile received a played tile counts as none, which sends the tile back
    // to the rack.
    return cell && !cell->hasPlayedTile() ? cell : nullptr;
  }

  std::deque<Tile*> _myTiles;  // still to be laid or put back
};

void AITurnManager::describe(Class<AITurnManager>& c) {
  c.states<StateIdle, StatePreTurn, StateTurn, StatePostTurn>();
  c.global("ThinkingTime", &ThinkingTime).global("AllowStrongSpells", &AllowStrongSpells);
  c.global("SuckForGames", &SuckForGames).global("AIPoints", &AIPoints);
  c.global("StartTurns", &StartTurns).global("PlayWords", &PlayWords);
  c.operation("forceWord", &AITurnManager::forceWord)
      .operation("forceSpell", &AITurnManager::forceSpell);
}

void AITurnManager::create() {
  TurnManager::create();
  // Read once for each match: at 2, this match and the next look for bad moves.
  _suck = SuckForGames > 0;
  if (_suck) --SuckForGames.get();
}

void AITurnManager::forceWord(const std::string& word, int startCol, int startRow,
                              bool horizontal) {
  _forceWord = {word, startCol, startRow, horizontal};
}

void AITurnManager::begin() { toState<StatePreTurn>(); }

void AITurnManager::endTurn(Turn::EndTurnReason reason, int64_t endTime,
                            const Placements* placements, bool syncing) {
  // Outside the running turn the call has no effect.
  if (!state<StateTurn>()) return;
  // Must come first, as the words it returns are part of the end parameters.
  auto words = layMove(*_turn, reason, placements);
  _turn->sentEndParameters(reason, endTime, std::move(words), syncing, AIPoints);
  finish();
}

void AITurnManager::turnEnded() {
  constexpr float beforeEmote = 1.5f;
  // A turn that ended while syncing gets neither an emote nor a refill from here.
  if (_turn->endedSyncing()) return;
  if (_turn->points() > SettingHelpers::settingInt(Setting::GoodMovePoints) && feelsLikeAnEmote())
    after(beforeEmote, [] { showEmote("positive"); });
  refillRack(_turn->player());
}

void AITurnManager::flagSpellPlayed() {
  // Outside StateTurn this is dropped without a trace, so the state must be entered before a
  // turn's progress is restored.
  if (auto* running = state<StateTurn>()) running->playedSpell = true;
}

void AITurnManager::setWord(std::vector<int> move) {
  if (auto* running = state<StateTurn>()) running->move = std::move(move);
}
