/*
 * Drives a club board in tests from two sides: the running app, through touches and scene lookups,
 * and the backend, through commands and rows. The constructor starts the app, has the first member
 * found a club and joins the player to it; the board and hand methods need a live board, which
 * open() waits for. Tiles, a map from cell to letter number, is the common currency: Word() and
 * anyWord() make one, put() lays it in the app, play() grants and submits it for another member,
 * and onServer() and inApp() report the board in the same form for comparison.
 */
#include "support/ClubRoom.h"

#include "backend/events/Events.h"
#include "base/Random.h"
#include "club_board/board/ClubBoard.h"
#include "club_board/board/ClubBoardCell.h"
#include "club_board/board/ClubBoardFactory.h"
#include "club_board/board/ClubBoardManager.h"
#include "club_board/board/ClubMediator.h"
#include "club_board/views/SharedClubBoardCell.h"
#include "club_board/views/SharedClubTile.h"
#include "core/root/Context.h"
#include "engine/scene/Scene.h"
#include "main_screen/arrival/MainQueue.h"
#include "match/words/TurnValidation.h"
#include "server/commands/ServerBase.h"
#include "support/Lobby.h"

// Capitals only: 'A' is 1, 'C' is 3, 'Z' is 26. put() and anyWord() go the other way with 'A' + id
// - 1.
static int clubLetterId(char letter) { return letter - 'A' + 1; }

ClubRoom::ClubRoom(RealGame& game) : _game(game) {
  Lobby::SettleIn(game);
  _clubId = _members.emplace_back(game, "Ines").found("Paper Boats");
  member().connect();
  // The player joins through the app's own command, not as a Neighbour, so the app itself gets the
  // answer.
  ServerBase::AllianceJoin(std::stoi(_clubId), "");
  game.run(0.2f);
}

// Creates members up to the index asked for: with only Ines there, member(2) makes Member1 and
// Member2. Each joins the club before it connects. References handed out earlier stay valid
// because a deque does not move its elements when it grows at the end.
Neighbour& ClubRoom::member(size_t index) {
  while (_members.size() <= index) {
    Neighbour& joined = _members.emplace_back(_game, "Member" + std::to_string(_members.size()));
    joined.send("AllianceJoin", {{"allianceId", _clubId}, {"passcode", ""}});
    joined.connect();
  }
  return _members[index];
}

void ClubRoom::seasoned() {
  _game.give("achievements", "31",
             {{"claimed", 1}});  // for the first word: it would pay tile tokens
  _game.give("stats", "club_tiles_converted", {{"c", 7}});
  _game.give("stats", "club_words", {{"c", 1}});
}

// Can be called before or after the main screen has been entered. The queue must be complete
// before the button is touched.
void ClubRoom::open() {
  if (!Context::Get<MainQueue>()) _game.enter();
  _game.await([] { return Context::Get<MainQueue>() && Context::Get<MainQueue>()->completed(); });
  _game.touch("sharedMainNavigator/buttonClub");
  _game.await("sharedPanelClub/StateClub");
  // The panel's state can be reached before its board is ready, so this waits for the board and
  // its factory separately.
  _game.await(
      [&] { return board().built() && !board().node().need<ClubBoardFactory>().working(); });
  _game.run(1.1f);
}

void ClubRoom::settle() {
  // Lets what was just set off begin first; otherwise the conditions below could hold before any
  // of it has started.
  _game.run(0.1f);
  _game.await([&] {
    return Context::Get<ClubBoardManager>()->inputActive() &&
           !board().node().need<ClubBoardFactory>().working();
  });
  _game.run(0.2f);
}

// --- Looking ---

ClubBoard& ClubRoom::board() const { return *ClubBoardManager::Board(); }

// The position in hand() is also the slot's index, since hand() writes one character per slot: in
// "C.AT" the A is in slot 2. Of equal letters the first is taken. The letter must be in the hand,
// or find() gives npos, which is no slot.
ClubTile& ClubRoom::inHand(char letter) const {
  return *board().slots->slots.at(hand().find(letter)).tile;
}

std::string ClubRoom::hand() const {
  std::string letters;
  for (const ClubTileSlot& slot : board().slots->slots)
    letters += slot.full() ? slot.tile->letter : ".";
  return letters;
}

Vector ClubRoom::pixelOf(int col, int row) const {
  return Stage::pixel(board().getCell(col, row)->sharedCell->node().worldPosition());
}
Vector ClubRoom::pixelOf(std::string_view path) const {
  return Stage::pixel(_game.node(path).worldPosition());
}

// Asks as the first member, not as the player, so the answer does not pass through the app under
// test.
ClubRoom::Tiles ClubRoom::onServer() {
  Tiles tiles;
  const Map reply = member().send("ClubBoardSync", {{"boardId", "0"}});
  for (const Value& tile : reply["tiles"].list())
    tiles[{*tile["col"].toInt(), *tile["row"].toInt()}] = *tile["letter"].toInt();
  return tiles;
}

// Sums the amounts, not the rows: two of letter 1 and one of letter 5 make 3. A missing row or
// amount counts as 0.
int ClubRoom::handOnServer(int64_t user) {
  int count = 0;
  for (int letter = 1; letter <= 26; ++letter) {
    const Map row = _game.backend.row(user, "letter_tiles", std::to_string(letter));
    count += row["amount"].toInt().value_or(0);
  }
  return count;
}

ClubRoom::Tiles ClubRoom::inApp() const {
  Tiles tiles;
  for (const ClubTile* tile : board().tilesBoard)
    tiles[{tile->cell->col, tile->cell->row}] = tile->letterId;
  return tiles;
}

// --- The player ---

