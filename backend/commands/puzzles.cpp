// Puzzles: tokens become pieces, all pieces a reward, and what is left of an old puzzle its scrap.
#include <algorithm>

#include "backend/Commands.h"
#include "backend/events/Events.h"
#include "backend/people/Club.h"
#include "backend/store/Ledger.h"
#include "base/Currency.h"
#include "base/Random.h"

namespace backend {
namespace {
// A completed puzzle earns the club this many points times the streak, and the streak stops
// counting at the second number, so one puzzle brings at most 50.
constexpr int ClubPointsOfAPuzzle = 10, LongestPuzzleStreak = 5;

// One event joined with the collection it is played for. Running builds it for the event of this
// moment, while scrapPieces builds it for ended ones, so no method here may assume that the event
// still runs.
struct Puzzle {
  static std::optional<Puzzle> Running(Call& call) {
    auto event = LiveEvent::Current(call.world.tables, LiveEvent::Puzzle, call.now);
    if (!event) return {};
    return Puzzle{call, *event, call.world.tables.row("collections", event->subtype)};
  }
  int pieces() const { return int(collection.whole("piece_count")); }
  // The key is collection, index and event. With "Scrap" each event has its own pieces: collection
  // 7, piece 2, event 31 gives "7|2|31". Otherwise the last part is 0, "7|2|0", and pieces carry
  // over to the next event of that collection.
  Row& piece(int index) const {
    const int64_t eventKey = collection["event_roll_over"] == "Scrap" ? event.id : 0;
    const std::string key = std::to_string(event.subtype) + "|" + std::to_string(index) + "|";
    return call.mine("collection_pieces", key + std::to_string(eventKey));
  }
  std::vector<int> missing() const {
    std::vector<int> indices;
    for (int index = 0; index < pieces(); ++index)
      if (piece(index).whole("amount") <= 0) indices.push_back(index);
    return indices;
  }

