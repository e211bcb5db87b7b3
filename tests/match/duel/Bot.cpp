/*
 * Plays a match by touches and calls, one small decision per slice of time, and writes the state
 * of the table down as lines of text. `act` tries its options in a fixed order and stops at the
 * first that is due: a running drag, a question, a new drag, a shuffle, a spell, a word. The slice
 * is kept in `_seconds`, which gives `every(n)` a chance of `_seconds / n`, so the habits do not
 * depend on the length of a step. The views name things by id, so that two devices can be compared
 * line by line.
 */
#include "match/duel/Bot.h"

#include <cmath>
#include <sstream>

#include "core/root/Context.h"
#include "data/tables/TypeSelect.h"
#include "match/board/GameBoardManager.h"
#include "match/board/Loot.h"
#include "match/board/Tile.h"
#include "match/board/TileMediator.h"
#include "match/board/TileSlot.h"
#include "match/computer/AIMove.h"
#include "match/events/SocketQueue.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/LocalTurnManager.h"
#include "match/turns/RoundManager.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "match_screen/board/SharedTile.h"
#include "match_screen/touch/PlayTouchManager.h"
#include "match_screen/touch/SharedSelectMultipleTiles.h"
#include "spells/cards/SharedBestOfBoth.h"
#include "spells/cards/SharedSpell.h"
#include "spells/casting/SpellSlot.h"
#include "spells/dialogs/ModalPickALetter.h"
#include "support/Stage.h"

static Player& botsPlayer() { return Context::Get<LocalPlayerManager>()->lowerPlayer(); }
static GameBoard& theBoard() { return Context::Get<GameBoardManager>()->gameBoard(); }

static bool mayMove() {
  auto turn = Context::Get<LocalTurnManager>();
  return turn->isMyTurn() && !turn->restrictTileMovement();
}

void Bot::act(float seconds) {
  _seconds = seconds;
  // A press needs its lift, so a running drag takes the whole step. With steps of 0.1 seconds it
  // ends with a chance of 0.1 / 0.5, one in five, at the place the pointer was moved to last.
  if (_isDragging) {
    _stage.moveTo(anywhereOnTheTable());
    _isDragging = !every(0.5f);
    if (!_isDragging) _stage.lift();
    return;
  }
  if (answerSpell()) return;
  if (every(6)) return drag();
  if (every(10)) return Context::Get<HumanInterfaceManager>()->tapShuffle();
  // Drags and shuffles stand above this check and so happen in the opponent's turn too.
  if (!mayMove()) return;

  plan(*Context::Get<MatchState>()->currentTurn());
  if (every(8)) return castSpell();
  if (Context::Get<LocalTurnManager>()->timeLeft() < _playAt && every(0.5f)) layWord();
}

void Bot::plan(const Turn& turn) {
  // The address only tells turns apart: the first step of a turn goes on, later ones return here.
  if (std::exchange(_planned, &turn) == &turn) return;
  double timeLeft = Context::Get<LocalTurnManager>()->timeLeft();
  int mood = _random.whole(0, 12);
  // With 0 the clock would have to fall below zero, so the bot lays no word in time; 1 waits for
  // the last second. Otherwise the word is due within 12 seconds: with 60 left and a draw of 5,
  // once fewer than 55 are left.
  _playAt = mood == 0 ? 0 : mood == 1 ? 1 : timeLeft - _random.real(0, 12);
  drawSpell();
}

// A cell, a tile or a card, of either player.
Vector Bot::anywhereOnTheTable() {
  if (_random.whole(0, 3) == 0) return Stage::pixel(anyOf(theBoard().cells())->origin());
  std::vector<Node*> views;
  for (auto* tile : Scene::All<SharedTile>()) views.push_back(&tile->node());
  for (auto* card : Scene::All<SharedSpell>()) views.push_back(&card->node());
  return Stage::pixel(anyOf(views)->worldPosition());
}

void Bot::drag() {
  auto tiles = botsPlayer().tilesInHand();
  Tile* tile = tiles.empty() ? nullptr : anyOf(tiles);
  if (!tile || !tile->visual) return;
  _stage.press(Stage::pixel(tile->visual->node().worldPosition()));
  _isDragging = true;
}

// True means that a dialog or a cast has taken this step, even if the bot only waited.
bool Bot::answerSpell() {
  if (auto dialogs = MonoModal::OpenModals(); !dialogs.empty()) {
    auto* letters = dynamic_cast<ModalPickALetter*>(dialogs.back().get());
    letters ? letters->picked(*TypeSelect::Select("letter_tiles")->random())
            : dialogs.back()->close();
    return true;
  }
  if (!botsPlayer().isCasting()) return false;
  if (auto* question = Scene::First<SharedBestOfBoth>()) {
    if (every(3)) _random.whole(0, 3) ? question->tapSwitch() : question->tapKeep();
  } else if (auto* several = Scene::First<SharedSelectMultipleTiles>(); several && every(3)) {
    several->tapDone();
  } else {
    // Also reached while several tiles are being chosen and Done is not yet due, so random taps do
    // the choosing.
    _stage.tap(anywhereOnTheTable());
  }
  return true;
}

