/*
 * Plays the club board through the running app and compares what the player sees with what the
 * server holds. RealGame supplies touches, frames and troubles of the backend; ClubRoom deals
 * tiles, plays for other members and reads the board on both sides. A test deals the hand, opens
 * the panel, lays tiles and submits them. Answers and animations need frames, so game.run or
 * game.await stands between an action and the check of its result.
 */
#include <gtest/gtest.h>

#include "club_board/board/ClubBoard.h"
#include "club_board/board/ClubBoardCell.h"
#include "club_board/board/ClubBoardFactory.h"
#include "club_board/board/ClubBoardManager.h"

#include "backend/events/Standings.h"
#include "backend/people/Club.h"
#include "base/Random.h"
#include "club_board/hand/ClubTileGift.h"
#include "club_board/views/SharedClubBoard.h"
#include "club_board/views/SharedClubBoardCell.h"
#include "club_board/views/SharedClubTile.h"
#include "club_board/words/ClubTurnValidation.h"
#include "core/dialogs/MonoModal.h"
#include "core/root/Context.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "engine/scene/Scene.h"
#include "engine/system/Device.h"
#include "engine/ui/Button.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "engine/ui/Input.h"
#include "engine/ui/SpriteRenderer.h"
#include "engine/ui/Text.h"
#include "main_screen/arrival/MainQueue.h"
#include "main_screen/shell/MainUserInterface.h"
#include "main_screen/shell/SharedMainNavigator.h"
#include "server/commands/ServerBase.h"
#include "social/clubs/Alliance.h"
#include "social/clubs/ModalAllianceCard.h"
#include "support/ClubRoom.h"
#include "support/Shopping.h"
#include "support/Table.h"
#include "tutorial/engine/Tutorial.h"

namespace {
using Trouble = RealServer::Trouble;
const std::string tryAgain = "There was an error. Please try again.";

// The middle of the board, (10, 10), is a start cell.
class ClubBoardTest : public testing::Test {
 protected:
  // Tests about a new member's hints call hold and open themselves, without seasoned().
  void openWith(std::string_view letters) {
    club.seasoned();
    club.hold(letters);
    club.open();
  }
  void submit() { game.touch("sharedPanelClub/StateClub/bottom/submit"); }
  // Reads the text before it touches okay, since that closes the dialog. Each call thus uses up
  // one dialog, and the next call waits for another. The short run at the end gives it time to go.
  std::string message() {
    game.await("modalMessage");
    std::string text = game.text("modalMessage/body");
    game.touch("modalMessage/buttons/okay");
    game.run(0.3f);
    return text;
  }
  // Asks the server's tables, not the app. A row that is not there counts as 0.
  int amount(std::string_view set, std::string_view key) {
    return game.backend.row(game.me(), set, key)["amount"].toInt().value_or(0);
  }
  void returnToMainScreen() {
    Game::reloadScene("contextMain");
    game.run(0.1f);
  }
  void leaveTheMatch() {  // which may wait
    returnToMainScreen();
    game.touch("modalConfirm/buttons/cancel");
  }
  // Asks the Context at every call instead of keeping the object, because tests reload the scene
  // between two uses.
  static ClubTurnValidation& rules() { return *Context::Get<ClubTurnValidation>(); }

  RealGame game;
  // Made from the game, so it must be declared after it.
  ClubRoom club{game};
};
}  // namespace

TEST_F(ClubBoardTest, ThePanelDoesNotOutliveASignIn) {
  openWith("CAT");
  // Holding GetMe back stretches the sign-in, so that there is a time without a Context in which
  // to look for the panel.
  game.backend.trouble = [](const std::string& command) {
    return command == "GetMe" ? Trouble::Delay : Trouble::None;
  };
  for (int question = 0; question < 2; ++question) game.answer("Allow");  // profile and address
  game.touch("sharedMetaTopBar/buttonSettings");
  game.touch("facebook/connect");
  game.await([] { return !Game::Context(); });
  // The panel may still be there in the frame in which the Context goes; one frame later it must
  // not.
  game.frame();
  EXPECT_FALSE(Scene::Find("sharedPanelClub"));
  game.await("sharedPanelPlay");
}

TEST_F(ClubBoardTest, WhoSwipesThereDuringTheArrivalGetsTheBoardAtItsEnd) {
  club.seasoned();
  const auto word = ClubRoom::Word("GARDEN", 7, 10);
  club.play(club.member(), word);
  game.give("freebies", "1", {{"last", 0}});  // it holds the arrival up
  game.enter();
  game.await("modalFreebie");
  MainUserInterface::Navigator()->toIndex(SharedMainNavigator::Club);
  game.await("sharedPanelClub/StateClub/noBoard");
  // The next sync is refused, and still the board has to be there when the arrival is over.
  game.backend.next("ClubBoardSync", Trouble::Refusal);
  game.goOnUntil("sharedPanelClub/StateClub/bottom/draw");
  EXPECT_FALSE(Scene::Find("sharedPanelClub/StateClub/noBoard"));
  // The word was played before the app started, so it can only have come with the board.
  game.await([&] { return club.inApp() == word; });
}

