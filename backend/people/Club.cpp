#include "backend/people/Club.h"

#include <algorithm>

#include "backend/Commands.h"
#include "backend/events/Standings.h"
#include "backend/people/Inbox.h"
#include "backend/people/Spelling.h"
#include "backend/store/Samples.h"
#include "base/Json.h"
#include "base/Random.h"
#include "base/Utf8.h"

namespace backend {
namespace {
int64_t largestClub(const World& world) {
  return world.tables.setting("alliance_size").toLong().value_or(0);
}

std::vector<int64_t> firstColumn(const std::vector<List>& found) {
  std::vector<int64_t> ids;
  for (const List& row : found) ids.push_back(*row[0].toLong());
  return ids;
}

// Of "club_rewards", whose first rows are also those of "trophies". None beyond the 25th.
TableRow rewardFor(const Tables& tables, int64_t rank) {
  constexpr int64_t lastRanks[] = {1, 2, 3, 10, 25};
  return tables.row("club_rewards",
                    1 + (std::ranges::lower_bound(lastRanks, rank) - std::begin(lastRanks)));
}

// Computer players do not play while the server is off, and shall not lose their place for that.
int64_t lastActive(int64_t user, const Row& person) {
  const int64_t atTheLatest =
      Samples::IsInhabitant(user) ? World::Now() - 3600 - user % 37 * 2400 : 0;
  return std::max(person.whole("last_request"), atTheLatest);
}
}  // namespace

// --- Finding one. The tables clubs and clubNames repeat what searches go by. ---

std::optional<Club> Club::Of(Call& call) {
  return Find(call.world, call.rows, call.mine("users").whole("alliance"));
}

std::optional<Club> Club::Find(World& world, Rows& rows, int64_t id) {
  Club club(world, rows, id);
  return id > 0 && club.record().exists() ? std::optional(club) : std::nullopt;
}

std::vector<int64_t> Club::Search(World& world, std::string_view query) {
  constexpr int most = 30;
  if (query.empty()) {
    return firstColumn(world.database.run(
        "SELECT id FROM clubs WHERE joinRule = ? AND size < ? ORDER BY size DESC LIMIT ?",
        {int(Open), largestClub(world), most}));
  }
  return firstColumn(world.database.run(
      R"(SELECT DISTINCT club FROM clubNames
         WHERE ending BETWEEN ?1 AND ?1 || char(1114111) LIMIT ?2)",
      {Utf8::Upper(query), most}));
}

int64_t Club::WithThePasscode(World& world, std::string_view passcode) {
  auto found = world.database.run("SELECT id FROM clubs WHERE passcode = ? AND joinRule = ?",
                                  {Utf8::Upper(passcode), int(WithPasscode)});
  return found.empty() ? 0 : *found[0][0].toLong();
}

// --- The club itself ---

std::optional<Club> Club::Found(World& world, Rows& rows, const std::string& name,
                                int64_t founder) {
  const auto made = world.database.run("INSERT INTO clubs DEFAULT VALUES RETURNING id");
  Club club(world, rows, *made[0][0].toLong());
  if (!club.rename(name)) return {};
  const auto emblems = int64_t(world.tables.rows("alliance_avatars").map().size());
  club.record().set("description", "").set("image", std::to_string(1 + club.id() % emblems));
  club.personal().set("description_private", "");
  club.setJoinRule(Open);
  club.renewPasscode();
  club.admit(founder, int64_t(world.tables.rows("alliance_ranks").map().size()));
  club.log(Entry::Founded, {{"user", founder}});
  return club;
}

bool Club::rename(const std::string& name) {
  Database& database = _world.database;
  const std::string likeness = Spelling::Likeness(name);
  if (!database.run("SELECT 1 FROM clubs WHERE name = ? AND id <> ?", {likeness, _id}).empty())
    return false;
  database.run("UPDATE clubs SET name = ? WHERE id = ?", {likeness, _id});
  database.run("DELETE FROM clubNames WHERE club = ?", {_id});
  for (const std::string& ending : Spelling::Endings(name))
    database.run("INSERT INTO clubNames VALUES (?, ?)", {ending, _id});
  record().set("name", name);
  return true;
}

