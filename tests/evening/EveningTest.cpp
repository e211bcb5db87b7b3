// A new player's first evening and the morning after, by touches alone: nothing is given to him on
// the side. With PICTURES=1 it leaves its pictures in build/pictures.
#include "club_board/board/ClubBoard.h"
#include "core/root/User.h"
#include "engine/ui/InputField.h"
#include "evening/Friend.h"
#include "match/words/TurnValidation.h"
#include "support/ClubRoom.h"
#include "support/Lobby.h"
#include "support/Newcomer.h"
#include "support/Shopping.h"
#include "support/Table.h"

namespace {
// Each step is a method that goes on from where the one before left the player: the challenge
// needs the friend, and the club word needs the club. Progress is mostly checked in the server's
// rows, not just on the screen.
class Evening : public Lobby {
 protected:
  void learnTheGame();
  void winAndLose();
  void buyAPack();
  void claimAMission();
  void befriend(Friend& other);
  void challenge(Friend& other);
  void foundAClub(Friend& other);
  void layAClubWord();
  void comeBackTomorrow();

 private:
  // Unlike game.touch, this first lets the game go on for 6 seconds and then until the path can be
  // touched, so it suits the first touch after a change of place.
  void touch(const std::string& path) {
    game.goOnFor(6);
    game.goOnUntil([&] { return RealGame::CanTouch(path); });
    game.touch(path);
  }
  void goHome() {
    game.goOnUntil([] { return Scene::Find("contextMain") && arrived(); });
  }
  void buy(int item) { game.touch(Shopping::item(item) + "/buy"); }
  // The variable need only be present; its value is not looked at, so PICTURES=0 takes pictures
  // too.
  void look(const std::string& name) {
    if (getenv("PICTURES")) game.picture("evening_" + name + ".png");
  }
  // Reads the server's row, and a column without a number counts as 0, so a player who has no such
  // row yet needs no special case.
  int64_t stored(const char* set, const char* key, const char* column) {
    return game.backend.row(game.me(), set, key)[column].toLong().value_or(0);
  }
  int64_t stat(const char* name) { return stored("stats", name, "c"); }