TEST_F(ClubBoardTest, ANewMemberDrawsAHandAndIsRewardedForAWord) {
  // Five tiles and the two drawn below make a full hand of 7.
  club.hold("ARDEN");
  club.open();
  EXPECT_EQ(game.text("sharedFloatingMessage/message"), "Start by drawing 2 Club Tiles.");
  game.picture("club_draw.png");
  for (int i = 0; i < 2; ++i) {
    game.tap(club.pixelOf("sharedClubBoardTiles/convertor"));
    game.run(1.1f);
  }
  EXPECT_EQ(club.board().tilesHand.size(), 7u);
  EXPECT_EQ(game.text("sharedFloatingMessage/message"), "Earn coins by playing a 4+ letter word");

  EXPECT_FALSE(Scene::Find("sharedClubBoardBackground/content/loading"));
  // D, A, R, E take columns 8 to 11 and N column 12, which reads DAREN and glows as invalid.
  // Dragging N onto the E at column 11 swaps the two and gives DARNE.
  club.lay("DARE", 8, 10);
  club.lay("N", 12, 10);
  EXPECT_EQ(club.board().getCell(8, 10)->tile->sharedTile->glow(), SharedClubTile::Glow::Invalid);
  club.drag(club.pixelOf(12, 10), club.pixelOf(11, 10));  // they change places
  EXPECT_EQ(rules().placedWords().primaryWord.text(), "DARNE");
  game.tap(club.pixelOf("sharedClubBoardTiles/shuffle"));  // calls them back
  game.run(0.3f);
  club.lay("REDAN", 8, 10);
  game.run(0.6f);
  // Both are noted before the submit: the preview must equal what the server grants, and the coins
  // must not rise before they have flown in.
  const int preview = rules().points(), coins = amount("currencies", "1");
  EXPECT_EQ(club.board().getCell(8, 10)->tile->sharedTile->glow(), SharedClubTile::Glow::Valid);
  const Node& light =
      *club.board().getCell(8, 10)->tile->sharedTile->node().find("body/front/validGlow");
  EXPECT_GT(light.get<SpriteRenderer>()->alpha(), 0.9f);
  EXPECT_EQ(game.text("bottom/points/number"), std::to_string(preview));
  game.picture("club_laid.png");

  submit();
  EXPECT_TRUE(message().starts_with("Great Word!"));
  game.await("sharedClubSubmitReward");
  game.run(0.5f);
  game.picture("club_payout.png");
  // REDAN covers columns 8 to 12, so (10, 10) is its middle letter.
  EXPECT_NEAR(club.pixelOf(10, 10).y, Stage::pixel({0, 2}).y, 2) << "the word is in the middle";
  const Button& standings = *game.node("StateClub/sheet/standings").below<Button>();
  EXPECT_FALSE(standings.usable()) << "one thing after the other";
  // Until they have flown.
  EXPECT_EQ(Game::Me->getRowSet("currencies").get(1)->getInt("amount"), coins);
  game.await("sharedLengthBonus");
  EXPECT_EQ(game.reads("sharedLengthBonus"), "5 Letter Bonus | +25%");
  game.run(0.9f);
  game.picture("club_length.png");
  game.run(4.2f);
  game.picture("club_first.png");
  std::string counted;
  // Goes on frame by frame until the reward is gone and keeps the last number seen, which is where
  // the counter ended.
  for (; Scene::Find("sharedClubSubmitReward"); game.frame())
    counted = game.text("sharedClubSubmitReward/content/plate/number");
  EXPECT_EQ(counted, std::to_string(preview));
  game.await("sharedClubWordToast");
  EXPECT_FALSE(Scene::Find("sharedClubWordToast/container/row/like")) << "one's own word";
  game.run(1.2f);
  game.picture("club_rewarded.png");
  EXPECT_EQ(game.text("sharedClubWordToast/container/row/points"), std::to_string(preview));
  EXPECT_EQ(game.text("strip/score"), std::to_string(preview));
  EXPECT_EQ(game.text("strip/tiles/count"), "5");
  EXPECT_FLOAT_EQ(game.node("content/veil").need<SpriteRenderer>().alpha(), 0);
  EXPECT_GT(Game::Me->getRowSet("currencies").get(1)->getInt("amount"), coins);
  EXPECT_EQ(club.member().last("p2p")["word"], "REDAN");
  // The figures on the club's card come with this sync, not with the word itself.
  ServerBase::AllianceSync();
  game.run(0.2f);
  EXPECT_EQ(Game::Me->alliance()->getRowSet("stats").getOrCreate("words_played")->getInt("c"), 1)
      << "for its card";
  EXPECT_EQ(club.inApp(), club.onServer());
  // Five of the seven tiles were played.
  EXPECT_EQ(club.board().tilesHand.size(), 2u);
  // A dimmed front marks a tile that is locked on the board; those in the hand must not have it.
  auto dimmed = [](const ClubTile& tile) {
    return tile.sharedTile->node().find("body/front/dimmer")->get<SpriteRenderer>()->alpha() > 0;
  };
  EXPECT_TRUE(dimmed(*club.board().getCell(8, 10)->tile)) << "it is laid for good";
  EXPECT_FALSE(dimmed(*club.board().tilesHand[0]));
  game.await([] { return !Scene::Find("sharedClubWordToast"); }, 5);
  EXPECT_TRUE(standings.usable());
}

TEST_F(ClubBoardTest, ANewMemberWhoseHandIsFilledByAGiftNeedNotDraw) {
  club.hold("GARDEN");
  club.open();
  // Six tiles are held, so one is missing to a full hand.
  EXPECT_TRUE(
      game.text("sharedFloatingMessage/message").starts_with("Start by drawing 1 Club Tile"));
  // The seventh tile comes from outside, so the hint to draw has lost its point and must let the
  // player go on.
  club.hold("S");
  game.run(1);
  EXPECT_TRUE(Context::Get<ClubBoardManager>()->inputActive());
  // Leaving the panel and coming back brings the next hint, as if the tiles had been drawn.
  game.touch("sharedMainNavigator/buttonPlay");
  game.run(1);
  club.open();
  game.run(1);
  EXPECT_EQ(game.text("sharedFloatingMessage/message"), "Earn coins by playing a 4+ letter word");
  game.touch("sharedFloatingMessage/gotIt");
  game.await([] { return !Scene::Find("sharedFloatingMessage"); }, 2);
}

TEST_F(ClubBoardTest, TheHandOfTheHintFollowsItsButtonWhenTheWindowChanges) {
  club.hold("CAT");
  club.open();
  game.await("sharedFloatingMessage");
  game.run(1.5f);
  // The shapes differ in width and height, so a place worked out once would be wrong after the
  // next change. The hand may be up to 60 pixels from the button.
  for (auto [width, height] : {std::pair{1080.f, 1920.f}, {1536.f, 2048.f}, {1080.f, 2340.f}}) {
    game.screen(width, height);
    game.run(1);
    const Vector hand = game.node("sharedFloatingMessage/pointer").toScreen();
    EXPECT_LT(distance(hand, club.pixelOf("sharedClubBoardTiles/convertor")), 60)
        << width << " x " << height;
  }
}

TEST_F(ClubBoardTest, AnotherMembersWordFliesInAndTakesItsCells) {
  openWith("CAT");
  // Down leads to lower rows: C lies on (10, 11), A on (10, 10) and T on (10, 9). GARDEN from (7,
  // 10) puts its D on (10, 10), so the A returns to the hand while C and T stay laid.
  club.lay("CAT", 10, 11, true);
  const Map reply = club.play(club.member(), ClubRoom::Word("GARDEN", 7, 10));
  ASSERT_EQ(reply["code"], 1);
  game.run(2.5f);
  game.picture("club_toast.png");
  EXPECT_EQ(game.reads("sharedClubWordToast"),
            "Ines played \"GARDEN\" | " + *reply["points"].toText());
  game.tap("sharedClubWordToast/container/row/like/StateLike");
  game.run(0.2f);
  // The like reaches the member as a message of its own.
  EXPECT_EQ(club.member().last("p2p")["cmd"], "NJ");
  EXPECT_EQ(club.inApp(), club.onServer());
  EXPECT_EQ(club.board().getPlacedTiles().size(), 2u);
  EXPECT_TRUE(club.inHand('A').slot);
  // The cell belongs to the G of GARDEN, and a tile dropped there must not replace it.
  club.dragTile('A', club.pixelOf(7, 10));
  EXPECT_EQ(club.inApp(), club.onServer()) << "what lies there stays";
  game.tap(club.pixelOf(7, 10));
  EXPECT_EQ(message(), "This tile was played by Ines");
  club.board().slots->recall();
  // The A stands right above the D, so the word reads AD downwards.
  club.put(ClubRoom::Word("A", 10, 11));
  EXPECT_EQ(rules().placedWords().primaryWord.text(), "AD") << "which the others will read";
  club.board().slots->recall();
  // Row 9 lies directly below GARDEN, so each letter also forms a word of two with the one above
  // it. CATS itself is a word; it fails by what it crosses.
  club.put(ClubRoom::Word("CATS", 7, 9));
  submit();
  EXPECT_TRUE(message().ends_with(" is not a real word.")) << "GC, RT and DS cross it";
}

TEST_F(ClubBoardTest, AWordLaidWhileTheLineWasAwayComesWithIt) {
  openWith("");
  // Without its sockets the app cannot be told of the word, so it has to fetch it later by itself.
  game.backend.cutSockets();
  const auto word = ClubRoom::Word("GARDEN", 7, 10);
  ASSERT_EQ(club.play(club.member(), word)["code"], 1);
  game.await([&] { return club.inApp() == word; });
}

TEST_F(ClubBoardTest, AWordOfAMemberWhoIsBlockedComesAllTheSame) {
  openWith("");
  // Blocking a member may silence them but must not hide their tiles, or the two boards would
  // differ.
  ServerBase::FriendListBlock(std::to_string(club.member().id()));
  game.run(0.2f);
  const auto word = ClubRoom::Word("GARDEN", 7, 10);
  ASSERT_EQ(club.play(club.member(), word)["code"], 1);
  game.frame(4 * 30, 0.25f);
  game.await([&] { return club.inApp() == word; });
}