void Club::setJoinRule(int64_t rule) {
  _world.database.run("UPDATE clubs SET joinRule = ? WHERE id = ?", {rule, _id});
  record().set("join_rules", rule);
}

// Every search is a guess at all passcodes at once, so they are long. No letter of them looks like
// another.
void Club::renewPasscode() {
  constexpr std::string_view letters = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";
  std::string passcode = Random::Secure(8);
  for (char& c : passcode) c = letters[static_cast<unsigned char>(c) % letters.size()];
  _world.database.run("UPDATE clubs SET passcode = ? WHERE id = ?", {passcode, _id});
  personal().set("passcode", passcode);
}

void Club::log(Entry entry, const Map& vars) {
  constexpr int64_t kept = 50;
  const int64_t number = personal().add("last_entry", 1).whole("last_entry");
  Row& line = _rows.row(owner(), "activity_log", std::to_string(number));
  line.set("time", World::Now()).set("body", int(entry)).set("vars", Json::Write(vars));
  _rows.remove(_rows.row(owner(), "activity_log", std::to_string(number - kept)));
}

bool Club::hasLogged(Entry entry, const Map& vars) const {
  return std::ranges::any_of(_rows.all(owner(), "activity_log"), [&](const Row* line) {
    return line->whole("body") == int(entry) && line->text("vars") == Json::Write(vars);
  });
}

// --- Members ---

std::vector<Row*> Club::members() const {
  auto members = _rows.all(owner(), "members");
  for (Row* member : members) {
    const int64_t user = member->whole("userid");
    const Row& person = _rows.row(player(user), "users");
    if (member->text("name") != person.text("name")) member->set("name", person["name"]);
    if (member->whole("last_active") < lastActive(user, person))
      member->set("last_active", lastActive(user, person));
  }
  return members;
}

int64_t Club::size() const {
  return _world.database.run("SELECT size FROM clubs WHERE id = ?", {_id})[0][0].toLong().value();
}
bool Club::full() const { return size() >= largestClub(_world); }

TableRow Club::rankOf(int64_t user) const {
  return _world.tables.row("alliance_ranks", member(user).whole("rank"));
}

void Club::setRank(int64_t user, int64_t rank) {
  member(user).set("rank", rank).set("rank_time", World::Now());
}

void Club::admit(int64_t user, int64_t rank) {
  _rows.row(player(user), "users").set("alliance", _id);
  setRank(user, rank);
  member(user).set("joined", World::Now());
  _world.database.run("UPDATE clubs SET size = size + 1 WHERE id = ?", {_id});
}

bool Club::hasSettledPlayer() const {
  return std::ranges::any_of(_rows.all(owner(), "members"), [](const Row* one) {
    return !Samples::IsInhabitant(one->whole("userid")) && one->whole("rank") > 1;
  });
}

// A rank that is never vacant is a computer player's only while there is no player but newcomers.
// Once it is free, the rules of the ranks give it to a player.
void Club::letPlayersLead() {
  if (!hasSettledPlayer()) return;
  for (const Row* one : members()) {
    const int64_t user = one->whole("userid");
    if (Samples::IsInhabitant(user) && rankOf(user).whole("min_count") > 0)
      setRank(user, one->whole("rank") - 1);
  }
}

