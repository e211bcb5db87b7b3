#include "backend/club_board/SharedBoard.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "backend/Club.h"
#include "backend/Commands.h"
#include "backend/Samples.h"
#include "backend/World.h"
#include "base/Json.h"
#include "base/Random.h"

namespace backend {
SharedBoard::SharedBoard(Call& call, int64_t club, int64_t number, int64_t event, int64_t type)
    : club(club), number(number), event(event), type(type), _call(call) {
  for (const List& row : call.world.database.run(R"(SELECT user, points, word, tiles FROM clubWords
                                                    WHERE club = ? AND board = ? ORDER BY rowid)",
                                                 {club, number}))
    _words.push_back({*row[0].toLong(), *row[1].toLong(), std::string(row[2].text()),
                      Json::Read(row[3].text()).value()});
}

std::optional<SharedBoard> SharedBoard::Find(Call& call, int64_t club, int64_t number) {
  const auto found = call.world.database.run(
      "SELECT event, type FROM clubBoards WHERE club = ? AND board = ?", {club, number});
  if (found.empty()) return {};
  return SharedBoard(call, club, number, *found[0][0].toLong(), *found[0][1].toLong());
}

std::optional<SharedBoard> SharedBoard::Current(Call& call, int64_t club) {
  const auto event = LiveEvent::Current(call.world.tables, LiveEvent::ClubBoard, call.now);
  const Row& row = call.rows.row({"alliance", club}, "alliances");
  if (!event || !row.exists()) return {};
  const auto last = Find(call, club, row.whole("current_board"));
  if (last && last->event == event->id) return last;

  // While it is still known who has played.
  Club::Find(call.world, call.rows, club)->settleEvents();
  if (last)
    for (Row* stats : call.rows.all({"alliance", club}, "event_stats")) call.rows.remove(*stats);
  SharedBoard board = Begin(call, club, *event);
  board.letInhabitantsOpen();
  return board;
}

void SharedBoard::WakeInhabitants(Call& call) {
  const auto event = LiveEvent::Current(call.world.tables, LiveEvent::ClubBoard, call.now);
  for (const List& row : call.world.database.run(
           R"(SELECT DISTINCT club.id FROM rows AS member JOIN rows AS club
              ON club.object = 'alliance' AND club.id = json_extract(member.columns, '$.alliance')
              AND club.rowSet = 'alliances' AND club.key = ''
              WHERE member.object = 'user' AND member.id BETWEEN ? AND ? AND member.rowSet = 'users'
              AND json_extract(club.columns, '$.current_board_event') IS NOT ?)",
           {Samples::FirstInhabitant, Samples::LastInhabitant, event ? Value(event->id) : Value()}))
    Current(call, *row[0].toLong());
}

SharedBoard SharedBoard::Begin(Call& call, int64_t club, const LiveEvent& event) {
  Database& database = call.world.database;
  const Value last = database.run("SELECT max(board) FROM clubBoards WHERE club = ?", {club})[0][0];
  const int64_t number = last.toLong().value_or(0) + 1;
  database.run("INSERT INTO clubBoards VALUES (?, ?, ?, ?)",
               {club, number, event.id, event.subtype});
  call.rows.row({"alliance", club}, "alliances")
      .set("current_board", number)
      .set("current_board_event", event.id);
  return SharedBoard(call, club, number, event.id, event.subtype);
}

// --- Reading ---

List SharedBoard::tiles() const {
  List tiles;
  for (const Word& word : _words)
    for (const Value& tile : word.tiles.list())
      tiles.push_back(Map{
          {"col", tile.at(0)}, {"row", tile.at(1)}, {"letter", tile.at(2)}, {"user", word.user}});
  return tiles;
}

Crossword SharedBoard::crossword() const {
  Crossword rules(_call.world.tables.row("gameboards_club", type).map(),
                  _call.world.tables.rows("letter_tiles").map());
  for (const Word& word : _words)
    for (const Value& tile : word.tiles.list())
      rules.locked[{*tile.at(0).toInt(), *tile.at(1).toInt()}] = *tile.at(2).toInt();
  return rules;
}

bool SharedBoard::cleared() const {
  int64_t count = 0;
  for (const Word& word : _words) count += int64_t(word.tiles.size());
  return count >= _call.world.tables.row("gameboards_club", type).whole("max_tiles");
}

Value SharedBoard::statsOf(int64_t user) const {
  int64_t points = 0, count = 0;
  for (const Word& word : _words) {
    if (word.user != user) continue;
    points += word.points;
    ++count;
  }
  return count ? Value(Map{{"points", points}, {"word_count", count}}) : Value();
}