TEST_F(ClubBoardTest, SaysWhatIsWrongWithAPlay) {
  openWith("CATS");
  // Each play breaks one rule. The dot in CA.TS leaves a cell free. CATS in row 12 covers columns
  // 8 to 11 and misses the start at (10, 10). STAC and CAT run down from row 12 through the start,
  // so their place is right and only the word is at fault.
  const struct {
    ClubRoom::Tiles tiles;
    const char* text;
  } cases[] = {
      {{{{10, 10}, 3}, {{11, 11}, 1}}, "All letters must be placed in a single line."},
      {ClubRoom::Word("CA.TS", 10, 10), "Letters placed on the board must touch another letter."},
      {ClubRoom::Word("CATS", 8, 12),
       "You must connect your word to letters already on the board."},
      {ClubRoom::Word("STAC", 10, 12, true), "STAC is not a real word."},
      {ClubRoom::Word("CAT", 10, 12, true),
       "Words played on Club Boards must be at least 4 letters long."}};
  EXPECT_FALSE(game.node("bottom/submit").need<Button>().interactable()) << "nothing is laid yet";
  for (const auto& [tiles, text] : cases) {
    // What the case before laid goes back first; a refused word stays on the board.
    club.board().slots->recall();
    club.put(tiles);
    submit();
    EXPECT_EQ(message(), text);
    EXPECT_NE(club.play(club.member(), tiles)["code"], 1) << text;  // the server agrees
  }
  // The app finds all these mistakes by itself and sends nothing.
  EXPECT_EQ(game.backend.count("ClubWordSubmit"), 0);
}

TEST_F(ClubBoardTest, TheHandMakesRoomDiscardsAndGivesBackWhatIsRefused) {
  openWith("ABCDE");
  ASSERT_EQ(club.hand(), "ABCDE..");
  // A takes the slot of D, and D and E each move one to the right into the free ones. The slot A
  // left stays empty, which gives .BCADE. and not a closed row.
  club.dragTile('A', Stage::pixel(club.inHand('D').sharedTile->node().worldPosition()));
  EXPECT_EQ(club.hand(), ".BCADE.");
  // Only the first discard is refused: B comes back, five tiles remain, and the same B can be
  // thrown away in the second round.
  game.backend.next("ClubTileDiscard", Trouble::Refusal);
  for (const int left : {5, 4}) {
    club.dragTile('B', club.pixelOf("sharedClubBoardTiles/discard"));
    game.touch("modalConfirm/buttons/okay");
    if (left == 5) {
      EXPECT_EQ(message(), tryAgain);
    }
    game.run(0.5f);
    EXPECT_EQ(int(club.board().tilesHand.size()), left);
    EXPECT_EQ(club.handOnServer(game.me()), left);
  }
  EXPECT_TRUE(game.played("sfxTrashTile"));
  game.tap(club.pixelOf("sharedClubBoardTiles/discard"));
  EXPECT_EQ(game.text("sharedClubMaxTiles"), "Drag a tile here to discard it");
  game.tap(club.pixelOf("sharedClubBoardTiles/shuffle"));
  // Shuffling gathers the tiles about the middle: four of them in seven slots take 2 to 5.
  EXPECT_EQ(club.hand().find_first_not_of('.'), 2u);
  EXPECT_EQ(club.hand().find_last_not_of('.'), 5u);
  // Row 1 of letter_tiles counts the A. The hand has to follow the server even when nothing was
  // done here.
  game.give("letter_tiles", "1", {{"amount", 0}});  // by another device
  game.run(0.5f);
  EXPECT_EQ(club.hand().find('A'), std::string::npos);
}

TEST_F(ClubBoardTest, TheButtonCallsBackWhatLiesOnTheBoardAndShufflesOtherwise) {
  openWith("CATSE");
  auto press = [&] {
    game.tap(club.pixelOf("sharedClubBoardTiles/shuffle"));
    game.run(0.5f);
  };
  // Counts how often the sound was played so far, which tells shuffling from calling back.
  auto shuffles = [&] { return game.played("sfxTileShuffle"); };
  auto showsRecall = [&] { return game.node("shuffle/recall").scale().x > 0.5f; };
  auto showsPoints = [&] { return game.node("bottom/points").scale().x > 0.5f; };
  club.lay("CATS", 10, 10);
  game.run(0.5f);
  EXPECT_TRUE(showsRecall() && showsPoints());
  press();
  // Called back, the tiles return to the slots they came from, in their old order.
  EXPECT_EQ(club.hand(), "CATSE..");
  EXPECT_EQ(shuffles(), 0);
  EXPECT_FALSE(showsPoints());
  EXPECT_FALSE(showsRecall());
  press();
  // Five tiles in seven slots begin at slot 1.
  EXPECT_EQ(club.hand().find_first_not_of('.'), 1u) << "about the middle";
  EXPECT_EQ(shuffles(), 1);
}

TEST_F(ClubBoardTest, AGiftThatIsCalledOffOrRefusedComesBack) {
  openWith("AB");
  game.press(Stage::pixel(club.inHand('A').sharedTile->node().worldPosition()));
  // The finger stays 40 pixels off the middle of the button in both directions, which still counts
  // as being on it.
  game.moveTo(club.pixelOf("sharedClubBoardTiles/gift") + Vector{40, -40});
  game.run(0.6f);
  game.picture("club_gift.png");
  EXPECT_EQ(game.played("sfxTilePickup"), 1);
  game.lift();
  game.touch("modalConfirm/buttons/cancel");
  game.run(0.3f);
  // The position is relative to the slot, so zero means that the tile lies exactly in it again.
  EXPECT_EQ(club.inHand('A').sharedTile->node().position(), Vector());

  // The tile leaves the hand at once, before the server has answered. The refusal then has to
  // bring it back, which is why the hand is counted before and after the message.
  game.backend.next("GiftingSendAmount", Trouble::Refusal);
  ClubTileGift::SendGift(club.board(), club.inHand('A'),
                         Game::Me->authority().get<User>(club.member().id()));
  EXPECT_EQ(club.board().tilesHand.size(), 1u);
  EXPECT_EQ(message(), tryAgain);
  EXPECT_EQ(club.board().tilesHand.size(), 2u);
}

TEST_F(ClubBoardTest, ATileIsGivenToAMember) {
  openWith("AB");
  // The list offers only those who are friends as well as members, so a friendship is made first:
  // the member asks and the player accepts.
  club.member().send("FriendListAsk", {{"userId", std::to_string(game.me())}});
  ServerBase::FriendListReply(std::to_string(club.member().id()), 1);
  ServerBase::AllianceSync();
  game.press(Stage::pixel(club.inHand('A').sharedTile->node().worldPosition()));
  game.moveTo(club.pixelOf("sharedClubBoardTiles/gift") + Vector{40, -40});
  game.run(0.6f);
  game.lift();
  game.touch("modalConfirm/buttons/okay");
  game.await("chickletFriends(Clone)/StateSelectable");
  EXPECT_EQ(game.node("modalFriends/body/players/list/content").count(), 1u) << "friend and member";
  game.touch("chickletFriends(Clone)/StateSelectable");
  EXPECT_TRUE(message().starts_with("Successfully gifted to "));
  EXPECT_EQ(club.member().last("p2p")["cmd"], "GIFT");
  game.run(2);
  EXPECT_EQ(club.board().tilesHand.size(), 1u);
  EXPECT_EQ(amount("letter_tiles", "1"), 0);
}