// As when a card that is out of stock is replaced, but any card at all. One that was cast stays.
void Bot::drawSpell() {
  // The random slot is only a fallback. The last slot with an unused card wins, and the draw
  // stands only when there is none.
  int slot = _random.whole(0, int(botsPlayer().spellSlots().size()));
  for (const SpellSlot* open : botsPlayer().spellSlots())
    if (open->spell && !open->spell->wasUsed()) slot = open->id();
  int type = anyOf(TypeSelect::Select("spells")->toList())->id();
  RoomValue::List card{botsPlayer().playerId(), slot, type, true, int(Spell::DrawReason::Default)};
  Context::Get<SocketQueue>()->send(SocketQueue::EventCode::GiveSpell, card, true);
}

void Bot::castSpell() {
  std::vector<Spell*> cards;
  for (SpellSlot* slot : botsPlayer().spellSlots())
    if (slot->spell && !slot->spell->casted) cards.push_back(slot->spell);
  if (!cards.empty()) anyOf(cards)->cast();
}

void Bot::layWord() {
  auto put = [](Tile& tile, auto* holder) {
    if (!holder || holder->tile()) return;
    TileMediator::PlaceTileIn(tile, holder);
    Context::Get<SocketQueue>()->sendTileMove(tile);
    tile.flyHome();
  };
  AIMove::Make(botsPlayer(), 4, later(this, [this, put](const MoveFinder::PossibleMove* move) {
                 // Without a move `_playAt` drops to 0, so the bot lets the turn run out. The
                 // state may have changed before the answer is here, so the conditions are checked
                 // again; if one fails, `_playAt` stays and `act` can try once more.
                 if (!move) _playAt = 0;
                 if (!move || !mayMove() || _isDragging || botsPlayer().isCasting()) return;
                 // Tiles laid earlier go back to the hand first: `put` skips a taken cell, and one
                 // of them may lie where the new word goes.
                 for (Tile* tile : botsPlayer().tilesInHand())
                   if (tile->cell()) put(*tile, tile->findASlot());
                 for (Tile* tile : botsPlayer().tilesInHand())
                   if (auto to = move->tileDestination(tile->id()))
                     put(*tile, theBoard().getCell((*to)[0], (*to)[1]));
                 Context::Get<HumanInterfaceManager>()->tapEndTurn();
               }));
}

// --- What both devices have to agree on ---

static std::string viewLine(const auto&... parts) {
  std::ostringstream text;
  ((text << parts << ' '), ...);
  return text.str();
}

static List viewOfTable(bool withPlacesInHand) {
  List lines{viewLine("turns last", Context::Get<RoundManager>()->baseTurnDuration())};
  for (GameBoardCell* cell : theBoard().cells()) {
    int loot = cell->loot() ? int(cell->loot()->lootType()) : -1;
    lines.push_back(viewLine("cell", cell->id(), "special", int(cell->special()), "loot", loot,
                             "trap", cell->isTrapped(), "blocked", cell->blocked()));
  }
  for (Player* player : Context::Get<LocalPlayerManager>()->players()) {
    // Players go by id, since each device has its own player as the lower one.
    std::string whose = "player " + std::to_string(player->playerId());
    lines.push_back(viewLine(whose, "points", player->points(), "slots", player->tileSlots().size(),
                             "words", player->playedWords().size(), "loot", player->loot().size()));
    for (Tile* tile : player->tiles()) {
      // A played tile always tells its place, one in hand only when asked.
      auto place = withPlacesInHand || tile->played()
                       ? viewLine(int(tile->holderType()), int(tile->holderId()))
                       : "";
      lines.push_back(viewLine(whose, "tile", tile->id(), tile->text(), tile->value(), "state",
                               int(tile->tileState()), "locked", tile->turnsLockedRemaining(), "in",
                               place));
    }
    for (Spell* spell : player->spells()) {
      lines.push_back(viewLine(whose, "spell", spell->id(), "type", spell->typeId, "cast",
                               spell->casted, "locked", spell->lockedForTurns, "in",
                               spell->slot ? spell->slot->id() : -1));
    }
  }
  return lines;
}

List viewOfEndedTurn(const Turn& turn) {
  List lines = viewOfTable(false);
  lines.push_back(
      viewLine("from", turn.startTime(), "to", turn.endtime(), "reason", int(turn.reason())));
  return lines;
}

List viewOfRunningTurn(double endsAt) {
  List lines = viewOfTable(true);
  // Whole seconds, because a stream prints only six significant digits of a double by default, and
  // because small differences between two clocks then mostly vanish.
  lines.push_back(viewLine("ends at", std::llround(endsAt)));
  return lines;
}