  Call& call;
  LiveEvent event;
  TableRow collection;
};

// Left to chance, nine pieces would take 25 tokens. So only one in four brings any piece, the
// others a missing one.
int convertToken(Call& call) {
  auto puzzle = Puzzle::Running(call);
  // The order matters: without a running puzzle the token is not charged.
  if (!puzzle || !Ledger(call).charge(Ledger::Amount("currencies", Currency::PuzzlePieces, 1)))
    return Refused;
  Random& chance = Random::App();
  const std::vector<int> missing = puzzle->missing();
  // A full puzzle still takes tokens and yields duplicates. Testing for it first also keeps the
  // draw below from picking out of an empty list.
  const bool any = missing.empty() || chance.whole(0, 4) == 0;
  const int choice = chance.whole(0, any ? puzzle->pieces() : int(missing.size()));
  // Maps a draw among the gaps back to a piece. With 3, 5 and 8 missing, a choice of 1 means piece
  // 5.
  const int index = any ? choice : missing[size_t(choice)];
  puzzle->piece(index).add("amount", 1);
  call.reply.set("itemIndex", index);
  return Done;
}

// Answers the points that the player's club gets.
int64_t creditClub(Call& call, const Puzzle& puzzle, int64_t streak) {
  auto club = Club::Of(call);
  if (!club) return 0;
  Row& record = club->record();
  // The club's count belongs to one event; the first completion in another event starts again from
  // 0.
  const int64_t before =
      record.whole("puzzle_event") == puzzle.event.id ? record.whole("puzzle_completed_count") : 0;
  call.rows.show(
      record.set("puzzle_event", puzzle.event.id).set("puzzle_completed_count", before + 1));
  club->log(Club::Entry::Puzzle,
            {{"user", call.user},
             {"puzzle", call.world.tables.inAllLanguages(puzzle.collection["name"])}});
  // The count and the log entry above stay even when no club board runs; just the points need one.
  auto week = LiveEvent::Current(call.world.tables, LiveEvent::ClubBoard, call.now);
  if (!week) return 0;
  // A streak of 3 gives 30 points, one of 7 gives 50.
  const int64_t points = ClubPointsOfAPuzzle * std::min<int64_t>(streak, LongestPuzzleStreak);
  EventJoin::AddPoints(call.world, week->id, club->id(), points);
  return points;
}

// Each puzzle pays once, and only with all its pieces. `today` is the event that runs now.
bool complete(const Puzzle& puzzle, int64_t today) {
  Call& call = puzzle.call;
  Row& record = call.mine("collections", std::to_string(puzzle.event.subtype));
  // An event that is yet to come belongs to a former schedule, or to a clock that was wrong.
  const int64_t last = record.whole("last_completion_event");
  // The record is shared by all events of the collection, so a later completion closes the earlier
  // ones too. For event 20 with 22 running, a last completion of 20 to 22 means paid, while 19 or
  // 30 does not.
  const bool isPaid = last >= puzzle.event.id && last <= std::max(today, puzzle.event.id);
  if (isPaid || !puzzle.missing().empty()) return false;
  record.add("completions", 1).set("last_completion_event", puzzle.event.id);

  Row& personal = call.mine("personal");
  // The streak grows only if the puzzle completed last was that of the event just before this one;
  // otherwise it restarts at 1.
  const bool inARow = personal.whole("puzzle_event") == puzzle.event.previousId();
  personal.set("puzzle_streak", inARow ? personal.whole("puzzle_streak") + 1 : 1)
      .set("puzzle_event", puzzle.event.id);
  Ledger ledger(call);
  ledger.count("puzzle_count");
  for (const Value& token : ledger.grant(puzzle.collection["payout"]))
    call.reply.edit("paid").editList().push_back(token);  // several may have ended
  return true;
}

int completePuzzle(Call& call) {
  auto puzzle = Puzzle::Running(call);
  if (!puzzle || puzzle->event.subtype != call.whole("collectionType") ||
      !complete(*puzzle, puzzle->event.id))
    return Refused;
  // Read after complete(), which has already counted this puzzle into the streak. Puzzles
  // completed late through scrapPieces bring the club nothing.
  const int64_t streak = call.mine("personal").whole("puzzle_streak");
  call.reply.set("clubPoints", creditClub(call, *puzzle, streak));
  return Done;
}

int claimPuzzleGroup(Call& call) {
  const int64_t id = call.whole("collectionGroupType");
  const TableRow group = call.world.tables.row("collection_groups", id);
  Row& own = call.mine("collection_groups", std::to_string(id));
  if (group.whole("active") != 1 || own.whole("claimed")) return Refused;
  // One completion at any time is enough for each collection, so the group may be finished over
  // many events.
  for (auto [key, collection] : call.world.tables.rows("collections"))
    if (collection.whole("collection_group") == id &&
        !call.mine("collections", key).whole("completions"))
      return Refused;
  own.set("claimed", 1);
  Ledger(call).grant(group["payout"]);
  return Done;
}

int scrapPieces(Call& call) {
  auto puzzle = Puzzle::Running(call);
  if (!puzzle) return Refused;
  // What he had completed is his, though he has not come to claim it.
  for (const Row* piece : call.rows.all(player(call.user), "collection_pieces")) {
    // This pass must come before the removal below, since complete() needs the pieces still in
    // place. It runs once for each piece row of an event, and the completion mark makes the
    // repeats harmless.
    const auto ended = LiveEvent::Find(call.world.tables, piece->whole("event_id"));
    if (ended && ended->id != puzzle->event.id)
      complete({call, *ended, call.world.tables.row("collections", ended->subtype)},
               puzzle->event.id);
  }
  int code = Refused;  // his other device has exchanged them
  for (Row* piece : call.rows.all(player(call.user), "collection_pieces")) {
    const TableRow collection =
        call.world.tables.row("collections", piece->whole("collection_type"));
    if (collection["event_roll_over"] != "Scrap" || piece->whole("event_id") == puzzle->event.id)
      continue;
    // Each copy pays by itself: an amount of 3 grants the scrap value three times. Completing a
    // puzzle does not use up its pieces, so those are scrapped as well.
    for (int64_t copy = 0; copy < piece->whole("amount"); ++copy)
      Ledger(call).grant(collection["scrap_value"]);
    call.rows.remove(*piece);
    code = Done;
  }
  return code;
}

const Commands puzzleCommands{
    {"CollectionConvert", {whole("collectionConversionType", 1, 1)}, convertToken},
    {"CollectionComplete", {whole("collectionType", 1)}, completePuzzle},
    {"CollectionGroupClaim", {whole("collectionGroupType", 1)}, claimPuzzleGroup},
    {"CollectionItemScrap",
     {whole("eventType", LiveEvent::Puzzle, LiveEvent::Puzzle)},
     scrapPieces},
};
}  // namespace
}  // namespace backend