TEST_F(ClubBoardTest, TheHintIsPaidOnceForEachWord) {
  openWith("CATS");
  const int hints = amount("currencies", "5");
  // The first attempt fails and must cost nothing; otherwise the count in the loop would be one
  // lower.
  game.backend.next("ClubInspireUnlock", Trouble::Refusal);
  game.touch("bottom/hint/button");
  EXPECT_EQ(message(), tryAgain);
  // The second round opens the hint that is already paid for, so the price is taken only once.
  for (int i = 0; i < 2; ++i) {
    game.touch("bottom/hint/button");
    game.run(1);
    game.picture("club_hint.png");
    const std::string last = game.text("columns/words3");
    // Measures the last line of the last column. Without a line break rfind gives npos, and adding
    // 1 makes that 0, so the whole text is measured. No word offered there may be shorter than
    // four letters.
    EXPECT_GE(last.size() - (last.rfind('\n') + 1), 4u) << last;
    MonoModal::CloseAll();
    game.run(0.5f);
    EXPECT_EQ(amount("currencies", "5"), hints - 1);
  }
  club.lay("CATS", 10, 10);
  submit();
  club.settle();
  // After a word has been played the next hint has to be paid again.
  EXPECT_FALSE(game.node("bottom/hint").find("StateBought")->shown());
}

TEST_F(ClubBoardTest, ARewardIsNotSeenOnOtherPanelsAndStillEnds) {
  openWith("CATSE");
  club.lay("CASTE", 10, 10);
  submit();
  game.await("sharedLengthBonus");
  // The panel is left in the middle of the reward. It becomes invisible but still exists, and so
  // it can be seen again on the way back.
  game.touch("sharedMainNavigator/buttonFriends");
  game.run(0.3f);
  EXPECT_FALSE(club.board().sharedClubBoard->node().shown());
  EXPECT_FLOAT_EQ(game.alpha("sharedClubSubmitReward"), 0);
  EXPECT_FLOAT_EQ(game.alpha("sharedLengthBonus"), 0);
  game.touch("sharedMainNavigator/buttonClub");
  EXPECT_FLOAT_EQ(game.alpha("sharedClubSubmitReward"), 1);
  game.touch("sharedMainNavigator/buttonFriends");
  // The reward has to come to its end even while nobody sees it, or the board would stay busy.
  game.await([] { return !Scene::Find("sharedClubSubmitReward"); });
  game.touch("sharedMainNavigator/buttonClub");
  game.run(1);
  // CASTE used all five tiles.
  EXPECT_TRUE(club.board().tilesHand.empty());
  EXPECT_NE(game.text("strip/score"), "0");
}

TEST_F(ClubBoardTest, AnEmptyHandSaysWhyAndOffersOnlyToDraw) {
  openWith("");
  const std::string why = "sharedClubBoardTiles/empty/why";
  EXPECT_EQ(game.text(why), "Draw letters to lay a word");
  EXPECT_FALSE(game.node("bottom/hint/button").need<Button>().interactable());
  EXPECT_FALSE(Scene::Find("bottom/submit"));
  game.picture("club_empty.png");
  // A refused draw must leave the button in working order for the second touch.
  game.backend.next("ClubTileConvert", Trouble::Refusal);
  game.touch("bottom/draw");
  EXPECT_EQ(message(), tryAgain);
  game.touch("bottom/draw");
  game.run(1);
  EXPECT_EQ(club.board().tilesHand.size(), 1u);
  EXPECT_TRUE(Scene::Find("bottom/submit") && !Scene::Find("bottom/draw"));
  // The hand is emptied again and the tokens, currency 4, are taken away, so now drawing is
  // impossible and the reason shown changes.
  club.board().tilesHand[0]->discard();
  game.give("currencies", "4", {{"amount", 0}});
  game.run(0.2f);
  EXPECT_EQ(game.text(why), "You have no letters left");
  club.hold("A");
  game.run(0.2f);
  EXPECT_FALSE(Scene::Find(why));
  EXPECT_TRUE(game.node("bottom/hint/button").need<Button>().interactable());
}

TEST_F(ClubBoardTest, TooManyTilesWaitUntilSomeAreDiscarded) {
  // These seven fill the hand, so the G and H that follow have to wait.
  openWith("AEEBCDF");
  club.hold("GH");
  game.await("modalTileResolver");
  game.run(0.4f);
  EXPECT_EQ(club.board().tilesHand.size(), 7u);
  EXPECT_FALSE(game.node("modalTileResolver/buttons/confirm").need<Button>().interactable())
      << "none is chosen yet";
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "Please select 2 tiles to discard.",
                      game.reads("modalTileResolver"));
  for (int taps = 0; taps < 2; ++taps)  // chosen, but then kept
    game.tap(game.node("modalTileResolver/body/tiles/content").child(0)->toScreen());
  // Exactly two must be chosen: one is too few, two are enough, a third is too many, and a second
  // tap on the third makes it right again.
  for (const auto& [tile, isEnough] : {std::pair(1, false), {2, true}, {3, false}, {3, true}}) {
    game.tap(game.node("modalTileResolver/body/tiles/content").child(size_t(tile))->toScreen());
    EXPECT_EQ(game.node("modalTileResolver/buttons/confirm").need<Button>().interactable(),
              isEnough);
  }
  game.picture("club_resolver.png");
  game.touch("modalTileResolver/buttons/confirm");
  game.run(0.5f);
  // Children 1 and 2 were the two E, so none is left on the server.
  EXPECT_EQ(amount("letter_tiles", "5"), 0);
  // Neither an E nor an empty slot is found: G and H have moved up into the places that became
  // free.
  EXPECT_EQ(club.hand().find_first_of("E."), std::string::npos) << club.hand();
}

TEST_F(ClubBoardTest, WithoutTokensADrawIsPaidByAnAdvertisementOrBought) {
  game.give("personal", "", {{"club_welcomed", 1}});
  game.give("currencies", "2", {{"amount", 100}});
  openWith("ABCDE");
  // The wait lets a draw, or the opening of an advertisement or dialog, come to its end before the
  // next tap.
  auto press = [&] {
    game.tap(club.pixelOf("sharedClubBoardTiles/convertor"));
    game.run(1.6f);
  };
  EXPECT_TRUE(game.node("convertor/seal/ad").shown());
  // This press only starts the advertisement. Its reward is claimed from a dialog, and the draw
  // needs the next press.
  press();
  game.run(3);
  game.touch("advertisement/card/buttons/close");
  game.touch("modalItemsReceived/StateDone/claim");
  game.await([] { return !Scene::Find("modalItemsReceived"); });
  press();
  EXPECT_EQ(club.board().tilesHand.size(), 6u);

  // The token is spent and no further advertisement is offered, so now the shop opens.
  press();
  game.await("modalQuickBuy");
  // The hand gets its seventh tile while the shop is open. After that a tap must say that the hand
  // is full and must neither draw nor sell.
  club.hold("A");
  game.touch("modalQuickBuy/close");
  game.run(0.5f);
  game.tap(club.pixelOf("sharedClubBoardTiles/convertor"));
  EXPECT_EQ(game.text("sharedClubMaxTiles"), "Your hand is full!");
  // Of all the presses so far a single one has drawn a tile.
  EXPECT_EQ(game.backend.count("ClubTileConvert"), 1);

  club.inHand('A').discard();
  game.run(1.6f);
  press();
  game.touch(Shopping::item(27) + "/buy");  // ten tokens
  // The purchase goes on to the draw that was wanted: ten tokens come in, one is used at once, and
  // nine remain.
  game.goOnUntil([&] { return club.board().tilesHand.size() == 7; });
  EXPECT_EQ(amount("currencies", "4"), 9);
}

