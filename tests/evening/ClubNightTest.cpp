// Five members, each with the whole app, drag words onto their club's board and submit them at the
// same moment.
#include <deque>

#include "core/root/User.h"
#include "evening/Friend.h"
#include "support/ClubRoom.h"

namespace {
class ClubNight : public testing::Test {
 protected:
  using Tiles = ClubRoom::Tiles;

  ClubNight() {
    const std::string clubId = std::to_string(Game::Me->getInt("alliance"));
    // The seed also names the folder of the friend's app, so each member needs one of his own.
    for (int seed = 1; seed <= 5; ++seed) {
      Friend& member = members.emplace_back(game, seed);
      member.send("AllianceJoin", {{"allianceId", clubId}, {"passcode", ""}});
      change(member, [](auto row) {
        row("achievements", "31").set("claimed", 1);
        row("stats", "club_tiles_converted").set("c", 7);
        row("stats", "club_words").set("c", 1);
      });
    }
    everybody({{"touch", "sharedMainNavigator/buttonClub"}}, 3);
    everybody({{"wheel", -20}}, 1);  // until all of the board is in sight
  }

  // Edits the member's rows directly on the server; the work is handed a function that finds a row
  // by set and key. His app learns of it only through the GetMe that follows, and the 0.3 seconds
  // leave room for one of his steps, which are 0.25 apart.
  template <class Work>
  void change(Friend& member, Work work) {
    game.backend.change([&](backend::Rows& rows) {
      work([&](const char* set, const std::string& key) -> backend::Row& {
        return rows.row(backend::player(std::stoi(member.id())), set, key);
      });
    });
    member.wish({{"send", "GetMe"}});
    game.run(0.3f);
  }
  // All wishes are set before the clock moves, so the members act in the same stretch of time.
  // Friend::ask would wait for one after the other.
  void everybody(const Map& wish, float seconds) {
    for (Friend& member : members) member.wish(wish);
    game.run(seconds);
  }

  // Writes all 26 letters, zeros included, or tiles from an earlier round would stay in the hand.
  // A word with two of letter 5 sets that row to 2 and the rows of absent letters to 0.
  void deal(Friend& member, const Tiles& word) {  // in place of what he holds
    change(member, [&](auto row) {
      for (int letter = 1; letter <= 26; ++letter)
        row("letter_tiles", std::to_string(letter))
            .set("amount", std::ranges::count(word, letter, &Tiles::value_type::second));
    });
  }
  static Tiles seenBy(const Friend& member) {
    Tiles tiles;
    // A tile is column, row and letter. A place that is reported twice fails here, as the map
    // refuses the second.
    for (const Value& tile : member.report()["club"]["locked"].list())
      EXPECT_TRUE(tiles
                      .emplace(backend::Crossword::Place{*tile.at(0).toInt(), *tile.at(1).toInt()},
                               *tile.at(2).toInt())
                      .second);
    return tiles;
  }

  RealGame game;
  ClubRoom club{game};
  // Each Friend hands its own address to the frame subscription, so it must not move; a deque
  // leaves its elements in place as it grows. Being declared last, the members go before the game
  // they refer to.
  std::deque<Friend> members;
};

TEST_F(ClubNight, EveryBoardEqualsTheServersAndNoTileIsLostOrDoubled) {
  size_t refused = 0;
  for (int round = 0; round < 3; ++round) {
    const Tiles before = club.onServer();
    std::vector<Tiles> words;
    // The words are all chosen against the same board without regard to each other, so they may
    // claim the same cells.
    for (Friend& member : members) deal(member, words.emplace_back(club.anyWord(before)));
    game.run(1.5f);  // the tiles fly into the hands
    for (size_t i = 0; i < members.size(); ++i) {
      List tiles;
      for (auto [place, letter] : words[i]) tiles.push_back(List{place.col, place.row, letter});
      members[i].wish({{"lay", tiles}});
    }
    game.run(4);
    const int submitted = game.backend.count("ClubWordSubmit");
    everybody({{"touch", "sharedPanelClub/StateClub/bottom/submit"}}, 2);
    // The refused submits count too: all five must have reached the server, or the round would
    // prove nothing about simultaneous ones.
    ASSERT_EQ(game.backend.count("ClubWordSubmit"), submitted + 5);

    const Tiles after = club.onServer();
    auto isUpToDate = [&](const Friend& member) {
      return member.report()["club"]["ready"] == true && seenBy(member) == after;
    };
    game.await([&] { return std::ranges::all_of(members, isUpToDate); });
    size_t laid = 0;
    for (size_t i = 0; i < members.size(); ++i) {
      const int held = club.handOnServer(std::stoi(members[i].id()));
      EXPECT_EQ(members[i].report()["club"]["hand"], held);
      EXPECT_TRUE(held == 0 || held == int(words[i].size())) << "who loses a cell keeps his tiles";
      held ? ++refused : laid += words[i].size();
    }
    // The board grows by exactly the words of those whose hands are now empty. If words of 4, 5
    // and 3 tiles went through, it has 12 more.
    EXPECT_EQ(after.size(), before.size() + laid);
    everybody({{"read", true}}, 0.5f);  // who was refused is told so
    EXPECT_GT(laid, 0u);
  }
  // Some word must have been refused in the three rounds, or the clash would never have been
  // tried.
  EXPECT_GT(refused, 0u);
}
}  // namespace