void Club::dismiss(int64_t user) {
  settleEvents();  // he gets his share of a week that is over
  _rows.row(player(user), "users").set("alliance", 0);
  _rows.remove(member(user));
  _world.database.run("UPDATE clubs SET size = size - 1 WHERE id = ?", {_id});
  _world.leftClub(user);
  if (size() > 0) return;
  for (auto [set, keys] : _world.objects["alliance"].map()) {
    for (Row* row : _rows.all(owner(), set)) _rows.remove(*row);
  }
  _world.database.run("DELETE FROM clubs WHERE id = ?", {_id});
  for (std::string table : {"clubNames", "clubBoards", "clubWords"})
    _world.database.run("DELETE FROM " + table + " WHERE club = ?", {_id});
  constexpr int64_t chatRoom = 2;  // of "chat_rooms"
  _world.database.run("DELETE FROM chat WHERE room = ? || '.' || ?",
                      {_world.tables.row("chat_rooms", chatRoom)["channel"], _id});
  for (const List& row :
       _world.database.run("SELECT event FROM eventJoins WHERE who = ? AND NOT settled", {_id})) {
    const auto event = LiveEvent::Find(_world.tables, *row[0].toLong());
    if (!event || event->type != LiveEvent::ClubBoard) continue;
    _world.database.run("DELETE FROM eventJoins WHERE event = ? AND who = ?", {event->id, _id});
    Standings::Follow(_world, event->id, _id);
  }
}

// --- What is told ---

void Club::showCard() {
  for (Row* member : members()) _rows.show(_rows.row(player(member->whole("userid")), "users"));
  for (auto set : {"alliances", "members", "trophies", "stats", "club_rewards"})
    _rows.showAll(owner(), set);
}

void Club::showToMember() {
  settleEvents();
  letPlayersLead();
  showCard();
  for (auto set : {"personal", "event_stats", "activity_log"}) _rows.showAll(owner(), set);
}

void Club::settleEvents() {
  for (const List& row :
       _world.database.run("SELECT event FROM eventJoins WHERE who = ? AND NOT settled", {_id})) {
    const auto event = LiveEvent::Find(_world.tables, *row[0].toLong());
    if (!event || event->type != LiveEvent::ClubBoard || World::Now() <= event->end) continue;
    EventJoin join = EventJoin::Enter(_world, event->id, _id);
    join.settled = true;
    join.save(_world);
    const Standings standings(_world, *event);
    const TableRow reward = rewardFor(_world.tables, standings.rankOf(join.score));
    if (join.score <= 0 || reward.empty()) continue;
    const std::string key = *reward["id"].toText();
    _rows.row(owner(), "club_rewards", key).add("count", 1);
    _rows.row(owner(), "trophies", key).add("amount", 1);
    log(Entry::EventPlace, {{"place", _world.tables.inAllLanguages(reward["name"])}});

    // People are paid for the place that they would have without the club's computer players. The
    // club itself is no rival.
    const int64_t ofPeople = join.score - pointsOfComputers();
    const TableRow prize =
        rewardFor(_world.tables, standings.rankOf(ofPeople) - (ofPeople < join.score));
    if (record().whole("current_board_event") == event->id && !prize.empty())
      sendShares(reward["name"], prize["payout"], *event);
  }
}

// To the members who have laid more than one word that week and were here before its last day, so
// that nobody joins only for the prize. What a former one has laid is still known, as he may come
// back.
void Club::sendShares(const Value& place, const Value& payout, const LiveEvent& event) {
  constexpr int64_t placeLetter = 7;  // of "message_templates"
  const int64_t lastDay = event.end - 86400;
  for (const Row* played : _rows.all(owner(), "event_stats")) {
    const int64_t user = played->whole("userid");
    if (Samples::IsInhabitant(user) || !member(user).exists()) continue;
    if (played->whole("word_count") < 2 || member(user).whole("joined") > lastDay) continue;
    const Value& name = _world.tables.inAllLanguages(place);
    Inbox::Deliver(_rows, user, placeLetter, {{"place", name}, {"club", record()["name"]}})
        .set("attachment", payout);
  }
}

int64_t Club::pointsOfComputers() const {
  int64_t points = 0;
  for (const Row* played : _rows.all(owner(), "event_stats"))
    if (Samples::IsInhabitant(played->whole("userid"))) points += played->whole("score");
  return points;
}
}  // namespace backend