TEST_F(ClubBoardTest, PansAndZoomsWithinItsLimits) {
  Device::Platform = Device::Kind::Android;
  openWith("");
  Node& grid = club.board().sharedClubBoard->node();
  // The middle of the board starts at half the width, 540, and follows the finger by 200 pixels.
  club.drag({300, 900}, {500, 1000});
  EXPECT_NEAR(club.pixelOf(10, 10).x, 540 + 200, 20);
  // Without a limit these four drags would move the board by 3600 pixels; its left edge must not
  // come as far as the middle of the screen.
  for (int i = 0; i < 4; ++i) club.drag({100, 900}, {1000, 900});
  EXPECT_LT(club.pixelOf(0, 10).x, 540);

  game.press(Vector{500, 900});
  game.press(Vector{600, 900}, 1);
  // The fingers start 100 pixels apart and end 450 apart, which would be a scale of 4.5 but stops
  // at 2. At a distance of 2 pixels it stops at 0.3.
  game.moveTo(Vector{950, 900}, 1);
  EXPECT_FLOAT_EQ(grid.scale().x, 2);
  game.moveTo(Vector{502, 900}, 1);
  EXPECT_FLOAT_EQ(grid.scale().x, 0.3f);
}

TEST_F(ClubBoardTest, GlidesOnAfterAFlickAndComesToRest) {
  openWith("");
  const float before = club.pixelOf(10, 10).x;
  game.press(Vector{300, 900});
  // The finger is lifted in full motion after 60 pixels.
  for (float x : {320, 340, 360}) game.moveTo(Vector{x, 900});
  game.lift();
  game.run(4);
  // More than the finger's own 60 pixels shows that the board glided on, and the upper limit that
  // it was slowed down.
  EXPECT_GT(club.pixelOf(10, 10).x, before + 80);
  EXPECT_LT(club.pixelOf(10, 10).x, before + 500);
}

TEST_F(ClubBoardTest, TheFingerThatStaysAfterAPinchPansButTapsNothing) {
  Device::Platform = Device::Kind::Android;
  club.play(club.member(), ClubRoom::Word("GARDEN", 7, 10));
  openWith("");
  game.press(club.pixelOf(8, 10));
  game.press(club.pixelOf(11, 10), 1);
  // The first finger leaves and the second stays on a tile for some frames. Lifting that one too
  // must not count as a tap on the tile.
  game.lift();
  game.frame(3);
  game.lift(1);
  game.run(0.2f);
  EXPECT_TRUE(MonoModal::OpenModals().empty()) << "who has played that tile was not asked";

  // Now the first finger stays. The board must follow it by just the 150 pixels it moves, without
  // a jump when the other one leaves.
  const Vector before = club.pixelOf(10, 10);
  game.press(club.pixelOf(8, 10));
  game.press(club.pixelOf(11, 10), 1);
  game.lift(1);
  game.frame();
  game.moveTo(club.pixelOf(8, 10) + Vector{0, 150});
  game.frame();
  EXPECT_NEAR(club.pixelOf(10, 10).y, before.y + 150, 1);
}

TEST_F(ClubBoardTest, TheWheelZoomsInSmallStepsAboutTheCellUnderTheMouse) {
  openWith("A");
  const Vector at = club.pixelOf(13, 12);
  // Zooming moves all cells except the one under the mouse, which has to stay within a pixel.
  Input::Wheel(at, -4);  // one notch
  game.frame(2);
  EXPECT_FLOAT_EQ(club.board().sharedClubBoard->node().scale().x, 0.9f);
  EXPECT_LT(distance(club.pixelOf(13, 12), at), 1);
  // The board has a scale of 0.9 now. A tile that has lain on it must not bring that size back to
  // the hand.
  club.lay("A", 10, 10);
  club.board().slots->recall();
  game.run(0.3f);
  EXPECT_FLOAT_EQ(club.inHand('A').sharedTile->node().scale().x, 1) << "as before";
}

TEST_F(ClubBoardTest, SurvivesAReloadInTheMiddleOfADragOrAReward) {
  openWith("CATSE");
  game.press(Stage::pixel(club.inHand('E').sharedTile->node().worldPosition()));
  game.moveTo(club.pixelOf(8, 8));
  // The scene goes while a tile hangs on the finger, and the finger is lifted only afterwards,
  // when what it held no longer exists.
  returnToMainScreen();
  game.lift();
  club.open();
  ASSERT_TRUE(club.inHand('E').sharedTile);

  club.lay("CATS", 10, 10);
  submit();
  game.await("sharedClubSubmitReward");
  // Here the word is already on the server, so after the reload the four tiles must be played and
  // only the E left.
  returnToMainScreen();
  club.open();
  EXPECT_EQ(club.board().tilesHand.size(), 1u);
  // The dot stands for the C of CATS on (10, 10), which makes COLD with three new tiles: 4 + 3 = 7
  // on the board.
  club.play(club.member(), ClubRoom::Word(".OLD", 10, 10, true));
  game.await("sharedClubWordToast", 2);
  club.settle();
  EXPECT_EQ(club.inApp().size(), 7u);
}

TEST_F(ClubBoardTest, AFirstWordIsNotPraisedWhenItsBoardWasClearedMeanwhile) {
  club.hold("REDANCE");
  club.open();
  club.lay("REDAN", 8, 10);
  // Cut off in both ways, the app does not learn that the board is filled and cleared, and goes on
  // showing the old one with the word laid on it.
  game.backend.reachable = false;
  game.backend.cutSockets();
  club.fillBoard();
  game.backend.reachable = true;
  // The submit is the first thing the server hears, and it concerns a board that is over.
  submit();
  EXPECT_EQ(message(), "The club board has changed in the meantime. Please try again.");
  game.touch("sharedBoardClearedStats/next");
  game.await([&] { return club.board().playable(); });
  game.run(1);
  // No word of this member has counted yet, so the hint to the first one has to come again.
  EXPECT_EQ(game.text("sharedFloatingMessage/message"), "Earn coins by playing a 4+ letter word");
}

TEST_F(ClubBoardTest, ControlsWorkAgainAfterARewardThatEndedOnAnotherPanel) {
  openWith("CATS");
  club.lay("CATS", 10, 10);
  // The first submit is refused and its tiles stay laid, so the second needs no new laying.
  game.backend.next("ClubWordSubmit", Trouble::Refusal);
  submit();
  EXPECT_EQ(message(), "The club board has changed in the meantime. Please try again.");
  submit();
  game.touch("sharedMainNavigator/buttonPlay");
  game.await("sharedClubWordToast");
  // The reward ran out while another panel was shown; on the return the buttons have to be usable
  // again.
  club.open();
  game.touch("StateClub/sheet/standings");
  game.await("modalClubTournament");
}

TEST_F(ClubBoardTest, ABoardClearedMeanwhileIsCelebratedAndTheNextOneGivesTheBonus) {
  openWith("CATS");
  // The player sits in a match while the others fill the board, so the celebration has to wait for
  // the return.
  Table(game).begin();
  club.fillBoard();
  // Reads a column from the club's own rows on the server.
  auto ofClub = [&](const char* set, const std::string& key, const char* column) {
    return backend::Rows(game.backend.world())
        .row({"alliance", std::stoll(Game::Me->alliance()->id())}, set, key)
        .whole(column);
  };
  EXPECT_EQ(ofClub("stats", "event_score", "c"),
            ofClub("event_stats", std::to_string(club.member().id()), "score") + 500);
  backend::Rows rows(game.backend.world());
  EXPECT_TRUE(backend::Club::Find(game.backend.world(), rows, Game::Me->getInt("alliance"))
                  ->hasLogged(backend::Club::Entry::BoardCleared,
                              {{"board", 1}, {"user", club.member().id()}}));
  leaveTheMatch();
  club.open();
  game.await("sharedBoardClearedStats");
  // The full board is shown once more, although the server has already begun the next one.
  EXPECT_GE(club.inApp().size(), 160u);
  game.run(2);
  EXPECT_LT(club.pixelOf("sharedClubBoardTiles").y, 0) << "the hand makes way";
  game.picture("club_cleared.png");
  game.run(6.2f);
  game.picture("club_awards.png");
  EXPECT_EQ(game.text("sharedBoardClearedStats/sheet/title"), "Board #1 Cleared!");
  EXPECT_EQ(game.text("sharedBoardClearedStats/sheet/yours/words"), "No Words Played");
  // The old board is asked for by its number, through another member, to have the server's awards
  // to compare with.
  const Map cleared = club.member().send("ClubBoardSync", {{"boardId", "1"}});
  for (const auto& [award, column] :
       {std::pair{"bestPlay", "best_play"}, {"longestWord", "longest_word"}})
    EXPECT_PRED_FORMAT2(testing::IsSubstring,
                        "\"" + std::string(cleared["board_stats"][column].text()) + "\"",
                        game.reads(std::string("sheet/StateAwards/") + award));
  game.touch("sharedBoardClearedStats/next");
  game.await([&] { return club.board().playable(); });
  game.run(1);
  EXPECT_TRUE(club.inApp().empty());

  club.lay("CATS", 10, 10);
  const int preview = rules().points();
  // The first word on the board after a cleared one counts five times, and the preview has to show
  // it.
  EXPECT_EQ(preview, rules().placedWords().points() * 5);
  submit();
  game.run(0.2f);
  // The player had no points before, so the total is exactly this word.
  EXPECT_EQ(game.backend.row(game.me(), "stats", "club_points")["c"], preview);
}

