/*
 * Plays a match between the real app and a peer that exists only as a room connection, so that
 * spells can be tried from both sides. In host the app is player 1, the peer sends prepared
 * messages, and what its connection hears is kept on a tape. In watch the roles change: the peer
 * replays player 1's part of such a tape while the app plays player 2. Afterwards state gives a
 * text to compare between the devices, and expectAtRest checks what the screen shows.
 */
#include "spells/SpellMatch.h"

#include <cmath>
#include <cstdlib>
#include <sstream>

#include "core/helpers/SettingHelpers.h"
#include "core/root/Context.h"
#include "data/tables/TypeSelect.h"
#include "engine/draw/Sprite.h"
#include "engine/ui/SpriteRenderer.h"
#include "match/board/GameBoardManager.h"
#include "match/board/LetterBagManager.h"
#include "match/board/Loot.h"
#include "match/board/TileMediator.h"
#include "match/board/TileSlot.h"
#include "match/flow/PlayState.h"
#include "match/players/LocalPlayerManager.h"
#include "match/rooms/RoomConnectionManager.h"
#include "match/turns/LocalTurnManager.h"
#include "match/turns/RoundManager.h"
#include "match_screen/assembly/HumanInterfaceManager.h"
#include "match_screen/board/SharedGameBoardLoot.h"
#include "match_screen/board/SharedTile.h"
#include "match_screen/board/SharedTileSlot.h"
#include "server/start/Config.h"
#include "server/transport/ServerTime.h"
#include "spells/cards/SharedSpell.h"
#include "spells/cards/SharedSpellSlot.h"
#include "spells/casting/SpellManager.h"
#include "spells/casting/SpellSlot.h"

namespace {
using RoomCode = SocketQueue::EventCode;
const std::vector<std::string> opponentsCards{"Scatter", "LockOppTilesFor", "SpellCopy"};

void lay(Tile& tile, int cellId) {
  TileMediator::PlaceTileIn(tile, &SpellMatch::board().getCell(cellId));
  Context::Get<SocketQueue>()->sendTileMove(tile);
  tile.flyHome();
}

bool liesAt(const Node& view, Vector place) {
  Vector off = view.worldPosition() - place;
  return std::abs(off.x) < 0.05f && std::abs(off.y) < 0.05f;
}
}  // namespace

void SpellMatch::connectPeer() {
  Client user = backend.player("Peer of " + _device);
  _peer = RoomClient::Make({"ws://127.0.0.1:9/rooms",
                            SettingHelpers::settingString(Setting::RoomApplication),
                            Config::FullVersion(), std::to_string(user.user), user.token});
  _peer->setMemberProperty("a", std::to_string(user.user));
  // Listening starts before connecting, so the tape misses nothing. The peer's own events come
  // back to it as well, since peerSends addresses everyone.
  _peer->onEvent.listen(nullptr, [this](const RoomEvent& event) { _tape.push_back(event); });
  // The connection moves on only when serviced, so without this the await below would not see it
  // connected. The subscription is a member so that rejoin can end it.
  _peerServiced = App::EachFrame(FrameStage::Net).add([this] { _peer->service(); });
  _peer->connect(Game::Me->socketRegion());
  await([&] { return _peer->connected(); });
  frame(5);
}

// The room's name is built from the device just as in seatApp; the two strings must stay equal for
// app and peer to meet.
void SpellMatch::seatPeer() {
  connectPeer();
  _peer->createRoom("room of " + _device, {.emptyLife = 300000}, RoomClient::DefaultLobby, true);
  await([&] { return _peer->currentRoom() != nullptr; });
}

