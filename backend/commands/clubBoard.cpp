// The board that a club fills together, its members' tiles, and the best clubs of all time.
#include <algorithm>
#include <ranges>

#include "backend/Commands.h"
#include "backend/World.h"
#include "backend/club_board/SharedBoard.h"
#include "backend/events/Standings.h"
#include "backend/people/Club.h"
#include "backend/store/Ledger.h"
#include "base/Currency.h"

namespace backend {
namespace {
int64_t clubOfCaller(Call& call) { return call.mine("users").whole("alliance"); }
int64_t clubHandMaximum(Call& call) {
  return call.world.tables.setting("club_hand_max").toLong().value_or(0);
}

// --- The board ---

// What changes when any member plays.
void showClubPlay(Call& call) {
  const Owner club{"alliance", clubOfCaller(call)};
  call.rows.show(call.rows.row(club, "alliances"));
  call.rows.show(call.rows.row(club, "stats", "event_score"));
  call.rows.showAll(club, "event_stats");
  Club::Of(call)->members();  // as they are now
  call.rows.showAll(club, "members");
  for (const Row* member : call.rows.all(club, "event_stats"))
    call.rows.show(call.rows.row(player(member->whole("userid")), "users"));
}

Map clubRank(Call& call, const SharedBoard& board) {
  const Standings standings(call.world, *LiveEvent::Find(call.world.tables, board.event));
  const int64_t score = standings.scoreOf(board.club);
  return {{"score", score}, {"rank", standings.rankOf(score)}};
}

// A new member is asked to draw a whole hand before anything else, so the first one is free.
void welcomeToClubBoard(Call& call) {
  if (call.mine("personal").whole("club_welcomed")) return;
  call.mine("personal").set("club_welcomed", 1);
  Ledger(call).grant(Ledger::Amount("currencies", Currency::ClubTiles, clubHandMaximum(call)));
}

int clubInfo(Call& call) {
  const auto board = SharedBoard::Current(call, clubOfCaller(call));
  if (!board) return Refused;
  welcomeToClubBoard(call);
  // The answer that told of the welcome may have been lost.
  call.rows.show(call.rows.purse(player(call.user), Currency::ClubTiles));
  showClubPlay(call);
  call.rows.show(call.rows.row({"alliance", board->club}, "personal"));
  call.reply.set("rank", clubRank(call, *board));
  return Done;
}

int eventAllianceContributions(Call& call) {
  if (!clubOfCaller(call)) return Refused;
  showClubPlay(call);
  return Done;
}

int clubBoardSync(Call& call) {
  const auto current = SharedBoard::Current(call, clubOfCaller(call));
  if (!current) return Refused;
  const int64_t wanted = call.whole("boardId");
  const auto board = wanted ? SharedBoard::Find(call, current->club, wanted) : current;
  if (!board) return Refused;
  if (board->number == current->number)
    call.mine("personal")
        .set("club_board_seen", board->number)
        .set("club_event_seen", board->event)
        .set("club_board_club", board->club);
  showClubPlay(call);
  call.reply = {{"board", board->number},           {"board_type", board->type},
                {"cleared", int(board->cleared())}, {"tiles", board->tiles()},
                {"board_stats", board->stats()},    {"user_stats", board->statsOf(call.user)},
                {"rank", clubRank(call, *current)}};
  return Done;
}

bool takeClubTile(Call& call, const Value& letterId) {
  if (!letterId.isNumber()) return false;
  Row& letters = call.mine("letter_tiles", letterId.toText().value_or(""));
  return letters.add("amount", -1).whole("amount") >= 0;
}

// Of all that the app says about its word only the new tiles count.
int clubWordSubmit(Call& call) {
  auto board = SharedBoard::Current(call, clubOfCaller(call));
  if (!board || board->number != call.mine("personal").whole("club_board_seen")) return Refused;
  Crossword::Tiles laid;
  for (const Value& tile : call["tiles"].list()) {
    if (tile["state"] != "new") continue;
    const Crossword::Place place{tile["col"].toInt().value_or(-1),
                                 tile["row"].toInt().value_or(-1)};
    if (!takeClubTile(call, tile["id"]) || !laid.emplace(place, *tile["id"].toInt()).second)
      return Refused;
  }
  const auto score = board->play(call.user, laid);
  if (!score) return Refused;

  Ledger ledger(call);
  ledger.count("club_words");
  ledger.count("club_points", score->points);
  call.mine("personal").set("club_inspire_credit", 0);
  showClubPlay(call);
  const List coins = Ledger::Amount("currencies", Currency::Coins, score->points);
  call.reply = {{"word", score->word},
                {"points", score->points},
                {"pointsOrigional", score->plain},
                {"pointsMulti", score->withLength},
                {"lengthBonus", score->lengthBonuses},
                {"rank", clubRank(call, *board)},
                {"payout", ledger.grant(coins)}};
  if (score->firstPlay) call.reply.set("firstPlay", 1);
  return Done;
}

// --- The hand ---

// By the weights of the letters, but a hand always keeps room for two vowels and for two
// consonants.
int clubTileConvert(Call& call) {
  int64_t held[2] = {};  // consonants, vowels
  for (const Row* row : call.rows.all(player(call.user), "letter_tiles")) {
    const TableRow letter = call.world.tables.row("letter_tiles", row->whole("type"));
    held[letter["vowel"] == 1] += row->whole("amount");
  }
  Ledger ledger(call);
  if (held[0] + held[1] >= clubHandMaximum(call) ||
      !ledger.charge(Ledger::Amount("currencies", Currency::ClubTiles, 1)))
    return Refused;

  List where;
  for (int kind : {0, 1})
    if (held[kind] >= clubHandMaximum(call) - 2) where.push_back(List{"vowel", "=", 1 - kind});
  ledger.grant(Ledger::Amount("letter_tiles", ledger.draw("letter_tiles", "weight", where), 1));
  ledger.count("club_tiles_converted");
  return Done;
}

int64_t surplusOfHand(Call& call) {
  int64_t surplus = -clubHandMaximum(call);
  for (const Row* row : call.rows.all(player(call.user), "letter_tiles"))
    surplus += row->whole("amount");
  return surplus;
}

// Who holds too many is asked by each of his devices, and answers only one of them.
int clubTileDiscard(Call& call) {
  const List& letterIds = call["clubTileIds"].list();
  const bool isSurplus = call.form["surplus"].text() == "1";
  if (isSurplus && int64_t(letterIds.size()) > surplusOfHand(call)) return Refused;
  auto take = [&](const Value& id) { return takeClubTile(call, id); };
  return !letterIds.empty() && std::ranges::all_of(letterIds, take) ? Done : Refused;
}

int clubInspireUnlock(Call& call) {
  if (call.mine("personal").whole("club_inspire_credit")) return Refused;
  if (!Ledger(call).charge(call.world.tables.setting("hint_cost"))) return Refused;
  call.mine("personal").set("club_inspire_credit", 1);
  return Done;
}

// --- All time ---

int clubLeaders(Call& call) {
  constexpr size_t shown = 25;
  List leaders;
  for (const auto& entry : call.world.leaders.clubs().entries() | std::views::take(shown)) {
    const Owner club{"alliance", entry.who};
    call.rows.show(call.rows.row(club, "alliances"));
    call.rows.showAll(club, "trophies");
    leaders.push_back(Map{{"objectid", entry.who}, {"rank", leaders.size() + 1}});
  }
  call.reply.set("leaders", leaders);
  return Done;
}

const Commands clubBoard{
    {"ClubInfo", {}, clubInfo, Command::Look},
    {"EventAllianceContributions", {}, eventAllianceContributions, Command::Look},
    {"ClubBoardSync", {whole("boardId", 0)}, clubBoardSync, Command::Look},
    {"ClubWordSubmit", {json("tiles", 20000)}, clubWordSubmit},
    {"ClubTileConvert", {}, clubTileConvert},
    {"ClubTileDiscard", {json("clubTileIds", 4000)}, clubTileDiscard},
    {"ClubInspireUnlock", {}, clubInspireUnlock},
    {"ClubLeaders", {}, clubLeaders},
};
}  // namespace
}  // namespace backend
