/*
 * Runs the coach as a state machine that is off, waiting for a turn or coaching one. During a
 * turn, laid tiles and taps on the end-turn button lead to advice on the current move, while a
 * separate timer leads to a search for a word to suggest. When the turn ends, _activeForGame
 * decides between waiting for the next one and switching off. GamesActive is shared by all matches
 * and goes down once per coached match.
 */
#include "spells/coach/SmartAssistant.h"

#include <algorithm>

#include "base/Clock.h"
#include "core/canvas/TransformExtensions.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/scene/Scene.h"
#include "match/board/GameBoardManager.h"
#include "match/board/Tile.h"
#include "match/board/TileMediator.h"
#include "match/computer/AIMove.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/LocalTurnManager.h"
#include "match/turns/TurnTimeManager.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "match_screen/banners/SharedPreRound.h"
#include "match_screen/banners/SharedPreTurn.h"
#include "match_screen/touch/PlayTouchManager.h"
#include "tutorial/speech/SharedTutorialDialog.h"

namespace {
using Cells = std::vector<const GameBoardCell*>;

bool isStart(const GameBoardCell* cell) { return cell->special() == GameBoardCell::Special::Start; }

bool standsAlone(const GameBoardCell* cell) {
  // Any neighbouring tile will do here, laid or played. The start cell is exempt because the first
  // letter has nothing to touch.
  return !isStart(cell) && std::ranges::none_of(cell->neighbors(), &GameBoardCell::tile);
}

bool inOneLine(const Cells& laid) {
  // A single tile passes. Cells at row 2 column 3, row 2 column 4 and row 3 column 4 share neither
  // a row nor a column, so they fail.
  return std::ranges::all_of(laid, [&](auto* cell) { return cell->row() == laid[0]->row(); }) ||
         std::ranges::all_of(laid, [&](auto* cell) { return cell->col() == laid[0]->col(); });
}

std::string adviceOnWords(const TurnValidation::WordCollection& words) {
  // Length comes first, so a lone letter is called too short rather than not a real word.
  if (words.primaryWord().length() <= 1) return localized("Your word must be 2 letters or more.");
  if (words.containInvalid())
    return localized("\"{0}\" is not a real word!", {words.invalidWords().front().text()});
  return localized("\"{0}\" is a great word\nTap submit.", {words.primaryWord().text()});
}

std::string adviceOnMove(const Node& context) {
  Cells laid;
  for (const Tile* tile : context.need<LocalPlayerManager>().lowerPlayer().tilesInHand())
    if (tile->cell()) laid.push_back(tile->cell());
  if (laid.empty()) return localized("Put letters on the board to make words.");
  if (!inOneLine(laid)) return localized("All letters must be placed in a single line.");
  const GameBoard::Cells& board = context.need<GameBoardManager>().gameBoard().cells();
  const bool onStart = std::ranges::any_of(laid, isStart);
  // Only the first word has to cover the start cell; one played tile anywhere lifts this rule.
  if (!onStart && std::ranges::none_of(board, &GameBoardCell::hasPlayedTile)) {
    if (auto start = std::ranges::find_if(board, isStart); start != board.end())
      (*start)->visual->popUp(0);
    return localized("The first word must go through the middle square.");
  }
  const std::string mustTouch = localized("Letters placed on the board must touch another letter.");
  if (std::ranges::any_of(laid, standsAlone)) return mustTouch;
  const auto& rules = context.need<TurnValidation>();
  // Letters that touch only each other pass the check above and are caught here. A word on the
  // start cell is let through, since there may be no played tile to join.
  if (!onStart && std::ranges::none_of(laid, &GameBoardCell::touchesPlayedTile))
    return localized("You must connect your word to letters already on the board.");
  if (!rules.validTilePlacement()) return mustTouch;  // there is a gap
  return adviceOnWords(rules.placedWords());
}
}  // namespace

struct SmartAssistant::StateWaiting : MonoState {
  void enter(const Map&) override;
};

class SmartAssistant::StateMyTurn : public MonoState {
  void enter(const Map&) override {
    TileMediator::OnTilePlacedInCellOrSlot->listen(this, [this](Tile&) {
      // Each placement restarts the six seconds: tiles laid at 0 and 4 seconds bring one message
      // at 10, not one at 6 in the middle of the word.
      _pause.cancel();
      _pause = Timer::After(this, 6, [this] { updateMessage(); });
    });
    Timer::After(this, 40, [this] { help(); });
    turns().onPostTurn.listen(this, [this] {
      if (machine<SmartAssistant>()->_activeForGame)
        toState<StateWaiting>();
      else
        toState<StateOff>();
    });
    node().need<HumanInterfaceManager>().onTapEndTurn.listen(
        this, [this] { nextFrame(later(this, [this] { updateMessage(); })); });
    after(bannerMayCome, [this] { begin(); });
  }

  void frame() override {
    const bool touches = node().need<PlayTouchManager>().currentTouch() != nullptr;
    // A finger on the screen holds this at zero, so it measures rest and not the age of the turn.
    _still = touches ? 0 : _still + Clock::App().frame;
  }