  Table table{game};
};

void Evening::learnTheGame() {
  Newcomer(game).playThrough();
  goHome();
  EXPECT_EQ(stored("personal", "", "mainTutorial"), 1);
}

void Evening::winAndLose() {
  // Taken before the first match, as the checks below count what the two matches add.
  const int64_t plays = stat("plays"), wins = stat("wins");
  touch("sharedPanelPlay/play");
  for (int round = 1; round <= 4; ++round) {
    game.goOnUntil(Table::IsMyTurn);
    game.goOnFor(2);
    ASSERT_TRUE(table.layBestMove());
    if (round == 4) look("match");
    table.submit();
    // Waits for the turn to pass. Otherwise the next round would find it still his turn and go on
    // too early.
    game.goOnUntil([] { return !Table::IsMyTurn(); });
  }
  table.playToTheEnd();
  goHome();
  EXPECT_EQ(stat("wins"), wins + 1);
  const int64_t trophies = stored("currencies", "7", "amount");
  EXPECT_GT(trophies, 0);

  touch("sharedPanelPlay/play");
  game.goOnUntil(Table::IsMyTurn);
  // Without a move the match ends by itself. It adds to the plays but not to the wins, hence plus
  // 2 and plus 1 over the two matches.
  game.goOnUntil([] { return !Scene::Find("contextPlay"); });  // he lets his time run out
  goHome();
  EXPECT_EQ(stat("plays"), plays + 2);
  EXPECT_EQ(stat("wins"), wins + 1);
  game.goOnFor(8);
  look("home");
}

void Evening::buyAPack() {
  constexpr int gemsForMoney = 9, packOfThree = 14, coinsForMoney = 2;
  touch("sharedMainNavigator/buttonShop");
  for (int item : {gemsForMoney, coinsForMoney}) {
    game.goOnFor(4);
    game.answer("Buy");
    buy(item);
    game.await("modalItemsReceived");
    game.goOnUntil([] { return !Scene::Find("modalItemsReceived"); });
  }
  // Read only after both purchases for money, which may change the gems. The pack must then cost
  // exactly 40 of them and bring 3 spells.
  const int64_t gems = stored("currencies", "2", "amount");
  const double spells = Game::Me->getRowSet("spells").sum("amount");
  game.goOnFor(4);
  buy(packOfThree);
  game.goOnUntil("modalPackOpen/StateDone");
  game.run(1);
  look("pack");
  game.touch("modalPackOpen/StateDone/claim");
  EXPECT_EQ(Game::Me->getRowSet("spells").sum("amount"), spells + 3);
  EXPECT_EQ(stored("currencies", "2", "amount"), gems - 40);
}

void Evening::claimAMission() {
  touch("sharedMainNavigator/buttonPlay");
  touch("missionBadge/StateReady");
  game.touch("modalItemsReceived/StateDone/claim");
  EXPECT_EQ(game.backend.count("MissionClaim"), 1);
}

void Evening::befriend(Friend& other) {
  other.send("SetName", {{"name", "Pip Quill"}, {"method", "2"}});
  touch("sharedMainNavigator/buttonFriends");
  touch("sharedPanelFriends/doors/search");
  // Typed in small letters on purpose of the check: the search has to find the name whatever its
  // case.
  type("modalUserSearch/body/query/input", "pip quill");
  game.touch("modalUserSearch/body/query/search");
  game.touch("chickletUserSearch(Clone)/StateNotFriends");
  game.touch("modalUserSearch/close");
  other.touch("sharedMainNavigator/buttonFriends");
  other.touch("chickletFriends(Clone)/StateAsked/accept");
}

void Evening::challenge(Friend& other) {
  const int64_t plays = stat("plays");
  touch("chickletFriends(Clone)/StateFriends/challenge");
  other.touch("StateIncoming/accept");
  game.goOnUntil(Table::IsMyTurn);
  EXPECT_EQ(table.them().who()->name(), "Pip Quill");
  table.playToTheEnd();
  // Nobody moves for the friend here: his app plays by itself, so points on his side show that his
  // moves arrive in this match.
  EXPECT_GT(table.them().points(), 0);
  goHome();
  EXPECT_EQ(stat("plays"), plays + 1);
}

void Evening::foundAClub(Friend& other) {
  touch("sharedMainNavigator/buttonClub");
  touch("StateNoClub/join");
  game.touch("modalAllianceSearch/body/create");
  type("modalAllianceCreate/body/name/input", "Paper Boats");
  game.touch("modalAllianceCreate/buttons/create");
  touch("modalAllianceInfo/close");
  // The number comes from the player's own app after founding. The friend joins with it, and the
  // server's row for him must then name the same club.
  const std::string club = std::to_string(Game::Me->getInt("alliance"));
  other.send("AllianceJoin", {{"allianceId", club}, {"passcode", ""}});
  EXPECT_EQ(game.backend.row(std::stoll(other.id()), "users")["alliance"].toText(), club);
}

void Evening::layAClubWord() {
  ClubRoom club = ClubRoom::OfThePlayer(game);
  for (int letter : {1, 3, 19, 20})
    game.give("letter_tiles", std::to_string(letter), {{"amount", 1}});  // ACST
  game.goOnFor(5);
  for (int draws = 0; draws < 3; ++draws) {
    game.tap(club.pixelOf("sharedClubBoardTiles/convertor"));
    game.goOnFor(1.5f);
  }
  std::string hand = club.hand();
  // std::includes needs both sides sorted. It also counts repeats: a hand of ACST does not cover
  // TATS, whose sorted letters ASTT need a second T.
  std::ranges::sort(hand);
  const auto& words = TurnValidation::Dictionary(TurnValidation::Dictionaries::AI);
  // The word is taken by value, so sorting its letters leaves the dictionary's entry as it is and
  // the found word can still be laid in its own order.
  const auto word = std::ranges::find_if(words, [&](std::string letters) {
    std::ranges::sort(letters);
    return letters.size() == 4 && std::ranges::includes(hand, letters);
  });
  ASSERT_NE(word, words.end()) << hand;
  club.lay(*word, 9, 10);
  game.run(1);
  look("club");
  game.touch("sharedPanelClub/StateClub/bottom/submit");
  game.goOnFor(10);
  EXPECT_EQ(stat("club_words"), 1);
  EXPECT_EQ(club.inApp().size(), 4u);
}

void Evening::comeBackTomorrow() {
  // One day in seconds.
  game.launch(86400);
  game.touch("guest");
  game.goOnUntil("modalPreviousResults");
  game.await([] { return RealGame::CanTouch("modalPreviousResults/continue"); });
  game.run(0.5f);
  look("result");
  game.touch("modalPreviousResults/continue");
  goHome();
}

TEST_F(Evening, OfANewPlayer) {
  learnTheGame();
  winAndLose();
  buyAPack();
  claimAMission();
  {
    // The friend lives only in this block, so his app no longer follows the game's frames when the
    // game is launched anew for the next day.
    Friend pip(game);
    befriend(pip);
    challenge(pip);
    foundAClub(pip);
    layAClubWord();
  }
  comeBackTomorrow();
}
}  // namespace