TEST_F(ClubBoardTest, AWordLaidDuringTheCelebrationIsOnTheNextBoard) {
  openWith("");
  game.touch("sharedMainNavigator/buttonPlay");
  club.fillBoard();
  returnToMainScreen();
  club.open();
  game.await("sharedBoardClearedStats/next");
  // The server has moved on to the next board while the app still celebrates the old one. The word
  // must neither appear on the old one nor get lost.
  club.play(club.member(), ClubRoom::Word("GARDEN", 7, 10));
  game.touch("sharedBoardClearedStats/next");
  game.await([&] { return club.board().playable(); });
  club.settle();
  EXPECT_EQ(club.inApp(), ClubRoom::Word("GARDEN", 7, 10));
}

TEST_F(ClubBoardTest, TheWordThatClearsTheBoardIsRewardedBeforeTheCelebration) {
  ClubRoom::Tiles locked, last;
  // The condition picks the next word and counts whether it would still leave the board below 160.
  // If so, it is played and merged into locked. The loop ends with the word that reaches 160 in
  // last, not yet played, for the player to lay.
  for (; locked.size() + (last = club.anyWord(locked)).size() < 160; locked.merge(last))
    club.play(club.member(), last);
  openWith("");
  club.put(last);
  submit();
  game.await("sharedClubSubmitReward");
  // Four seconds later the reward still has precedence, though the board is already full on the
  // server.
  game.run(4);
  EXPECT_FALSE(Scene::Find("sharedBoardClearedStats"));
  game.touch("sharedMainNavigator/buttonPlay");
  game.await("sharedClubWordToast");
  game.run(1);
  EXPECT_FALSE(Scene::Find("sharedBoardClearedStats")) << "not over another panel";
  game.touch("sharedMainNavigator/buttonClub");
  game.await("sharedBoardClearedStats");
  // The celebration shows the old board with the last word on it.
  EXPECT_EQ(club.inApp().size(), locked.size() + last.size());
  EXPECT_TRUE(game.text("sharedBoardClearedStats/sheet/yours/words").starts_with("1 Word"));
  game.run(0.6f);
  game.picture("club_tilted.png");
  returnToMainScreen();  // in the middle of it: the next board is there all the same
  club.open();
  EXPECT_TRUE(club.board().playable());
  EXPECT_TRUE(club.inApp().empty());
  // A board reached this way must also take tiles, so one is laid on it.
  club.hold("A");
  game.run(1.2f);
  club.lay("A", 10, 10);
  EXPECT_EQ(club.board().getPlacedTiles().size(), 1u);
}

TEST_F(ClubBoardTest, ANewWeekBringsItsOwnGridEvenAnUnevenOne) {
  openWith("CATS");
  club.play(club.member(), ClubRoom::Word("GARDEN", 7, 10));
  club.settle();
  // Four columns and six rows, so mistaking one for the other shows. The "row" of a special cell
  // is the first coordinate of getCell: this one is (3, 5), and (5, 3) lies outside the grid.
  const Map uneven{{"col", 4},
                   {"row", 6},
                   {"special_cells", R"([{"row": 3, "col": 5, "special": "TripleWord"}])"}};
  // The new week may use any of the three boards, so all get the grid.
  for (int type : {1, 2, 3}) TypeSelect::Select("gameboards_club", type)->setOverrides(uneven);
  game.pass(7 * 86400);  // while the player looks at the old one
  game.run(2);
  club.settle();
  EXPECT_TRUE(club.board().playable());
  EXPECT_TRUE(club.inApp().empty());
  EXPECT_EQ(club.board().getCell(3, 5)->wordMultiplier(), 3);
  EXPECT_FALSE(club.board().getCell(5, 3));
}

TEST_F(ClubBoardTest, FiveMembersPlayAtOnceAndNoTileIsLostOrDoubled) {
  club.member(3);
  openWith("");
  // granted counts all tiles handed out and not thrown away. They must be found again after each
  // round, in a hand or on the board.
  int granted = 0, refused = 0;
  for (int round = 0; round < 5; ++round) {
    // All five choose their words by the same view of the board, so they get in each other's way.
    const auto seen = club.inApp();
    std::vector<std::function<void()>> plays;
    for (size_t i = 0; i < 4; ++i) {
      const auto tiles = club.anyWord(seen);
      granted += int(tiles.size());
      // Index and tiles are copied, since the play runs only after this loop is over.
      plays.push_back([&, i, tiles] { refused += club.play(club.member(i), tiles)["code"] != 1; });
    }
    // What was refused makes way for the next word.
    while (!club.board().tilesHand.empty() && granted--) {
      // The condition has just taken this tile out of granted. With an empty hand it stops before
      // counting down.
      club.board().tilesHand[0]->discard();
      game.run(0.1f);
    }
    const auto mine = club.anyWord(seen);
    granted += int(mine.size());
    club.put(mine);
    plays.push_back([&] {
      // Another member's word may have arrived in the meantime and made this one impossible. Then
      // it stays in the hand and still counts there.
      if (!rules().validPlayOnBoard()) return;
      // In round 1 the answer is late and in round 3 it is lost, so the app has to find out by
      // itself whether its word was taken.
      if (round % 2)
        game.backend.next("ClubWordSubmit", round == 1 ? Trouble::Delay : Trouble::LostAnswer);
      rules().submit();
    });
    Random::App().shuffle(plays);
    for (const auto& play : plays) play();

    // Waits until the panel is ready and both boards agree; counting earlier would catch tiles on
    // their way.
    game.await([&] {
      return Context::Get<ClubBoardManager>()->inputActive() && club.inApp() == club.onServer();
    });
    club.settle();
    int held = club.handOnServer(game.me());
    EXPECT_EQ(int(club.board().tilesHand.size()), held);
    for (size_t i = 0; i < 4; ++i) held += club.handOnServer(club.member(i).id());
    // Own hand, the hands of the four others and the board together: a tile taken twice would make
    // the sum too large, a lost one too small.
    EXPECT_EQ(held + int(club.board().tilesBoard.size()), granted) << round;
  }
  // Without a single refusal the plays never met, and the test would have shown nothing.
  EXPECT_GT(refused, 0);
}