  void exit() override {
    if (_dialog) _dialog->clear();
  }

  static constexpr float bannerMayCome = 0.1f;

  // Not under the shade of the turn's banner.
  void begin() {
    if (Scene::First<SharedPreRound>() || Scene::First<SharedPreTurn>())
      return void(after(bannerMayCome, [this] { begin(); }));
    _dialog = Scene::First<SharedTutorialDialog>();
    // A dialog already on its way out cannot carry the turn's messages, so a new one takes its
    // place.
    if (!_dialog || _dialog->leaving()) _dialog = SharedTutorialDialog::Make();
    // It stays all turn: under dialogs.
    TransformExtensions::SetCanvasLayer(_dialog->node(), CanvasManager::Layer::UI);
    setMessage(localized("It's your turn.\nMake a word."));
    _dialog->disableTapMe();
  }

  LocalTurnManager& turns() const { return node().need<LocalTurnManager>(); }
  Player& me() const { return node().need<LocalPlayerManager>().lowerPlayer(); }
  bool moveIsMade() const { return turns().restrictTileMovement() || !turns().currentTurnActive(); }

  void setMessage(const std::string& text) {
    // Text that repeats the last message is not played again. Without a dialog the text is not
    // remembered either, so it can still be shown once there is one.
    if (_dialog && std::exchange(_prevMessage, text) != text)
      _dialog->play("1", text, ITutorialDialog::EndingMode::None, 0, {});
  }

  void updateMessage() {
    if (moveIsMade())
      setMessage(localized("Well Done!"));
    else
      setMessage(_hint.empty() ? adviceOnMove(node()) : _hint);
  }

  // His letters would go back to the rack. A good word may stay there for as long as he likes.
  bool isLaying() const {
    constexpr float pondering = 10;  // seconds
    const auto& rules = node().need<TurnValidation>();
    // An empty board gives false at once. Tiles that form no valid word count as being laid for 10
    // seconds after the last touch; at 12 seconds the coach may take them back.
    return !rules.getPlacedTiles().empty() &&
           (_still < pondering || (rules.validPlacement() && rules.placedWords().isValidMove()));
  }

  void help() {
    // Asks again every second until the player has stopped laying tiles.
    if (isLaying()) return void(after(1, [this] { help(); }));
    AIMove::Make(me(), 4, later(this, [this](const MoveFinder::PossibleMove* move) {
                   // The search answers later, so both conditions are tested again: the turn may
                   // be over, or new tiles may lie on the board that a hint would sweep away.
                   if (moveIsMade()) return;
                   if (isLaying()) return help();
                   if (move) return showHint(*move);
                   // Only the clock ends a turn without a word.
                   if (!node().need<TurnTimeManager>().timersActive()) turns().forceOutOfTime();
                 }));
  }

  void showHint(const MoveFinder::PossibleMove& move) {
    // Stored before the tiles are recalled, so that a later updateMessage repeats the hint instead
    // of asking for letters.
    _hint = localized("How about \"{0}\"?", {move.word});
    setMessage(_hint);
    node().need<GameBoardManager>().ghostWord(move.word, move.firstCell->col, move.firstCell->row,
                                              !move.isVertical, false);
    turns().recallTiles(false);
  }

  Ref<SharedTutorialDialog> _dialog;
  std::string _prevMessage, _hint;
  Timer _pause;      // since the last tile was moved
  float _still = 0;  // seconds since the last touch
};

void SmartAssistant::StateWaiting::enter(const Map&) {
  node().need<LocalTurnManager>().onPreTurn.listen(this, [this] { toState<StateMyTurn>(); });
}

void SmartAssistant::describe(Class<SmartAssistant>& c) {
  c.operation("runForTurn", &SmartAssistant::runForTurn)
      .operation("turnOff", &SmartAssistant::turnOff);
  c.operation("runForGame", &SmartAssistant::runForGame)
      .global("GamesActive", &SmartAssistant::GamesActive);
}

void SmartAssistant::start() {
  _activeForGame = GamesActive > 0;
  // An uncoached match returns before the listener below is added, and so leaves GamesActive
  // alone.
  if (!_activeForGame) return turnOff();
  toState<StateWaiting>();
  // A search may be called off before the match begins.
  node().need<LocalTurnManager>().onPreTurn.listen(this, [this] {
    // The flag limits the count to the first turn: GamesActive goes from 2 to 1 and later turns of
    // this match don't touch it.
    if (!std::exchange(_isCounted, true)) --*GamesActive;
  });
}

void SmartAssistant::runForTurn() {
  // Cleared even when the coach is already running, which makes the current or next turn its last.
  _activeForGame = false;
  if (!state<StateOff>()) return;
  // In a turn that has already begun, onPreTurn has passed and waiting for it would skip this
  // turn.
  if (node().need<LocalTurnManager>().isMyTurn())
    toState<StateMyTurn>();
  else
    toState<StateWaiting>();
}

void SmartAssistant::runForGame() {
  runForTurn();
  // Must follow runForTurn, which clears the flag.
  _activeForGame = true;
}

void SmartAssistant::turnOff() { toState<StateOff>(); }
