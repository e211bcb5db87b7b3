// The standings of live events, and the points, tiers and prizes of the daily tournament.
#include "backend/events/Tournament.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <set>

#include "backend/Commands.h"
#include "backend/events/Standings.h"
#include "backend/people/Inbox.h"
#include "base/Currency.h"
#include "base/Json.h"

namespace backend {
namespace {
// Bounds offset in EventLeaders; at that offset the reply names no previous event.
constexpr int64_t DaysOfHistory = 7;

std::optional<LiveEvent> todaysTournament(Call& call) {
  return LiveEvent::Current(call.world.tables, LiveEvent::Tournament, call.now);
}

std::vector<int64_t> friendIds(Call& call) {
  std::vector<int64_t> ids;
  for (const Row* row : call.rows.all(player(call.user), "friends"))
    if (row->text("state") == "Friend") ids.push_back(row->whole("userid"));
  return ids;
}

// --- Tiers ---

// Those with points, by their tier.
std::multimap<int64_t, int64_t> friendsByTier(Call& call, const Standings& standings) {
  // A multimap keeps several friends of one tier side by side, which tierReport reads back with
  // equal_range.
  std::multimap<int64_t, int64_t> friends;
  for (int64_t id : friendIds(call)) {
    if (!standings.scoreOf(id)) continue;
    friends.emplace(standings.tierOf(id), id);
    call.rows.show(call.rows.row(player(id), "users"));
  }
  return friends;
}

// Sorts the tiers around the player's score: those that hold it go to in, those entered above it
// to ahead, the rest to behind. Friends are looked up only on request, and then each tier has a
// list, even an empty one.
Map tierReport(Call& call, const LiveEvent& event, bool withFriends) {
  const Standings standings(call.world, event);
  const int64_t score = standings.scoreOf(call.user);
  const auto friends =
      withFriends ? friendsByTier(call, standings) : std::multimap<int64_t, int64_t>();
  List behind, in, ahead;
  for (const Standings::Tier& tier : standings.tiersFor(call.user)) {
    Map entry{{"id", tier.id}, {"enter_score", tier.enterScore}, {"exit_score", tier.exitScore}};
    // Points still missing: entered at 500, a score of 420 needs 80.
    if (score < tier.enterScore) entry.set("needed", tier.enterScore - score);
    // Share of the way through the tier: from 500 to 900, a score of 600 gives 100 / 400 = 0.25.
    // In whole numbers it would be 0.
    if (tier.holds(score))
      entry.set("progress",
                double(score - tier.enterScore) / double(tier.exitScore - tier.enterScore));
    if (withFriends) {
      List ids;
      for (auto [first, last] = friends.equal_range(tier.id); first != last; ++first)
        ids.push_back(first->second);
      entry.set("friends", std::move(ids));
    }
    (tier.holds(score) ? in : score < tier.enterScore ? ahead : behind).push_back(std::move(entry));
  }
  return {{"tiers", Map{{"ahead", ahead}, {"in", in}, {"behind", behind}}},
          {"status", Map{{"score", score}}}};
}

int eventTierInfo(Call& call) {
  const Tables& tables = call.world.tables;
  const int64_t id = call.whole("eventId");
  const bool isCurrent = call.whole("idIsType");  // then the id is the type's
  const auto event =
      isCurrent ? LiveEvent::Current(tables, id, call.now) : LiveEvent::Find(tables, id);
  if (!event) return Refused;
  call.reply.set("result", tierReport(call, *event, call.whole("includeFriendData")));
  return Done;
}

// --- Leaders ---

// The default row of a player or a club. A club that has ended since has none.
Row& recordOf(Call& call, const LiveEvent& event, int64_t who) {
  // The object named in the row of events doubles as the type of the key, and with an s as the
  // name of the row set: alliance becomes alliances.
  const std::string type(call.world.tables.row("events", event.type)["object"].text());
  return call.rows.row({type, who}, type + "s");
}

// With the record for its picture.
Map leader(Call& call, const LiveEvent& event, const Standings& standings, int64_t who) {
  Row& row = recordOf(call, event, who);
  call.rows.show(row);
  const int64_t score = standings.scoreOf(who);
  return {{"objectid", std::to_string(who)},
          {"userid", std::to_string(who)},
          {"name", row.text("name")},
          {"score", score},
          {"delta", score},
          {"rank", standings.rankOf(score)}};
}

// By its id, or by its type and so many runs back.
std::optional<LiveEvent> eventOfLeaders(Call& call) {
  const Tables& tables = call.world.tables;
  // byType is not among the declared fields of EventLeaders, so it is read from the form itself.
  // With it, eventId is a type.
  if (call.form["byType"].text() != "1") return LiveEvent::Find(tables, call.whole("eventId"));
  auto event = LiveEvent::Current(tables, call.whole("eventId"), call.now);
  // Each step back asks Find again, and the walk ends with nothing when a run is not found.
  for (int64_t back = 0; event && back < call.whole("offset"); ++back)
    event = LiveEvent::Find(tables, event->previousId());
  return event;
}

// The best of all, or of the entrant and the player's friends.
std::vector<int64_t> shownLeaders(Call& call, const Standings& standings, int64_t me) {
  const auto most = size_t(call.whole("amount"));
  std::vector<Ranking::Entry> entries;
  if (call.whole("friendsOnly")) {
    std::vector<int64_t> ids = friendIds(call);
    ids.push_back(me);
    // Whoever has no points is left out, the entrant included.
    for (int64_t id : ids)
      if (standings.scoreOf(id)) entries.push_back({standings.scoreOf(id), id});
    std::sort(entries.begin(), entries.end());
  } else {
    std::ranges::copy(standings.entries() | std::views::take(most), std::back_inserter(entries));
  }
  std::vector<int64_t> shown;
  for (const auto& entry : entries | std::views::take(most)) shown.push_back(entry.who);
  return shown;
}

int eventLeaders(Call& call) {
  const auto event = eventOfLeaders(call);
  if (!event) return Refused;
  const Standings standings(call.world, *event);
  const int64_t me = EventJoin::Entrant(call, *event);
  const std::vector<int64_t> shown = shownLeaders(call, standings, me);
  List scores;
  // The list may come out shorter than the amount asked for, since a club without a record is
  // skipped.
  for (int64_t who : shown)
    if (recordOf(call, *event, who).exists())
      scores.push_back(leader(call, *event, standings, who));
  // Replaces the whole reply, so me must be set after it. -1 stands for no event to go to: back at
  // offset 7, forward while this event is not over.
  call.reply = {{"scores", scores},
                {"in_top", int(std::ranges::count(shown, me))},
                {"prev_event_id", call.whole("offset") < DaysOfHistory ? event->previousId() : -1},
                {"next_event_id", event->end < call.now ? event->nextId() : -1},
                {"endTime", event->end}};
  // A club that took no points in a finished board gets no line of its own; while the board runs
  // it does, with 0.
  const bool satOut =
      event->type == LiveEvent::ClubBoard && event->end < call.now && standings.scoreOf(me) == 0;
  if (me && !satOut) call.reply.set("me", leader(call, *event, standings, me));
  return Done;
}

int eventGetRank(Call& call) {
  // CardOf gives an empty map without a running tournament as well as without points; both are
  // refused.
  call.reply = Tournament::CardOf(call, call.user);
  return call.reply.empty() ? Refused : Done;
}

// The neighbours of the player's place before the points and of the one after. It only shows: the
// points have been counted by what earned them.
int eventAnimatedLeaderboard(Call& call) {
  constexpr int64_t neighbours = 6;
  const auto event = LiveEvent::Current(call.world.tables, call.whole("eventType"), call.now);
  if (!event) return Refused;
  const Standings standings(call.world, *event);
  const int64_t score = standings.scoreOf(call.user);
  // The client states the points earned, so they are held between 0 and the score: of 300, 50
  // earned gives 250 before, 1000 earned gives 0.
  const int64_t before =
      score - int64_t(std::clamp(*call["pointsEarned"].toDouble(), 0.0, double(score)));
  // A set, since the two neighbourhoods may overlap; it also puts the places in ascending order.
  std::set<int64_t> places;
  for (int64_t points : {score, before}) {
    const int64_t rank = standings.rankOf(points);
    // Place 4 shows 1 to 10, place 20 shows 14 to 26, or less where the entries end.
    const int64_t last = std::min(rank + neighbours, int64_t(standings.entries().size()));
    for (int64_t place = std::max<int64_t>(1, rank - neighbours); place <= last; ++place)
      places.insert(place);
  }
  List scores;
  for (int64_t place : places)
    scores.push_back(leader(call, *event, standings, standings.entries()[size_t(place - 1)].who));
  call.reply = {{"scores", scores},
                {"prevScore", before},
                {"currentScore", score},
                {"objectId", std::to_string(call.user)},
                {"name", call.mine("users").text("name")}};
  return Done;
}

// --- Points and prizes ---

// Points that came as a reward wait as a currency until the main screen has shown them.
int eventsConvertPoints(Call& call) {
  Row& waiting = call.rows.purse(player(call.user), Currency::TournamentPoints);
  // Must read the amount before the next line clears it.
  Tournament::AddPoints(call, waiting.whole("amount"));
  waiting.set("amount", 0);
  return Done;
}

// Called by Settle once the event is over. The prize travels as the attachment of a message, dated
// to the first second after the end; only trophies are given directly.
void sendPrize(Call& call, const LiveEvent& event) {
  constexpr int64_t resultTemplate = 2;
  constexpr const char *cupWinner = "6", *crown = "7";  // rows of "trophies"
  const Tables& tables = call.world.tables;
  const Standings standings(call.world, event);
  const int64_t score = standings.scoreOf(call.user), rank = standings.rankOf(score),
                tier = standings.tierOf(call.user);
  const Value& name = tables.inAllLanguages(tables.row("events", event.type)["name"]);
  const Map vars{{"event", name}, {"rank", rank}, {"score", score}};
  Inbox::Deliver(call.rows, call.user, resultTemplate, vars)
      .set("send_time", event.end + 1)
      .set("attachment", tables.row("tiered_rewards", tier)["payout"])
      .set("metadata",
           Json::Write(
               Map{{"prize", tier}, {"eventId", event.id}, {"score", score}, {"rank", rank}}));
  if (rank == 1) call.mine("trophies", cupWinner).add("amount", 1);
  // Goes by the tier and not by the rank, so it is decided apart from the cup.
  if (tables.row("tiered_rewards", tier)["cohort_min"] == 0)
    call.mine("trophies", crown).add("amount", 1);
}

const Commands tournament{
    {"EventTierInfo",
     {flag("idIsType"), whole("eventId", 1), flag("includeFriendData")},
     eventTierInfo},
    {"EventLeaders",
     {whole("eventId", 1), whole("offset", 0, DaysOfHistory), whole("amount", 1, 100),
      flag("friendsOnly")},
     eventLeaders},
    {"EventGetRank", {}, eventGetRank},
    {"EventAnimatedLeaderboard",
     {whole("eventType", 1), number("pointsEarned")},
     eventAnimatedLeaderboard},
    {"EventsConvertPoints", {}, eventsConvertPoints},
};
}  // namespace

// Points of 0 or less are dropped before EventJoin, which would otherwise make an entry for a
// player without points.
void Tournament::AddPoints(Call& call, int64_t points) {
  const auto event = todaysTournament(call);
  if (event && points > 0) EventJoin::AddPoints(call.world, event->id, call.user, points);
}

Map Tournament::TierReport(Call& call) {
  const auto event = todaysTournament(call);
  return event ? tierReport(call, *event, false) : Map();
}

Map Tournament::CardOf(Call& call, int64_t user) {
  const auto event = todaysTournament(call);
  if (!event) return {};
  const Standings standings(call.world, *event);
  const int64_t score = standings.scoreOf(user);
  if (!score) return {};
  return {{"points", score}, {"rank", standings.rankOf(score)}, {"tier", standings.tierOf(user)}};
}

// Runs when the client asks for GetMe, so prizes are worked out then and not at the end of an
// event. Once settled, a row no longer matches the query.
void Tournament::Settle(Call& call) {
  for (const List& row : call.world.database.run(
           "SELECT event FROM eventJoins WHERE who = ? AND NOT settled", {call.user})) {
    const auto event = LiveEvent::Find(call.world.tables, *row[0].toLong());
    // The end itself still belongs to the event, hence <=. Club boards are skipped, since who is a
    // club's id there and may equal the id of an unrelated player.
    if (!event || event->type == LiveEvent::ClubBoard || call.now <= event->end) continue;
    EventJoin join = EventJoin::Enter(call.world, event->id, call.user);
    // Other events and entries without points are settled too, only without a prize.
    if (event->type == LiveEvent::Tournament && join.score > 0) sendPrize(call, *event);
    join.settled = true;
    join.save(call.world);
  }
}
}  // namespace backend
