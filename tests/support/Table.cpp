/*
 * Plays a match through the same touches as a player: tiles and cells are turned into points of
 * the screen, and drags between those points do the rest. Whatever drags also runs frames, so the
 * turn or the whole match may end in the middle of a move, and the longer methods ask for the turn
 * manager again. Moves come either from a word that the test spells or from the computer's own
 * search.
 */
#include "support/Table.h"

#include <algorithm>

#include "core/root/Context.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeSelect.h"
#include "match/board/GameBoardManager.h"
#include "match/board/TileSlot.h"
#include "match/computer/AIMove.h"
#include "match/flow/PlayState.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/LocalTurnManager.h"
#include "match_screen/board/SharedTile.h"
#include "match_screen/board/SharedTileSlot.h"

void Table::begin(int64_t name) {
  _game.enter();
  PlayState::LocalMultiplayerSettings = LocalMultiplayerSettings(
      *Game::Me, true, OstrandAuthorityServer::Singleton().get<User>(name), false);
  Game::reloadScene("contextPlay");
  awaitMyTurn();
}

void Table::awaitMyTurn() {
  // An empty slot does not count as still, so the wait also lasts until the rack is full.
  auto liesStill = [](const TileSlot* slot) {
    const Tile* tile = slot->tile();
    return tile && tile->visual &&
           distance(tile->visual->node().centre(), slot->visual->node().centre()) < 0.01f;
  };
  _game.await(
      [&] {
        // There is no turn manager until the match scene has loaded.
        auto turns = Context::Get<LocalTurnManager>();
        return turns && turns->isMyTurn() && std::ranges::all_of(me().tileSlots(), liesStill);
      },
      120);
}

Player& Table::me() const { return Context::Get<LocalPlayerManager>()->lowerPlayer(); }
Player& Table::them() const { return me().opponent(); }
Tile& Table::inSlot(int slot) const { return *me().tileSlots().at(size_t(slot))->tile(); }

GameBoardCell& Table::cell(int col, int row) const {
  return *Context::Get<GameBoardManager>()->gameBoard().getCell(col, row);
}

// A dot stands for an empty slot, so with one letter to a tile the position in this string is the
// number of the slot. lay() relies on that.
std::string Table::Rack(const Player& player) {
  std::string letters;
  for (const TileSlot* slot : player.tileSlots())
    letters += slot->tile() ? slot->tile()->text() : ".";
  return letters;
}

// Each of the first slots must hold a tile, one for each letter, since inSlot() follows the
// pointer unasked.
void Table::hold(const std::string& letters) {
  auto types = TypeSelect::Select("letter_tiles")->where("language", "=", "1");
  for (size_t i = 0; i < letters.size(); ++i)
    inSlot(int(i)).changeLetter(types->where("letter", "=", letters.substr(i, 1))->first()->id());
}

Vector Table::At(const Tile& tile) { return Stage::pixel(tile.visual->node().centre()); }
Vector Table::At(const GameBoardCell& cell) { return Stage::pixel(cell.origin()); }
Vector Table::At(const TileSlot& slot) { return Stage::pixel(slot.visual->node().centre()); }

void Table::carry(Vector from, Vector to) {
  _game.press(from);
  // The stop halfway gives the app a drag of several frames instead of one jump.
  for (float share : {0.5f, 1.0f}) _game.moveTo(mix(from, to, share));
}

void Table::drag(Vector from, Vector to) {
  carry(from, to);
  _game.lift();
  _game.run(0.6f);
}

// Rows count upwards, so a word that goes down has falling rows: four letters from row 4 end in
// row 1. The rack is read anew for each letter, as the drag before has emptied a slot. A cell that
// is taken is passed over whatever letter it holds.
void Table::lay(const std::string& word, int col, int row, Direction direction) {
  for (char letter : word) {
    if (!cell(col, row).tile()) {
      const size_t slot = Rack(me()).find(letter);
      if (slot == std::string::npos) throw std::runtime_error(Rack(me()) + " cannot spell " + word);
      drag(At(inSlot(int(slot))), At(cell(col, row)));
    }
    direction == Across ? ++col : --row;
  }
}

bool Table::layBestMove() {
  // Shared with the callback, which may still come after this method has stopped waiting because
  // the match is over. No value means that the search goes on; an empty list means that it found
  // no move.
  auto found = std::make_shared<std::optional<std::vector<int>>>();
  AIMove::Suggest(me(), MoveFinder::MoveType::AbsoluteBest, [found](const auto* move) {
    *found = move ? move->serialize() : std::vector<int>();
  });
  _game.await([&] { return found->has_value() || !Context::Get<LocalTurnManager>(); });
  const std::vector<int> steps = found->value_or(std::vector<int>());  // tile, column, row
  // Three numbers make a step: 2, 7, 5 drags the player's tile 2 to column 7 of row 5.
  for (auto step = steps.begin(); step != steps.end() && Context::Get<LocalTurnManager>();
       step += 3)
    drag(At(*me().tiles()[size_t(step[0])]), At(cell(step[1], step[2])));
  return !steps.empty();
}

void Table::submit() { _game.touch("submitArea/submit"); }

bool Table::IsMyTurn() {
  auto turns = Context::Get<LocalTurnManager>();
  return turns && turns->isMyTurn() && !turns->restrictTileMovement();
}

void Table::playToTheEnd() {
  for (;;) {
    // The results are asked for first, since the match may have ended during the other player's
    // turn.
    _game.goOnUntil([] { return Scene::Find("sharedPostGame") || IsMyTurn(); });
    if (Scene::Find("sharedPostGame")) return;
    _game.goOnFor(6);  // the tiles come to rest, and a tutor has his say
    if (layBestMove()) submit();
    _game.goOnUntil([] { return !IsMyTurn(); });
  }
}
