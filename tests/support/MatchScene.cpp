/*
 * Runs matches in the real app, alone or against a rival, who is a second room client in the same
 * process with no app of its own. connectRival() gets the rival's session and hooks the client
 * into the app's frames, so waiting for the app moves the rival too. playRival() and visitRival()
 * then bring both into one room. Moves are flat lists of three numbers per tile (index in the
 * player's tiles, column, row) that go from bestMove() to layTiles() for the side on turn, or to
 * rivalPlacements() as bytes for the rival.
 */
#include "support/MatchScene.h"

#include <algorithm>

#include "core/helpers/SettingHelpers.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "match/board/GameBoardManager.h"
#include "match/board/Loot.h"
#include "match/board/Tile.h"
#include "match/board/TileMediator.h"
#include "match/board/TileSlot.h"
#include "match/computer/AIMove.h"
#include "match/flow/PlayState.h"
#include "match/rooms/RoomConnectionManager.h"
#include "match/rooms/RoomMatchMaker.h"
#include "match/turns/LocalTurnManager.h"
#include "match/turns/TurnTimeManager.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "server/start/Config.h"
#include "server/transport/ServerTime.h"
#include "spells/casting/SpellSlot.h"

int MatchScene::now() { return int(ServerTime::Now()); }

std::string MatchScene::everything() {
  std::ostringstream all;
  all << "round " << get<RoundManager>().currentRound() << "." << get<RoundManager>().currentTurn();
  for (const Player* player : get<LocalPlayerManager>().players()) {
    all << "\n" << player->points() << " points, " << player->loot().size() << " finds:";
    for (const std::string& word : player->playedWords()) all << " " << word;
    // State and holder type pick a character by their number: an E worth 1, with state 1, holder
    // type 0 and holder 12, reads "E1p-12".
    for (const Tile* tile : player->tiles())
      all << " " << tile->text() << tile->value() << "hpd"[int(tile->tileState())]
          << "-sc"[int(tile->holderType())] << int(tile->holderId());
    for (const Spell* spell : player->spells())
      all << " spell" << spell->typeId << (spell->casted ? "*" : "@")
          << (spell->slot ? spell->slot->id() : -1);
    all << ", slots " << player->tileSlots().size() << "+" << player->spellSlots().size();
  }
  all << "\n";
  for (const GameBoardCell* cell : get<GameBoardManager>().gameBoard().cells())
    all << int(cell->special()) << (cell->loot() ? "L" : "") << (cell->isTrapped() ? "T" : "")
        << (cell->blocked() ? "B" : "");
  return all.str();
}

// Spends up to the given seconds in coarse frames of 0.1, then leaves the rest, and the failure if
// it never holds, to await().
void MatchScene::until(const std::function<bool()>& done, float seconds,
                       std::source_location caller) {
  for (; seconds > 0 && !done(); seconds -= 0.1f) game.frame(1, 0.1f);
  game.await(done, 0, caller);
}

void MatchScene::awaitTurn(int round, int turn) {
  SCOPED_TRACE("waiting for turn " + std::to_string(round) + "." + std::to_string(turn));
  until([=] {
    return Context::Get<MatchState>() && get<MatchState>().currentTurnActive() &&
           get<RoundManager>().isRound(round, turn);
  });
  game.frame(3);
}

// Goes in whole seconds and so rounds up: 2.5 left and 1 beyond make 3.5, which takes four steps.
void MatchScene::runOutClock(float beyond) {
  for (double left = get<TurnTimeManager>().timeLeft() + beyond; left > 0; --left)
    game.pass(1);  // sockets stay alive
}

// Moves the clocks in one jump, without a frame of the app in between. The backend takes its step
// first, still at the old time.
void MatchScene::sleep(double seconds) {
  game.backend.step();
  Clock::App().utc += seconds;
  Clock::App().real += seconds;
}

void MatchScene::enterPlay() {
  Game::reloadScene("contextPlay");
  game.frame(2);
}