// Announces the peer's rack to the app: first the number of slots, then a tile for each, then
// three spell slots. HELPING gives 7 slots, with H in slot 0 and G in slot 6.
void SpellMatch::dealToPeer(const std::string& letters) {
  peerSends(RoomCode::GiveTileSlots, RoomValue::Ints{_peerId, int(letters.size())});
  for (int slot = 0; char letter : letters) {
    const auto type =
        TypeSelect::Select("letter_tiles")->where("letter", "=", std::string(1, letter))->first();
    // The letter travels as its character code, 72 for H, and its points come from the game's own
    // table.
    peerSends(RoomCode::GiveTile, RoomValue::Ints{_peerId, slot++, letter, type->getInt("value")});
  }
  peerSends(RoomCode::GiveSpellSlots, RoomValue::Ints{_peerId, 3});
}

void SpellMatch::seatApp() {
  PlayState::RoomName = "room of " + _device;
  Game::reloadScene("contextPlay");
  await([] {
    auto connection = Context::Get<RoomConnectionManager>();
    return connection && connection->actors();
  });
}

void SpellMatch::host(const std::vector<std::string>& cards) {
  start();
  // Stock and selection are set before seatApp loads the scene in which the cards are dealt.
  for (const std::string& effect : cards) {
    give("spells", std::to_string(TypeOf(effect)), {{"amount", 2}});
    SpellManager::ForceSelection(TypeOf(effect));
  }
  seatApp();
  // CATSRUN fills the rack. Once CAT is laid, D, O and G take the place of those letters, which
  // leaves DOGSRUN for round 2.
  Context::Get<LetterBagManager>()->rigBag(1, "CATSRUN DOG");
  seatPeer();
  dealToPeer("HELPING");

  awaitMyTurn();
  for (int slot = 0; const std::string& effect : opponentsCards)
    peerSends(RoomCode::GiveSpell, RoomValue::List{2, slot++, TypeOf(effect), false, 0});
  for (int cellId = 39; char letter : {'C', 'A', 'T'}) lay(tile(caster(), letter), cellId++);
  Context::Get<HumanInterfaceManager>()->tapEndTurn();
  peerPasses();
  awaitMyTurn();
  // The turn stays open after this, so a test can cast while a tile lies on the board that is not
  // yet played.
  lay(tile(caster(), 'D'), LaidD);
  run(4);
}

// The tape must not be this object's own: the new peer appends to _tape while the loop below
// reads, which would invalidate its iterators. Pass a copy.
void SpellMatch::watch(const Tape& tape) {
  _device = "second";
  _peerId = 1;
  _peer = nullptr;
  start(0, _device);
  for (const std::string& effect : opponentsCards) SpellManager::ForceSelection(TypeOf(effect));
  // The peer enters before the app, as it is player 1 now; host does it the other way round.
  seatPeer();
  seatApp();
  Context::Get<LetterBagManager>()->rigBag(2, "HELPING");
  await([] { return Context::Get<MatchState>()->started(); });

  for (const RoomEvent& event : tape) {
    auto code = RoomCode(event.code);
    RoomValue content = event.data[SocketQueue::Content];
    if (event.code >= RoomNotice::First) continue;
    // The app plays player 2 itself, so that player's events are not sent again. Only the end of a
    // turn is acted out, at the same point of the tape.
    if (event.sender == 2) {
      if (code == RoomCode::EndTurn) endMyTurn();
      continue;
    }
    while (code == RoomCode::StartGame && opponent().tiles().empty()) frame(1, 0.1f);
    // These two messages carry a server time, StartGame in field 0 and EndTurn in field 3, where
    // peerPasses puts it too. The recorded one belongs to the earlier match, so the present time
    // replaces it.
    if (code == RoomCode::StartGame || code == RoomCode::EndTurn) {
      RoomValue::List fields = *content.as<RoomValue::List>();
      fields[code == RoomCode::StartGame ? 0 : 3] = int(ServerTime::Now());
      content = fields;
    }
    peerSends(code, content);
    frame();
    if (code == RoomCode::StartGame) run(1);  // the app deals its cards
  }
  await([] {
    return Context::Get<RoundManager>()->isRound(2, 1) &&
           Context::Get<MatchState>()->currentTurnActive();
  });
}