void ClubRoom::hold(std::string_view letters) {
  // The row is read anew for each letter because give() is passed the new total; "AA" therefore
  // raises the amount by two.
  for (char letter : letters) {
    const std::string key = std::to_string(clubLetterId(letter));
    _game.give(
        "letter_tiles", key,
        {{"amount",
          _game.backend.row(_game.me(), "letter_tiles", key)["amount"].toInt().value_or(0) + 1}});
  }
}

void ClubRoom::drag(Vector from, Vector to) {
  _game.press(from);
  _game.moveTo(from + Vector{0, 16});
  _game.moveTo(to);
  // Holds the tile over its target for some frames before letting go, so that the app sees it
  // there.
  _game.run(0.25f);
  _game.lift();
  _game.run(0.2f);
}

void ClubRoom::dragTile(char letter, Vector to) {
  drag(Stage::pixel(inHand(letter).sharedTile->node().worldPosition()), to);
}

// A word laid down runs towards lower rows: "CAT" from row 6 takes rows 6, 5 and 4. Tile and cell
// positions are looked up again for each letter, since a drag can shift both.
void ClubRoom::lay(std::string_view letters, int col, int row, bool down) {
  for (int i = 0; i < int(letters.size()); ++i)
    if (letters[size_t(i)] != '.')
      dragTile(letters[size_t(i)], down ? pixelOf(col, row - i) : pixelOf(col + i, row));
}

void ClubRoom::put(const Tiles& tiles) {
  for (auto [place, id] : tiles) {
    const char letter = char('A' + id - 1);
    if (hand().find(letter) == std::string::npos) hold({&letter, 1});
    // A granted letter reaches the hand only when the app has taken it in, and inHand() needs it
    // there.
    _game.await([&] { return hand().find(letter) != std::string::npos; });
    ClubMediator::AssignTileToCell(inHand(letter), *board().getCell(place.col, place.row),
                                   TileAnimation::Normal, 0);
  }
}

// --- The others ---

ClubRoom::Tiles ClubRoom::Word(std::string_view letters, int col, int row, bool down) {
  // "C.T" down from column 2, row 5 gives {2, 5} = 3 and {2, 3} = 20; the dot uses up row 4
  // without a tile.
  Tiles tiles;
  for (int i = 0; i < int(letters.size()); ++i)
    if (letters[size_t(i)] != '.')
      tiles[{down ? col : col + i, down ? row - i : row}] = clubLetterId(letters[size_t(i)]);
  return tiles;
}

void ClubRoom::grant(int64_t user, const Tiles& tiles) {
  _game.backend.change([&](backend::Rows& rows) {
    for (auto [place, letter] : tiles)
      rows.row(backend::player(user), "letter_tiles", std::to_string(letter)).add("amount", 1);
  });
}

Map ClubRoom::submit(Neighbour& who, const Tiles& tiles) {
  List told;
  for (auto [place, letter] : tiles)
    told.push_back(Map{{"id", letter}, {"col", place.col}, {"row", place.row}, {"state", "new"}});
  who.send("ClubBoardSync", {{"boardId", "0"}});
  // The tiles travel as JSON text inside one field, not as a nested list.
  const Map reply = who.send("ClubWordSubmit", {{"tiles", Json::Write(told)}});
  if (reply["code"] == 1)
    who.tell({{"c", "p2p"},
              {"cmd", "CU"},
              {"to", std::to_string(_game.me())},
              {"word", reply["word"]},
              {"points", *reply["points"].toText()}});
  return reply;
}

Map ClubRoom::play(Neighbour& who, const Tiles& tiles) {
  grant(who.id(), tiles);
  return submit(who, tiles);
}

// Draws random words and places until the rules accept one, without a limit on the tries, so some
// word must fit beside the locked tiles. A club board event must be running, as its subtype
// selects the board.
ClubRoom::Tiles ClubRoom::anyWord(const Tiles& locked) {
  const backend::Tables& tables = _game.backend.world().tables;
  const auto event =
      backend::LiveEvent::Current(tables, backend::LiveEvent::ClubBoard, backend::World::Now());
  backend::Crossword rules(tables.row("gameboards_club", event->subtype).map(),
                           tables.rows("letter_tiles").map());
  rules.locked = locked;
  const auto& words = TurnValidation::Dictionary(TurnValidation::Dictionaries::AI);
  auto below = [](size_t count) { return Random::App().whole(0, int(count)); };
  for (;;) {
    const std::string& word = words[size_t(below(words.size()))];
    if (word.size() < 4 || word.size() > 7) continue;
    const auto through = locked.empty() ? rules.middleStart()
                                        : std::next(locked.begin(), below(locked.size()))->first;
    // The word must contain the letter of the chosen locked tile; npos becomes -1 here and is
    // skipped below. Only the letter's first occurrence is tried.
    const int at = locked.empty() ? 0 : int(word.find(char('A' + locked.at(through) - 1)));
    if (at < 0) continue;
    // Shifts the start so that the shared letter falls on the locked tile. For "BOAT" through an A
    // at column 5, row 3, the offset is 2: across starts at column 3, down starts at row 5.
    Tiles tiles = below(2) ? Word(word, through.col, through.row + at, true)
                           : Word(word, through.col - at, through.row);
    // Only new tiles may be submitted. Where the word crosses other locked letters, the judge
    // decides on what really stands there.
    std::erase_if(tiles, [&](const auto& tile) { return locked.contains(tile.first); });
    if (const auto play = rules.judge(tiles); play && play->longest >= 4) return tiles;
  }
}

// Plays at least one word, even on an empty board, and reads the server's board again after each.
// It ends when the server reports no tiles, which is how a cleared board shows.
void ClubRoom::fillBoard() {
  Tiles locked = onServer();
  do play(member(), anyWord(locked));
  while (!(locked = onServer()).empty());
}