void MatchScene::playAlone() {
  game.start();
  enterPlay();
  awaitTurn(1, 1);
}

void MatchScene::connectRival() {
  game.start(0, "second");
  // Copied before the app starts again below, which signs in the player in place of this user.
  std::string user = Game::Me->id(), secret = OstrandAuthorityServer::Singleton().auth;
  _rivalsSession = {user, secret};
  game.start();
  _rival = RoomClient::Make({"ws://127.0.0.1:9/rooms",
                             SettingHelpers::settingString(Setting::RoomApplication),
                             Config::FullVersion(), user, secret});
  _rival->onEvent.listen(nullptr, [this](const RoomEvent& event) { _heard.push_back(event); });
  _rival->onOperationResponse.listen(nullptr, [this](int operation, int) {
    // After a lost connection the rival signs in again and returns to the room it knew.
    if (operation == RoomOperation::Authenticate && !_room.empty()) _rival->rejoinRoom(_room);
    // Outside a room the old name is kept, as the return above needs it.
    if (!_rival->currentRoom()) return;
    _room = _rival->currentRoom()->name;
    _heard.clear();  // all of it comes again
  });
  serveRival();
  game.frame(10);
}

Client MatchScene::rivalsClient() {
  Client client = game.backend.client();
  client.user = std::stoll(_rivalsSession.first);
  client.token = _rivalsSession.second;
  return client;
}

// Connects again whenever the connection is gone, for as long as rivalStays is set.
void MatchScene::serveRival() {
  _served = App::EachFrame(FrameStage::Net).add([this] {
    if (rivalStays && !_rival->connected()) _rival->connect("us");
    _rival->service();
  });
}

void MatchScene::playRival() {
  connectRival();
  for (const char* type : {"1", "2"}) game.give("spells", type, {{"amount", 3}});
  enterPlay();
  // The player has to be in a room before the rival looks for one to join.
  game.await([] { return get<RoomConnectionManager>().actors(); });
  _rival->joinRandom("skillLobby", "C0 BETWEEN 1 AND 1", 2);
  game.await([&] { return _rival->currentRoom(); });
  dealToRival();
  awaitTurn(1, 1);
}

// Nothing deals to the rival, so its slots and tiles are announced by hand: slot 0 gets the E,
// slot 6 the S.
void MatchScene::dealToRival() {
  rivalSends(Code::GiveTileSlots, Ints{_rivalNumber, 7});
  for (int slot = 0; slot < 7; ++slot)
    rivalSends(Code::GiveTile, Ints{_rivalNumber, slot, "ERATINS"[slot], 1});
  rivalSends(Code::GiveSpellSlots, Ints{_rivalNumber, 3});
}

// The other way round from playRival(): the rival opens the room, and so is number 1, and the
// player enters it by name. The name has to be set before the play scene loads.
void MatchScene::visitRival() {
  connectRival();
  _rivalNumber = 1;
  _rival->createRoom("challenge", RoomMatchMaker::DefaultRoomOptions(), RoomClient::DefaultLobby,
                     true);
  game.frame(5);
  PlayState::RoomName = "challenge";
  PlayState::IsChallenge = true;
  enterPlay();
  game.await([] { return get<LocalPlayerManager>().playersAssigned(); });
}

void MatchScene::restartApp(double secondsLater, const std::string& device) {
  game.start(secondsLater, device);
  // The rival's client outlives the restart, but its place in the frames has to be set up again.
  if (_rival) serveRival();
  enterPlay();
  until([] { return Context::Get<MatchState>() && get<HumanInterfaceManager>().scoreboard(); });
  game.frame(3);
}

// Waits for the answer over several frames. An empty optional means that none has come yet, an
// empty list that there is no move.
MatchScene::Ints MatchScene::bestMove(Player& player) {
  std::optional<Ints> found;
  AIMove::Suggest(
      player, MoveFinder::MoveType::AbsoluteBest,
      [&](const MoveFinder::PossibleMove* move) { found = move ? move->serialize() : Ints(); });
  game.await([&] { return found.has_value(); });
  return *found;
}