void SpellMatch::rejoin() {
  // From here on the peer is no longer serviced, so it does not answer the app that comes back.
  _peerServiced.end();
  start(1, _device);
  Game::reloadScene("contextPlay");
  await([] {
    auto screen = Context::Get<HumanInterfaceManager>();
    return screen && screen->scoreboard();
  });
}

void SpellMatch::peerSends(RoomCode code, RoomValue content) {
  RoomValue::Map envelope{{SocketQueue::Id, ++_lastEventId},
                          {SocketQueue::Sender, uint8_t(_peerId)},
                          {SocketQueue::Content, std::move(content)}};
  _peer->raiseEvent(uint8_t(code), envelope, RoomClient::Receivers::All);
}

void SpellMatch::peerPasses() {
  auto rounds = Context::Get<RoundManager>();
  await([&] {
    return rounds->currentTurn() == _peerId && Context::Get<MatchState>()->currentTurnActive();
  });
  peerSends(RoomCode::EndTurn,
            RoomValue::List{rounds->currentRound(), _peerId, int(Turn::EndTurnReason::OutOfTime),
                            int(ServerTime::Now()), RoomValue()});
}

void SpellMatch::awaitMyTurn() {
  await([] { return Context::Get<LocalTurnManager>()->isMyTurn(); });
}

void SpellMatch::endMyTurn() {
  awaitMyTurn();
  Context::Get<LocalTurnManager>()->forceOutOfTime();
  // Without this wait a following awaitMyTurn could return at once for the turn that was just
  // ended.
  await([] { return !Context::Get<LocalTurnManager>()->isMyTurn(); });
}

void SpellMatch::drag(const Spell& card) {
  // Frames separate the press, the movement and the lift, so the game meets them as stages of one
  // drag rather than all at once.
  press(pixel(card.visual->node().worldPosition()));
  frame();
  moveTo(pixel({0, -4}));
  moveTo(pixel({0, -1}));
  frame();
  lift();
  frame();
}

void SpellMatch::pick(const Tile& tile) { pickAt(tile.visual->node().worldPosition()); }
void SpellMatch::pick(const Spell& card) { pickAt(card.visual->node().worldPosition()); }
void SpellMatch::pickCell(int id) { pickAt(board().getCell(id).origin()); }

void SpellMatch::pickAt(Vector place) {
  tap(pixel(place));
  frame(2);
}

int SpellMatch::TypeOf(const std::string& effect) {
  return TypeSelect::Select("spells")->where("impact", "=", effect)->first()->id();
}

Player& SpellMatch::playerWith(int id) { return Context::Get<LocalPlayerManager>()->getPlayer(id); }
Spell& SpellMatch::card(size_t slot) { return *caster().spellSlots().at(slot)->spell; }
GameBoard& SpellMatch::board() { return Context::Get<GameBoardManager>()->gameBoard(); }

// Tiles on the board count too, discarded ones do not. Of two equal letters the first in the
// player's list is returned; a missing one throws, so there is no null to check for.
Tile& SpellMatch::tile(const Player& owner, char letter) {
  for (Tile* tile : owner.tiles())
    if (tile->letter() == letter && !tile->discarded()) return *tile;
  throw std::runtime_error(std::string("No tile ") + letter);
}

std::string SpellMatch::rack(const Player& owner) {
  std::string letters;
  for (TileSlot* slot : owner.tileSlots()) letters += slot->tile() ? slot->tile()->text() : ".";
  return letters;
}

std::vector<int> SpellMatch::values(const Player& owner) {
  std::vector<int> values;
  for (Tile* tile : owner.tilesInHand()) values.push_back(tile->value());
  return values;
}

void SpellMatch::look(const std::string& name) {
  if (std::getenv("PICTURES")) picture("spell_" + name + ".png");
}

