/*
 * Keeps a ranking of players and one of clubs in memory, beside the rows they are computed from.
 * Both are read whole at the start. After that follow reads a single owner again through the same
 * statements, so both ways lead to the same score.
 */
#include "backend/events/Leaders.h"

#include "backend/store/Database.h"

namespace backend {
namespace {
// A club's score has twelve bits for each of the five places, the first one on top.
constexpr const char* Clubs = R"(
  SELECT id,
    (SELECT coalesce(sum(min(json_extract(columns, '$.amount'), 4095) << 12 * (5 - key)), 0)
     FROM rows WHERE object = 'alliance' AND rows.id = clubs.id AND rowSet = 'trophies')
  FROM clubs WHERE id BETWEEN ? AND ?)";
constexpr const char* Players = R"(
  SELECT id, coalesce(json_extract(columns, '$.trophies'), 0)
  FROM rows WHERE object = 'user' AND rowSet = 'users' AND id BETWEEN ? AND ?)";

// Both statements take a range of ids: 0 to INT64_MAX reads everybody, id to id a single one.
std::vector<Ranking::Entry> read(Database& database, const char* statement, int64_t first,
                                 int64_t last) {
  std::vector<Ranking::Entry> entries;
  for (const List& row : database.run(statement, {first, last}))
    entries.push_back({row[1].toLong().value_or(0), *row[0].toLong()});
  return entries;
}
}  // namespace

Leaders::Leaders(Database& database)
    : _database(database),
      _players(read(database, Players, 0, INT64_MAX)),
      _clubs(read(database, Clubs, 0, INT64_MAX)) {}

void Leaders::follow(const Owner& owner) {
  _database.mirror([this, isClub = owner.type == "alliance", id = owner.id] {
    // An owner without trophies counts 0 and stays ranked. Only one whose row is not found is
    // taken out.
    const auto found = read(_database, isClub ? Clubs : Players, id, id);
    (isClub ? _clubs : _players)
        .set(id, found.empty() ? std::nullopt : std::optional(found[0].score));
  });
}
}  // namespace backend
