/*
 * Fills the database with the first players and clubs, gives a new player his starting rows, and
 * lets the trophies of computer players drift with the date. A person's figures come from random
 * numbers seeded with his id, so the drift needs no stored state. Changes gather in Rows and are
 * written by save(); the makers of many rows wrap this in one Transaction, kept at the end.
 * MakePeople must come before MoveInhabitants, which would otherwise start rows that hold little
 * more than trophies.
 */
#include "backend/store/Samples.h"

#include <array>
#include <stdexcept>

#include "backend/World.h"
#include "backend/people/Club.h"
#include "backend/people/Network.h"
#include "backend/store/Rows.h"
#include "base/Currency.h"
#include "base/Files.h"
#include "base/Json.h"
#include "base/Random.h"

namespace backend {
namespace {
constexpr std::array Avatars{"bear",   "cat",   "dog",     "fox",    "frog",  "hedgehog",
                             "koala",  "lion",  "octopus", "owl",    "panda", "penguin",
                             "rabbit", "tiger", "turtle",  "unicorn"};

constexpr std::array BestWords{"QUARTZ", "HARVEST", "JOURNEY", "ZEPHYR",
                               "OXYGEN", "QUILTED", "WALTZES"};

// The id picks the picture, so that it stays the same at each call: 300 % 16 = 12 gives the
// rabbit.
std::string avatar(int64_t number) {
  if (number == 2 || number == 3)
    return number == 2 ? "/avatars/tessaly.png" : "/avatars/ambervale.png";
  return std::string("/avatars/") + Avatars[size_t(number) % Avatars.size()] + ".png";
}

// For some two weeks an inhabitant wins more than he loses, or less, as the date tells.
int trophiesToday(int64_t user) {
  constexpr double most = 4200, atStake = 0.12;
  constexpr int64_t stretch = 14;                       // days
  // Ids in a row are shifted by 5 days each within the 14, so 14 neighbours turn on 14 different
  // days.
  const int64_t day = World::Now() / 86400 + user * 5;  // not all of them turn on the same day
  // Seeded by turn and id, so the luck that ends one stretch is the very one that begins the next,
  // and the trophies do not jump between them.
  auto luck = [&](int64_t turn) { return Random{uint64_t(turn * 1000 + user)}.real(-1, 1); };
  const double now = std::lerp(luck(day / stretch), luck(day / stretch + 1),
                               double(day % stretch) / double(stretch));
  // Squaring makes small numbers more frequent: a draw of 0.5 gives 1050, not 2100. The seed has
  // no date in it, so this middle value stays for good.
  const double usual = most * std::pow(Random{uint64_t(user)}.real(0, 1), 2);
  // With a usual 1050 this runs from about 924 at the worst luck to about 1216 at the best. It
  // cannot fall below 0, as the last part is 0 at the worst.
  return int(usual * (1 + atStake * now) + 20 * (1 + now));
}

// The highest tier id whose min_count is reached wins, whatever the order of the rows; below all
// of them it is 1. The number stands both in the user's row and in his purse, and the two must
// agree. Saving is left to the caller.
void setTrophies(Rows& rows, const Tables& tables, int64_t user, int trophies) {
  int64_t league = 1;
  for (auto [id, tier] : tables.rows("elo_tiers")) {
    if (tier.whole("min_count") <= trophies) league = std::max(league, tier.whole("id"));
  }
  rows.row(player(user), "users").set("trophies", trophies).set("elo_tier", league);
  rows.purse(player(user), Currency::Trophies).set("amount", trophies);
}

// Whoever has more trophies has played more; the rest follows from that, with some chance.
void makeInhabitant(World& world, int64_t user, std::string_view name) {
  // The order of the draws matters: one more in between changes all figures after it.
  Random chance{uint64_t(user)};
  int trophies = trophiesToday(user), plays = 20 + trophies / 4 + chance.whole(0, 100);
  if (!Samples::IsInhabitant(user)) {  // a newcomer's first opponents are newcomers too
    trophies = chance.whole(10, 40);
    plays = chance.whole(3, 7);
  }
  // Multiplied before it is divided, since 50 / 100 is 0 in whole numbers: 7 plays at 50 give 3
  // wins.
  int wins = plays * chance.whole(40, 60) / 100,
      bestGame = 90 + trophies / 30 + chance.whole(0, 80);

  Rows rows(world);
  auto row = [&](std::string_view set, std::string_view key = "") -> Row& {
    return rows.row(player(user), set, key);
  };
  setTrophies(rows, world.tables, user, trophies);
  row("users").set("name", name).set("image", avatar(user));
  row("users").set("vip_level", 1 + trophies / 1000).set("alliance", 0).set("current_round", 0);
  if (auto person = Network::PersonOf(user)) row("users").set("fb_id", *person);
  row("stats", "plays").set("c", plays);
  row("stats", "wins").set("c", wins);
  row("stats", "words_played").set("c", plays * 5);
  row("stats", "total_points").set("c", plays * bestGame * 2 / 3);
  row("stats", "best_game_score").set("c", bestGame);
  row("stats", "win_streak_best").set("c", 2 + wins / 60);
  row("stats", "streak_best").set("c", 1 + plays / 25);
  row("stats", "best_word").set("c", BestWords[size_t(user) % BestWords.size()]);
  row("stats", "spells").set("c", plays * 3 / 2);
  row("stats", "pp_found").set("c", plays / 3);
  row("stats", "puzzle_count").set("c", plays / 40);
  row("stats", "gifts_sent").set("c", plays / 12);
  rows.save();
}

// The two "members" are the first and the last id of a range. With 300 and 304, 300 founds the
// club, 301 and 302 are admitted with 3, and 303 and 304 with 2.
void makeClub(World& world, const Value& sample) {
  const int64_t founder = *sample["members"].at(0).toLong(),
                last = *sample["members"].at(1).toLong();
  Rows rows(world);
  Club club = Club::Found(world, rows, std::string(sample["name"].text()), founder).value();
  for (int64_t user = founder + 1; user <= last; ++user)
    club.admit(user, user <= founder + 2 ? 3 : 2);
  club.record().set("description", sample["description"]);
  // The sample names its emblem, but the record wants the id of that row; without a match the
  // image stays as it was.
  for (auto [id, emblem] : world.tables.rows("alliance_avatars")) {
    if (emblem["name"] == sample["emblem"]) club.record().set("image", id);
  }
  club.personal()
      .set("description_private", sample["news"])
      .set("description_private_author", founder);
  club.personal().set("description_private_timestamp", World::Now());

  int64_t place = 0, weeks = 0;
  for (const Value& times : sample["trophies"].list()) {
    // Counted before zeros are skipped, so that the key is the place in the list: [2, 0, 1] writes
    // keys 1 and 3, and weeks becomes 3.
    const std::string key = std::to_string(++place);
    if (times == 0) continue;
    rows.row(club.owner(), "trophies", key).set("amount", times);
    rows.row(club.owner(), "club_rewards", key).set("count", times);
    weeks += *times.toLong();
  }
  // Needs the members admitted above: 3 weeks of 5 members make 105 words.
  rows.row(club.owner(), "stats", "words_played").set("c", weeks * club.size() * 7);
  rows.row(club.owner(), "stats", "event_score").set("c", weeks * club.size() * 289);
  rows.save();
}
}  // namespace

// They were the first clubs of their server.
bool Samples::HasMade(int64_t club) {
  // Read once per run. The comparison relies on the sample clubs having the lowest ids, counted
  // from 1, which is why MakeClubs only works on an empty table.
  static const auto made = int64_t(Read("clubs.json").size());
  return club <= made;
}

std::filesystem::path Samples::Folder() { return Files::App() / "backend" / "data"; }

Value Samples::Read(std::string_view file) {
  const std::string text = Files::Read(Folder() / file).value_or("");
  auto value = Json::Read(text);
  // A file can yield a value and still have a problem; that is refused too.
  if (const std::string problem = Json::Problem(text); !value || !problem.empty())
    throw std::runtime_error((Folder() / file).string() + (value ? ", " : " is not JSON, ") +
                             problem);
  return *value;
}

void Samples::MakePlayer(World& world, int64_t user) {
  Rows rows(world);
  Value sets = Read("newPlayer.json");
  for (auto [set, keys] : sets.map()) {
    for (auto [key, columns] : keys.map()) {
      for (auto [column, value] : columns.map())
        rows.row(player(user), set, key).set(column, value);
    }
  }
  // Set after the file's values, so that these two win over whatever it gives.
  rows.row(player(user), "users")
      .set("name", "Player " + std::to_string(user))
      .set("image", avatar(user));
  rows.save();
}

void Samples::MakePeople(World& world) {
  Transaction transaction(world.database);
  Value names = Read("inhabitants.json");
  for (auto [id, name] : names.map()) {
    int64_t user = Value(id).toLong().value();
    // Checked one by one, so a name added to the file later is made at the next call, and the
    // others keep what they have.
    if (!Rows(world).row(player(user), "users").exists()) makeInhabitant(world, user, name.text());
  }
  transaction.keep();
}

void Samples::MakeClubs(World& world) {
  if (!world.database.run("SELECT 1 FROM clubs LIMIT 1").empty()) return;
  Transaction transaction(world.database);
  Value samples = Read("clubs.json");
  for (const Value& sample : samples.list()) makeClub(world, sample);
  transaction.keep();
}

void Samples::MoveInhabitants(World& world) {
  Transaction transaction(world.database);
  Rows rows(world);
  for (int64_t user = FirstInhabitant; user <= LastInhabitant; ++user) {
    const int trophies = trophiesToday(user);
    // Trophies change once a day at most, so a second call on the same day finds nothing to write.
    if (rows.row(player(user), "users")["trophies"] != trophies)
      setTrophies(rows, world.tables, user, trophies);
  }
  rows.save();
  transaction.keep();
}
}  // namespace backend