std::string SpellMatch::state() {
  std::ostringstream out;
  // Players are listed by id, not by who is local, so both devices write them in the same order.
  for (const Player* player : {&caster(), &opponent()}) {
    out << rack(*player) << ' ' << player->points() << " points\n";
    for (Tile* t : player->tiles())
      out << t->text() << t->value() << " state " << int(t->tileState()) << " in "
          << int(t->holderType()) << '/' << int(t->holderId()) << " locked "
          << t->turnsLockedRemaining() << '\n';
    for (Spell* s : player->spells())
      out << "spell " << s->typeId << " in " << (s->slot ? s->slot->id() : -1) << " cast "
          << s->casted << " free " << s->freebie << " locked " << s->lockedForTurns << '\n';
  }
  // A blocked cell of special 4 with loot of type 2 reads 4bl2; after column 8 a new line begins.
  for (GameBoardCell* c : board().cells())
    out << int(c->special()) << (c->blocked() ? "b" : "") << (c->isTrapped() ? "t" : "")
        << (c->loot() ? "l" + std::to_string(int(c->loot()->lootType())) : "")
        << (c->col() == 8 ? '\n' : ' ');
  out << Context::Get<RoundManager>()->baseTurnDuration() << " s, "
      << Context::Get<SpellManager>()->castedCount;
  return out.str();
}

void SpellMatch::expectAtRest() {
  for (const Player* player : {&caster(), &opponent()}) {
    EXPECT_FALSE(player->isCasting());
    for (Tile* tile : player->tiles()) {
      SCOPED_TRACE("tile " + tile->text());
      Node& view = tile->visual->node();
      EXPECT_EQ(view.shown(), !tile->discarded());
      if (tile->discarded()) continue;
      const GameBoardCell* cell = tile->cell();
      // A tile on the board belongs at its cell, any other in its rack slot, so a tile that is not
      // discarded must have one of the two.
      const Vector home = cell ? cell->origin() : tile->slot()->visual->node().worldPosition();
      EXPECT_TRUE(liesAt(view, home));
      EXPECT_NEAR(view.scale().x, 1, 0.01);
      // Tiles in hand show their letter only to the player who controls them, played ones to both.
      EXPECT_EQ(tile->visual->revealed(), tile->played() || player->isLocallyControlled());
    }
    for (Spell* spell : player->spells()) {
      SCOPED_TRACE("card " + std::to_string(spell->typeId));
      Node& view = spell->visual->node();
      EXPECT_EQ(view.shown(), spell->slot != nullptr);
      if (!spell->slot) continue;
      EXPECT_TRUE(liesAt(view, spell->slot->visual->node().toWorld({0, 0.2f})));
      bool faceUp = view.find("flipper")->forward().z < 0;
      // One's own cards face up until cast, then down; the other player's face down until cast,
      // then up. The inequality covers all four cases.
      EXPECT_EQ(faceUp, player->isLocallyControlled() != spell->casted);
    }
  }
  // In the order of GameBoardCell::Special.
  static constexpr const char* faces[] = {"cell_none",          "cell_start",
                                          "cell_double_letter", "cell_triple_letter",
                                          "cell_double_word",   "cell_triple_word"};
  for (GameBoardCell* cell : board().cells()) {
    Node& view = cell->visual->transform();
    EXPECT_NEAR(view.scale().x, 1, 0.01);
    EXPECT_EQ(view.need<SpriteRenderer>().sprite()->name, faces[int(cell->special())]);
    EXPECT_TRUE(!cell->loot() || cell->loot()->visual) << "hidden things are seen";
  }
  for (const char* view : {"sharedPickATile", "sharedSelectMultipleTiles", "sharedSpellQuickInfo",
                           "sharedSpellPlayed", "sharedBestOfBoth", "modalPickALetter", "handTray",
                           "extraTime", "crunchTime", "spellMover", "trap"})
    EXPECT_FALSE(Scene::Find(view)) << view;
}