TEST_F(ClubBoardTest, WhoHasJustJoinedHearsOfAWordAndAllSeeTheSamePoints) {
  openWith("CATS");
  Neighbour& newcomer = club.member(1);
  club.lay("CATS", 10, 10);
  submit();
  club.settle();
  EXPECT_EQ(newcomer.last("p2p")["word"], "CATS");

  // The dot stands for the C already on (10, 10): COLD adds three tiles to the four of CATS.
  const Map reply = club.play(newcomer, ClubRoom::Word(".OLD", 10, 10, true));
  game.await([&] { return club.inApp().size() == 7; });
  game.run(2);
  // The strip must show the rank and score the server gave the other member in its reply, not a
  // sum made by the app.
  EXPECT_EQ(game.reads("StateClub/edge/strip"), "#" + *reply["rank"]["rank"].toText() + " | " +
                                                    *reply["rank"]["score"].toText() +
                                                    " | 7 | /160");
}

TEST_F(ClubBoardTest, ShowsTheStandings) {
  // GARDEN is played before BREA, which runs down from row 14 to row 11 and ends above the D:
  // BREAD. The names first and second mean the places in the standings, not the order of play.
  const Map second = club.play(club.member(), ClubRoom::Word("GARDEN", 7, 10)),
            first = club.play(club.member(1), ClubRoom::Word("BREA", 10, 14, true));
  const std::string most = *first["points"].toText(), fewer = *second["points"].toText(),
                    together = std::to_string(std::stoi(most) + std::stoi(fewer));
  game.screen(1080, 2340, Rect{0, 60, 1080, 2180});
  openWith("TOY");
  game.picture("club_tall.png");
  EXPECT_EQ(game.reads("StateClub/sheet"), "Paper Boats | 4d 11h | Leader | " + most);
  // 4 days and 11 hours of a week of 7 days are left, a little under 4.5 / 7.
  EXPECT_NEAR(game.node("StateClub/sheet/time/bar/fill").need<Image>().fill(), 4.5 / 7, 0.01);
  const std::string place = game.text("StateClub/edge/strip/rank");
  // Six tiles of GARDEN and four of BREA make 10.
  EXPECT_EQ(game.reads("StateClub/edge/strip"), place + " | " + together + " | 10 | /160");
  EXPECT_EQ(game.reads("StateClub/bottom/hint"), "1");
  EXPECT_EQ(game.reads("sharedClubBoardTiles"), "T | 1 | O | 1 | Y | 4 | x7");
  game.touch("leader/StateMembers/stamp/avatar/frame");
  game.await([&] { return game.text("modalPlayerCard/StateLoaded/head/who/name") == "Member1"; });
  game.touch("modalPlayerCard/close");
  game.touch("leader/StateMembers/score");
  game.run(0.2f);
  game.picture("club_leaders.png");
  EXPECT_EQ(game.reads("leader/StateMembers/others/list"),
            "2 | Ines | 1 Word Played | " + fewer + " Points");
  game.tap(Vector{540, 500});
  game.touch("sheet/members");
  game.touch("modalAllianceInfo/tabs/members");
  game.run(1);
  EXPECT_PRED_FORMAT2(testing::IsSubstring,
                      "Ines | Postmaster | Online Now! | 1 Word Played | " + fewer,
                      game.reads("modalAllianceInfo/StateMembers"));
  game.touch("modalAllianceInfo/close");

  game.touch("sheet/standings");
  game.run(1);
  game.picture("club_standings.png");
  EXPECT_EQ(game.text("StateLeaderboard/week"), "Current Event");
  EXPECT_PRED_FORMAT2(testing::IsSubstring, place + " | Paper Boats | " + together,
                      game.reads("StateLeaderboard"));
  const auto rows = game.node("StateLeaderboard/clubs/content").children();
  // The highlight belongs to the player's own club and no other row.
  for (const Node* row : rows)
    EXPECT_EQ(row->find("highlight")->shown(),
              row->find("name")->below<Text>()->text() == "Paper Boats");
  ModalAllianceCard::Make(Game::Me->alliance()->id());
  game.await("modalAllianceCard/StateLoaded");
  // The strip writes the place with a # in front and the card without it, so the first letter is
  // dropped.
  EXPECT_EQ(game.reads("modalAllianceCard/StateLoaded/content/figures"),
            "Members | 3/50 | This week | " + together + " | Rank | " + place.substr(1));
  EXPECT_FALSE(Scene::Find("modalAllianceCard/StateLoaded/content/stats/them")) << "it is ours";
  game.touch("modalAllianceCard/close");
  game.touch("StateLeaderboard/left");
  game.await("StateLeaderboard/nothing", 2);  // no first place for a week before it was founded
  game.touch("StateLeaderboard/right");
  game.touch("toggleAllTime");
  game.run(0.5f);
  game.picture("club_alltime.png");
  const size_t clubs = game.node("StateAllTime/clubs/content").count();
  EXPECT_EQ(clubs, 7u) << "all that there are";
  // Both of the next two answers are late. The tabs change faster than they arrive, and each late
  // answer must replace the list, not add its clubs to it.
  game.backend.next("ClubLeaders", Trouble::Delay, 2);
  for (const char* tab : {"toggleHelp", "toggleAllTime", "toggleHelp", "toggleAllTime"})
    game.touch(tab);
  // Long enough for both late answers to come in.
  game.run(7);
  EXPECT_EQ(game.node("StateAllTime/clubs/content").count(), clubs);
  game.touch("toggleHelp");
  game.picture("club_help.png");
  game.touch("toggleLeaderboard");
  // The board of an earlier week is left by way of another tab; who returns begins with the
  // current week again.
  game.touch("StateLeaderboard/left");
  game.await("StateLeaderboard/nothing", 2);
  game.touch("toggleHelp");
  game.touch("toggleLeaderboard");
  game.run(0.5f);
  EXPECT_EQ(game.text("StateLeaderboard/week"), "Current Event");
}

TEST_F(ClubBoardTest, WhoHasLeftLeadsNobody) {
  const Map reply = club.play(club.member(), ClubRoom::Word("GARDEN", 7, 10));
  // This word brings more points than GARDEN, so its player would lead if she had stayed.
  club.play(club.member(1), ClubRoom::Word("BREA", 10, 14, true));
  ASSERT_EQ(club.member(1).send("AllianceLeave")["code"], 1);
  openWith("");
  EXPECT_EQ(game.reads("leader/StateMembers/score"), "Leader | " + *reply["points"].toText());
}

TEST_F(ClubBoardTest, ItsNumbersExplainThemselves) {
  openWith("A");
  const float place = game.node("StateClub/edge/strip").toScreen().x;
  game.touch("strip/handle");
  // Each touch moves the strip, first to the left and then back to where it was; the waits let it
  // arrive before it is measured.
  game.run(1.2f);
  EXPECT_LT(game.node("StateClub/edge/strip").toScreen().x, place - 100);
  game.touch("strip/handle");
  game.run(1.2f);
  EXPECT_NEAR(game.node("StateClub/edge/strip").toScreen().x, place, 1);
  game.touch("strip/handle");
  game.run(1.2f);
  game.touch("strip/tiles");
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "500", message());
  game.touch("StateClub/sheet/time");
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "4d 11h", message());
}

TEST_F(ClubBoardTest, AClubBehindTheBestOnesStandsLastInTheList) {
  backend::World& world = game.backend.world();
  const auto week =
      *backend::LiveEvent::Current(world.tables, backend::LiveEvent::ClubBoard, world.Now());
  backend::Rows rows(world);
  // Each rival has 20000 points, far more than one word brings, so the club is behind all thirty.
  for (int i = 0; i < 30; ++i) {
    const auto rival = backend::Club::Found(world, rows, "Quills " + std::to_string(i), 5000 + i);
    backend::EventJoin{week.id, rival->id(), 20000}.save(world);
  }
  rows.save();
  club.play(club.member(), ClubRoom::Word("GARDEN", 7, 10));
  openWith("");
  game.touch("StateClub/sheet/standings");
  game.run(1);
  const auto& list = game.node("StateLeaderboard/clubs/content").children();
  // The best 25 and, below them, the player's own club although it is not among them.
  ASSERT_EQ(list.size(), 26u);
  EXPECT_EQ(list.back()->find("name")->below<Text>()->text(), "Paper Boats");
  game.tap(list.front()->toScreen());
  game.await("modalAllianceCard", 2);
}

