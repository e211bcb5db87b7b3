// Three weeks of players who pay nothing but play every day, on the real server: what they earn,
// cast and buy.
#include <algorithm>

#include "support/RealGame.h"

namespace {
// Plays a season for one client and leaves just the casting to the test: each test hands in a
// callback, and play() runs it once a match, between GameBefore and GameAfter.
class Season : public testing::Test {
 protected:
  static constexpr int Days = 21, MatchesADay = 4,
                       Matches = Days * MatchesADay;  // every other one is won

  Season() {
    game.backend.believeResults();
    send("TutorialSeen", {{"tutorial", "mainTutorial"}});
    send("SpellConvertAll");
  }

  // A refusal is simply false and stops nothing. The season relies on that, since many commands
  // are tried on the off chance and loops and fallbacks go by the answer.
  bool send(const char* command, const Map& fields = {}) {
    return ann.send(command, fields)["code"] == 1;
  }

  // The columns are gathered first, so callers may send commands that change these rows while they
  // loop over the result.
  std::vector<Map> rows(const char* set) {
    std::vector<Map> columns;
    game.backend.change([&](backend::Rows& all) {
      for (const backend::Row* row : all.all(backend::player(ann.user), set))
        columns.push_back(row->columns());
    });
    return columns;
  }
  // Spends the first spell in stock that fits and returns the server's answer to it; after a
  // refusal no other spell is tried.
  bool cast(int64_t rarity) {  // 0: any
    for (const Map& spell : rows("spells")) {
      const std::string type = *spell["type"].toText();
      const Value& of = game.backend.world().tables.rows("spells")[type]["rarity"];
      if (spell["amount"].toInt().value_or(0) > 0 && (!rarity || of == rarity))
        return send("SpellConsume", {{"spellType", type}});
    }
    return false;
  }
  // From the stock, for dust, or as a letter of the shop.
  bool castOrBuy(int64_t rarity, const char* spell, const char* letter) {
    if (cast(rarity)) return true;
    // A successful SpellBuy skips the shop. The conversion is sent only after a letter has been
    // bought, and the last line then casts from whatever is in stock.
    if (!send("SpellBuy", {{"spellType", spell}}) && send("ShopBuy", {{"id", letter}}))
      send("SpellConvertAll");
    return cast(rarity);
  }

  void play(const std::function<void()>& castSpells) {
    // Counted up before the test, so match 1 is won and match 2 is lost: two wins a day, 42 in the
    // season.
    const bool isWon = ++_matches % 2;
    send("GameBefore", {{"opponentId", "301"},
                        {"roomName", "room" + std::to_string(_matches)},
                        {"roomRegion", "us"},
                        {"local", "0"},
                        {"localSettings", ""}});
    castSpells();
    send("GameInspire");
    send("GameAfter", {{"myScore", "120"},
                       {"win", isWon ? "1" : "0"},
                       {"clubTiles", "1"},
                       {"puzzlePieces", "1"}});
    send("GameMinigameReward", {{"points", isWon ? "15" : "8"}});
    for (const Map& gift : rows("win_gifts"))
      send("WingiftOpen", {{"winGiftId", *gift["id"].toText()}});
  }

  void playForThreeWeeks(const std::function<void()>& castSpells) {
    // The clock moves on after the day's matches, so day 0 is played at the starting time.
    for (int day = 0; day < Days; ++day, game.pass(86400)) {
      for (const char* command : {"GetMe", "MissionSync", "FreebiesClaim"}) send(command);
      for (const Map& message : rows("messages"))
        if (message["att_opened"] == 0)
          send("MessageOpenAttachment", {{"messageId", *message["id"].toText()}});
      for (int match = 0; match < MatchesADay; ++match) play(castSpells);
      while (send("CollectionConvert", {{"collectionConversionType", "1"}})) continue;
      for (int puzzle = 1; puzzle <= 6; ++puzzle)
        send("CollectionComplete", {{"collectionType", std::to_string(puzzle)}});
      for (const Map& mission : rows("missions"))
        if (mission["active"] == 1)
          send("MissionClaim", {{"missionType", *mission["type"].toText()}});
      // True on days 6, 13 and 20, the last of each week.
      if (day % 7 == 6)
        for (auto [id, row] : game.backend.world().tables.rows("achievements"))
          send("AchievementClaim", {{"typeId", std::string(id)}});
      send("SpellConvertAll");
    }
  }

  RealGame game;
  Client ann = game.backend.player("Ann");

 private:
  int _matches = 0;
};
}  // namespace

TEST_F(Season, WhoCastsTwoSpellsInEveryMatchNeverRunsDry) {
  int casts = 0;
  playForThreeWeeks([&] {
    for (int card = 0; card < 2; ++card) casts += castOrBuy(0, "1", "18");
  });
  // 2 * 84 = 168, so a single cast that fails is enough to fail the test.
  EXPECT_EQ(casts, 2 * Matches);
}

// Who wants a sun spell in every match gets one in most, also when all that he has been given goes
// into them.
TEST_F(Season, TheBestSpellsStaySomethingToSaveFor) {
  std::vector<bool> best;
  playForThreeWeeks([&] { best.push_back(castOrBuy(3, "24", "31")); });
  // 84 matches make three weeks of 28, so the iterator lands exactly on end(). With integer
  // division the bounds are 9 and 25: a week passes with 10 to 24 spells.
  constexpr int inAWeek = Matches / 3;
  for (auto week = best.begin(); week != best.end(); week += inAWeek) {
    const auto count = std::count(week, week + inAWeek, true);
    EXPECT_GT(count, inAWeek / 3);
    EXPECT_LT(count, inAWeek * 9 / 10);
  }
}