// {3, 7, 8, 0, 8, 8} lays tile 3 at column 7, row 8 and tile 0 at column 8, row 8. Each tile is
// announced through the socket queue as a touch would not do here.
void MatchScene::layTiles(const Ints& move) {
  for (size_t i = 0; i < move.size(); i += 3) {
    Tile& tile = *mover().tiles().at(size_t(move[i]));
    TileMediator::Displace(tile,
                           *get<GameBoardManager>().gameBoard().getCell(move[i + 1], move[i + 2]));
    get<SocketQueue>().sendTileMove(tile);
    tile.flyHome();
  }
}

int MatchScene::playBestMove() {
  layTiles(bestMove(mover()));
  // Read while the words are still only placed, before the turn ends.
  int points = get<TurnValidation>().placedWords().points();
  get<HumanInterfaceManager>().tapEndTurn();
  EXPECT_TRUE(get<LocalTurnManager>().restrictTileMovement()) << everything();
  return points;
}

void MatchScene::rivalRaises(uint8_t code, const RoomValue& data) {
  _rival->raiseEvent(code, data, RoomClient::Receivers::All);
}

// Wraps the content as the app expects it: a running number under 0, the sender under 1, the
// content under 2. A claimedSender of 0 stands for the rival; another number lets the rival speak
// in someone else's name.
void MatchScene::rivalSends(Code code, RoomValue content, int claimedSender) {
  auto sender = uint8_t(claimedSender ? claimedSender : _rivalNumber);
  rivalRaises(uint8_t(code), RoomValue::Map{{0, _nextId++}, {1, sender}, {2, std::move(content)}});
}

// For rival 2, the move {3, 7, 8} and a cell with id 112 give 2, 3, 2, 112, 255. The first byte is
// the player, the last one ends the list, and three bytes stand for each tile.
MatchScene::Bytes MatchScene::rivalPlacements(const Ints& move) {
  Bytes bytes{uint8_t(_rivalNumber)};
  for (size_t i = 0; i < move.size(); i += 3)
    for (int byte :
         {move[i], 2, get<GameBoardManager>().gameBoard().getCell(move[i + 1], move[i + 2])->id()})
      bytes.push_back(uint8_t(byte));
  bytes.push_back(255);
  return bytes;
}

void MatchScene::rivalPlays() {
  // The move is sought in the app's own picture of the rival, which must be up to date.
  Ints move = bestMove(them());
  auto& rounds = get<RoundManager>();
  rivalSends(Code::EndTurn,
             Mixed{rounds.currentRound(), rounds.currentTurn(), 0, now(), rivalPlacements(move)});
  for (size_t i = 0; i < move.size(); i += 3) {
    // No frame has run since the turn was sent, so the app still shows the tiles as they were.
    // Each one laid is replaced in its slot, or in slot 0 if it has none; the letter changes with
    // the running number.
    const TileSlot* slot = them().tiles()[size_t(move[i])]->slot();
    rivalSends(Code::GiveTile,
               Ints{_rivalNumber, slot ? slot->id() : 0, "ERATINS"[_nextId % 7], 1});
  }
}

void MatchScene::rivalLeaves() {
  // Must come first, or the next frame would connect the rival again.
  rivalStays = false;
  _rival->disconnect();
}

// Events go to all receivers, the rival included, so its own are left out. The count starts anew
// when an operation is answered in a room.
int MatchScene::heard(Code code) const {
  return int(std::ranges::count_if(_heard, [&](const RoomEvent& event) {
    return event.code == uint8_t(code) && event.sender != _rivalNumber;
  }));
}

bool MatchScene::logged(std::string_view part) const {
  return std::ranges::any_of(game.log(),
                             [&](const std::string& line) { return line.find(part) != line.npos; });
}