// He notices nothing of it then; the next time he looks, he is asked to join a club.
TEST_F(ClubBoardTest, WhoIsPutOutDuringAMatchLeavesTheBoard) {
  openWith("CATS");
  Table(game).begin();
  ASSERT_EQ(club.member().send("AllianceKick", {{"userid", std::to_string(game.me())}})["code"], 1);
  game.run(5);
  leaveTheMatch();
  // After the reload there may be no MainQueue for a while, so it is asked for before its state.
  game.await([] { return Context::Get<MainQueue>() && Context::Get<MainQueue>()->completed(); });
  game.touch("sharedMainNavigator/buttonClub");
  game.await("sharedPanelClub/StateNoClub/join");
}

TEST_F(ClubBoardTest, WhoIsPutOutWithoutALineLeavesTheBoard) {
  openWith("CATS");
  // The news of being put out cannot reach the app without its sockets; the panel has to change
  // all the same, without a touch.
  game.backend.cutSockets();
  ASSERT_EQ(club.member().send("AllianceKick", {{"userid", std::to_string(game.me())}})["code"], 1);
  game.await("sharedPanelClub/StateNoClub/join");
}

TEST_F(ClubBoardTest, NewsAreToldOnce) {
  club.open();
  game.touch("sharedMainNavigator/buttonPlay");
  const Map info{{"name", "Paper Boats"},
                 {"description", ""},
                 {"descriptionPrivate", "Ahoy"},
                 {"joinRules", "0"}};
  ASSERT_EQ(club.member().send("AllianceUpdateInfo", info)["code"], 1);
  // The first opening shows the news in one dialog and holds the hint back; the second shows no
  // dialog, and the hint has its turn.
  for (const bool told : {true, false}) {
    club.open();
    EXPECT_EQ(MonoModal::OpenModals().size(), size_t(told));
    EXPECT_EQ(bool(Scene::Find("sharedFloatingMessage")), !told) << "no hint below a dialog";
    MonoModal::CloseAll();
    game.touch("sharedMainNavigator/buttonPlay");
  }
}

TEST_F(ClubBoardTest, LeavesAndJoinsAClubWhoseBoardHasWords) {
  openWith("TO");
  ServerBase::AllianceLeave();
  game.await("sharedPanelClub/StateNoClub");
  game.run(0.5f);
  game.picture("club_none.png");
  game.touch("StateNoClub/join");
  game.touch("chickletAllianceSearch(Clone)/StateNormal");
  // The board of the new club must come with its words, of at least four tiles, and not stay empty
  // as after leaving.
  game.await([&] { return club.inApp().size() >= 4; });
}

// Through whatever speaks on the way, and without waiting for a board: there may be none.
static void goToThePanel(RealGame& game) {
  game.enter();
  // The arrival is over before the panel is chosen, so none of its dialogs lies over the button.
  game.goOnUntil([] { return Context::Get<MainQueue>()->completed(); });
  game.touch("sharedMainNavigator/buttonClub");
  game.await("sharedPanelClub/StateClub");
  game.run(1);
}

TEST(ClubBoardTutorial, TheTutorHasSpokenBeforeTheHintComes) {
  RealGame game;
  // Set before the app starts in goToThePanel.
  game.withTutorials = true;
  ClubRoom club(game);
  goToThePanel(game);
  ASSERT_TRUE(Tutorial::Playing("club"));
  EXPECT_FALSE(Scene::Find("sharedFloatingMessage")) << "two hands would point at once";
  // Once the tutor has finished, the hint must still come.
  game.goOnUntil("sharedFloatingMessage/message");
}

// Before the app starts. The server keeps what it sends beside what it reads itself.
static void design(RealGame& game, const char* table, const std::function<void(Map&)>& change) {
  const backend::Tables& tables = game.backend.world().tables;
  change(const_cast<Map&>(tables.rows(table).map()));
  change(const_cast<Map&>(tables.sent(table)));
}

TEST(ClubBoardDesign, AppAndServerAgreeOnAnUnevenBoard) {
  RealGame game;
  // As the labels below show, "row" is the column that getCell takes and "col" its row, so the
  // start is at (6, 4).
  const char* specials = R"([
      {"row": 6, "col": 4, "special": "Start"}, {"row": 6, "col": 1, "special": "TripleWord"},
      {"row": 6, "col": 2, "special": "DoubleLetter"},
      {"row": 3, "col": 4, "special": "QuadrupleLetter"}, {"row": 4, "col": 3, "special": "DoubleWord"}])";
  design(game, "gameboards_club", [specials](Map& boards) {
    // All three boards are changed, so it does not matter which one the week uses.
    for (const char* id : {"1", "2", "3"})
      boards.set(id, Map{{"id", std::stoi(id)},
                         {"col", 8},
                         {"row", 5},
                         {"max_tiles", 30},
                         {"special_cells", specials}});
  });
  ClubRoom club(game);
  club.seasoned();
  club.hold("CATSZOO");
  club.open();
  // CATS runs down from the start at (6, 4): C 3, A 1, T doubled to 2 on (6, 2), S 1 makes 7,
  // times 3 for the triple word on (6, 1), times 5 for the first word. ZOO ends at column 5 and
  // takes the S beside it: 10 + 1 + 1 + 1, since the triple word has been used.
  const struct {
    const char* letters;
    int col, row;
    bool down;
    int points;
  } plays[] = {{"CATS", 6, 4, true, (3 + 1 + 2 + 1) * 3 * 5}, {"ZOO", 3, 1, false, 10 + 1 + 1 + 1}};
  const std::tuple<int, int, const char*> labels[] = {
      {6, 1, "TW"}, {6, 2, "DL"}, {3, 4, "QL"}, {4, 3, "DW"}};
  for (const auto& [col, row, label] : labels)
    EXPECT_EQ(club.board().getCell(col, row)->sharedCell->node().below<Text>()->text(), label);
  int total = 0;
  for (const auto& [letters, col, row, down, points] : plays) {
    club.lay(letters, col, row, down);
    EXPECT_EQ(Context::Get<ClubTurnValidation>()->points(), points);
    game.touch("sharedPanelClub/StateClub/bottom/submit");
    club.settle();
    // The server keeps a running total, so the points are added up inside the check.
    EXPECT_EQ(game.backend.row(game.me(), "stats", "club_points")["c"], total += points);
  }
  EXPECT_EQ(club.board().getCell(6, 2)->letterMultiplier(), 1) << "it has counted";
  EXPECT_EQ(club.inApp(), club.onServer());
}

TEST(ClubBoardDesign, WithoutAnEventNothingIsOfferedButTheClubItself) {
  RealGame game;
  // Without its row in the schedule there is no event, and so neither time, leader nor hint to
  // show.
  design(game, "event_schedule", [](Map& events) { events.remove("3"); });
  ClubRoom club(game);
  goToThePanel(game);
  game.picture("club_no_event.png");
  for (const char* hidden : {"bottom/hint/button", "sheet/time", "sheet/leader"})
    EXPECT_FALSE(Scene::Find(hidden));
  // The members and the way to the standings do not depend on an event and must stay.
  EXPECT_EQ(game.text("sheet/record/members"), "2/50 Members");
  game.touch("sheet/standings");
  game.await("modalClubTournament");
}