Value SharedBoard::stats() const {
  if (_words.empty()) return {};
  std::map<int64_t, int64_t> pointsByUser;
  int64_t total = 0;
  for (const Word& word : _words) {
    pointsByUser[word.user] += word.points;
    total += word.points;
  }
  const Word& best = *std::ranges::max_element(_words, {}, &Word::points);
  const Word& longest =
      *std::ranges::max_element(_words, {}, [](const Word& word) { return word.text.size(); });
  const auto [leader, mostPoints] =
      *std::ranges::max_element(pointsByUser, {}, [](auto& entry) { return entry.second; });
  return Map{{"board_id", number},
             {"total_points", total},
             {"best_play", best.text},
             {"best_play_points", best.points},
             {"best_play_user", best.user},
             {"longest_word", longest.text},
             {"longest_word_points", longest.points},
             {"longest_word_user", longest.user},
             {"most_points", mostPoints},
             {"most_points_word_count", statsOf(leader)["word_count"]},
             {"most_points_user", leader}};
}

// --- Playing ---

// In single precision and with halves to even, like the app's preview.
SharedBoard::Score SharedBoard::score(int64_t user, const Crossword::Play& play) const {
  auto setting = [&](std::string_view name) {
    return _call.world.tables.setting(name).toFloat().value_or(0);
  };
  Score score{
      .word = play.word,
      .plain = play.points,
      .lengthBonuses = std::max(0, play.longest - int(setting("club_length_bonus_from")) + 1),
      .withLength = float(play.points),
      .firstPlay = statsOf(user).isNone()};
  for (int i = 0; i < score.lengthBonuses; ++i)
    score.withLength *= setting("club_length_bonus_factor");
  score.points =
      std::lrint(score.withLength * (score.firstPlay ? setting("club_first_play_factor") : 1));
  return score;
}

std::optional<SharedBoard::Score> SharedBoard::play(int64_t user, const Crossword::Tiles& laid) {
  const Tables& tables = _call.world.tables;
  const auto play = crossword().judge(laid);
  if (!play || play->longest < tables.setting("club_word_min").toInt()) return {};
  const Score earned = score(user, *play);

  List tiles;
  for (auto [place, letter] : laid) tiles.push_back(List{place.col, place.row, letter});
  _call.world.database.run("INSERT INTO clubWords VALUES (?, ?, ?, ?, ?, ?)",
                           {club, number, user, earned.points, earned.word, Json::Write(tiles)});
  _words.push_back({user, earned.points, earned.word, tiles});

  Row& member = _call.rows.row({"alliance", club}, "event_stats", std::to_string(user));
  member.set("name", _call.rows.row(player(user), "users")["name"]).set("last_board", number);
  member.add("score", earned.points).add("word_count", 1);
  _call.rows.row({"alliance", club}, "stats", "words_played").add("c", 1);
  addClubPoints(earned.points);
  if (cleared()) {
    addClubPoints(tables.setting("club_board_cleared_points").toLong().value_or(0));
    Club::Find(_call.world, _call.rows, club)
        ->log(Club::Entry::BoardCleared, {{"board", number}, {"user", user}});
    Begin(_call, club, *LiveEvent::Find(tables, event));
  }
  return earned;
}

void SharedBoard::addClubPoints(int64_t points) const {
  EventJoin::AddPoints(_call.world, event, club, points);
  _call.rows.row({"alliance", club}, "stats", "event_score").add("c", points);
}

// Where computer players are members, the week's first board is not empty.
void SharedBoard::letInhabitantsOpen() {
  std::vector<int64_t> inhabitants;
  for (const Row* member : _call.rows.all({"alliance", club}, "members"))
    if (Samples::IsInhabitant(member->whole("userid")))
      inhabitants.push_back(member->whole("userid"));
  if (inhabitants.empty()) return;

  std::map<char, int> letterIds;
  for (auto [id, letter] : _call.world.tables.rows("letter_tiles"))
    letterIds[letter["letter"].text()[0]] = *letter["id"].toInt();
  constexpr struct {
    std::string_view word;
    int col, row;  // from the start cell
    bool down;
  } opening[] = {{"BREAD", 0, 2, true},
                 {"BLOOM", 0, 2, false},
                 {"MIST", 4, 2, true},
                 {"GARDEN", -3, -2, false},
                 {"WING", -3, 1, true}};
  const Crossword::Place start = crossword().middleStart();
  Random chance{uint64_t(event * 1000 + club)};
  const size_t count = 2 + chance.bits() % (std::size(opening) - 1);
  for (const auto& [word, col, row, down] : std::span(opening, count)) {
    Crossword::Tiles laid;
    for (int i = 0; i < int(word.size()); ++i)
      laid[{start.col + col + (down ? 0 : i), start.row + row - (down ? i : 0)}] =
          letterIds[word[size_t(i)]];
    for (auto [place, letter] : crossword().locked) laid.erase(place);
    play(inhabitants[chance.bits() % inhabitants.size()], laid);
  }
}
}  // namespace backend
