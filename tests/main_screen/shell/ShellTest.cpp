/*
 * Checks the lobby and the panels beside it: what they show, how taps and flicks move between
 * them, and when badges, claims and warnings appear. Tests change the player's rows with
 * game.give(), let frames or seconds pass and read the nodes again, so the interface has to follow
 * its data without being reopened. The navigator holds the current panel; a panel at rest has its
 * anchorMin().x at 0, while one sliding in starts to the left or right of that.
 */
#include "core/dialogs/MonoModal.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "economy/ads/AdPlacement.h"
#include "economy/ads/AdPlayer.h"
#include "engine/draw/Sprite.h"
#include "engine/ui/Image.h"
#include "main_screen/avatars/SharedAvatar.h"
#include "main_screen/events/EventSync.h"
#include "main_screen/shell/MainUserInterface.h"
#include "main_screen/shell/Panel.h"
#include "main_screen/shell/SharedMainNavigator.h"
#include "presentation/motion/GlintSparkleAnimation.h"
#include "social/chat/SharedChatClient.h"
#include "spells/collection/ChickletSpell.h"
#include "support/Lobby.h"

namespace {
class ShellTest : public Lobby {
 protected:
  static int panel() { return MainUserInterface::Navigator()->currentPanelIndex(); }
  // Pulls from x = 540 by the given pixels in equal steps, so fewer frames mean a faster finger:
  // 300 in 60 is 5 a step, 400 in 8 is 50. Positive pixels go right, towards panels with a lower
  // index. The time after lifting lets the panel settle before it is checked.
  void drag(float pixels, int frames) {
    game.press(Vector{540, 400});
    for (int i = 1; i <= frames; ++i)
      game.moveTo(Vector{540 + pixels * float(i) / float(frames), 400});
    game.lift();
    game.run(0.6f);
  }
};

TEST_F(ShellTest, ShowsWhatThePlayerHasAndFollowsIt) {
  arrive();
  EXPECT_EQ(game.text("coinReceiver"), "500");
  game.give("currencies", "7", {{"amount", 1248}});
  game.touch("modalPackOpen/StateDone/claim");  // so many trophies are achievements, which pay
  game.run(10);
  // Set only after the achievements have been claimed and have paid, so that their coins don't
  // change the amount checked below.
  game.give("currencies", "1", {{"amount", 12480}});
  game.give("users", "", {{"elo_tier", 5}, {"name", "Mira"}, {"image", "icons/avatar/owl"}});
  game.run(1);
  // Shortened by cutting, not rounding: 12,480 is 12.48 thousand, which would round to 12.5K.
  EXPECT_EQ(game.text("coinReceiver"), "12.4K");
  EXPECT_EQ(game.text("gemReceiver"), "20");
  EXPECT_EQ(game.text("hintReceiver"), "5");
  EXPECT_TRUE(game.reads("tournament").starts_with("Harbour Cup | Ends in | 11h 59m "));
  EXPECT_EQ(game.text("league/ribbon"), "Owl League");
  EXPECT_EQ(game.text("league/way"), "1,248 / 1,400");
  // The text gives the whole count but the bar only the current league: (1,248 - 1,000) / (1,400 -
  // 1,000) = 248 / 400 = 0.62.
  EXPECT_NEAR(game.node("league/way/fill").need<Image>().fill(), 0.62f, 0.001f) << "from 1,000 on";
  EXPECT_EQ(game.node("tournament/emblem").get<Image>()->sprite()->name, "icons/theme/sailboat");
  EXPECT_EQ(game.reads("sharedPanelPlay/me"), "Mira | Your first win is waiting");
  EXPECT_EQ(game.node("sharedMetaTopBar/avatar/frame").get<Image>()->sprite()->name,
            "stamp_league_5_owl");
  EXPECT_EQ(game.node("sharedMetaTopBar/avatar/picture").get<Image>()->sprite()->name,
            "icons/avatar/owl");
  game.picture("lobby.png");
  game.screen(1080, 2340, Rect{0, 94, 1080, 2116});
  game.run(0.2f);
  game.picture("lobby_tall.png");
  game.screen(1440, 1920);
  game.run(0.2f);
  game.picture("lobby_tablet.png");
}

TEST_F(ShellTest, OfQuickTapsTheLastPanelStays) {
  arrive();
  const Panel& first = *Scene::First<Panel>();
  int opened = 0, left = 0;
  MainUserInterface::Navigator()->onOpenClub.listen(nullptr, [&] { ++opened; });
  MainUserInterface::Navigator()->onLeaveClub.listen(nullptr, [&] { ++left; });
  // Side tells where the new panel has to come from, 1 for the right and -1 for the left, seen
  // from the one before it. It is checked right after the tap, before the panel has slid in. The
  // taps are 0.1 seconds apart, less than a slide takes, so the slides overlap.
  for (auto [button, side] : {std::pair{"buttonClub", 1},
                              {"buttonShop", -1},
                              {"buttonClub", 1},
                              {"buttonFriends", -1},
                              {"buttonSpells", -1}}) {
    game.tap(std::string("sharedMainNavigator/").append(button).c_str());
    EXPECT_GT(MainUserInterface::Navigator()->currentPanel()->anchorMin().x * float(side), 0.5f);
    game.run(0.1f);
    EXPECT_EQ(game.sounds().back(), "sfxSwoosh");
  }
  // Half a second after the first tap five panels are still in the scene. Once the slides have
  // ended only the last one chosen may be left, or the others would go on taking part.
  EXPECT_EQ(Scene::All<Panel>().size(), 5u);
  game.run(1.3f);
  ASSERT_EQ(Scene::All<Panel>().size(), 1u);
  EXPECT_EQ(game.node("sharedPanelSpells").anchorMin().x, 0);
  EXPECT_TRUE(Scene::First<Panel>()->focused());
  EXPECT_FALSE(first.focused());
  // The club was chosen twice and left twice; each opening needs its leaving even when the slide
  // was cut short.
  EXPECT_EQ(opened, 2);
  EXPECT_EQ(left, 2);
  // The mark is fully opaque on the chosen tab and gone on the other four, so the alpha can be
  // compared with the condition itself.
  for (std::string tab : {"Shop", "Spells", "Play", "Friends", "Club"})
    EXPECT_EQ(game.alpha("button" + tab + "/chosen"), tab == "Spells") << tab;
  EXPECT_EQ(game.text("rarity2/head/name"), "Dusk Spells");
  game.picture("spells.png");
  game.touch("head/favourites");
  EXPECT_TRUE(message().ends_with("You can pick up to 5 of them."));
}

TEST_F(ShellTest, ALightGoesFromOneOwnedSpellToTheNext) {
  arrive();
  const std::set<int> owned{1, 2, 3};
  for (int spell : owned)
    game.give("spells", std::to_string(spell), {{"amount", 1}, {"unlocked", 1}});
  game.touch("buttonSpells");
  // Looks once a second for 15 seconds and gathers the spells the light was on. Comparing whole
  // sets catches both an owned spell that is left out and one that is lit without being owned.
  std::set<int> lit;
  for (int second = 0; second < 15; ++second) {
    game.run(1);
    const Node& light = game.node("sharedPanelSpells").below<GlintSparkleAnimation>()->node();
    // At some looks the light may not sit on a spell; those are passed over.
    if (const auto* spell = light.above<ChickletSpell>())
      lit.insert(spell->lastDataSource()->type()->id());
  }
  EXPECT_EQ(lit, owned);
}

TEST_F(ShellTest, AFlickChangesThePanelAndASlowDragSpringsBack) {
  arrive();
  // A slow pull of 300 pixels leaves the index as it was and the panel back at rest.
  drag(300, 60);
  EXPECT_EQ(panel(), SharedMainNavigator::Play);
  EXPECT_EQ(game.node("sharedPanelPlay").anchorMin().x, 0);
  // From Play each flick goes one panel to the left, to 1 and then 0. The third finds nothing
  // further and must stay at 0.
  for (int expected : {1, 0, 0}) {
    drag(400, 8);
    EXPECT_EQ(panel(), expected);
  }
  EXPECT_EQ(MainUserInterface::Navigator()->currentPanel()->anchorMin().x, 0);
  // The flick now goes left, towards a panel that exists, so only the open dialog can be what
  // holds it back.
  game.touch("buttonSettings");
  drag(-400, 8);
  EXPECT_EQ(panel(), SharedMainNavigator::Shop) << "not under a dialog";
  // The dialog has to go first, or it and not the chat would be what stops the next flick.
  MonoModal::CloseAll();
  SharedChatClient::OpenToTab(SharedChatClient::GlobalRoom);
  game.run(1);
  drag(-400, 8);
  EXPECT_EQ(panel(), SharedMainNavigator::Shop) << "nor under the chat";
}

TEST_F(ShellTest, NothingLiesLeftOfTheShopAndInTheClubTheFingerPansTheBoard) {
  arrive();
  for (const char* button : {"buttonShop", "buttonClub"}) {
    game.touch(button);
    game.run(1);
    game.press(Vector{540, 400});
    for (float x = 540; x < 840; x += 10) game.moveTo(Vector{x, 400});
    // Read while the finger is still down, 290 pixels from where it began: the panel must not move
    // at all, which a look after lifting could not tell from springing back. The shop has no
    // neighbour on the left; in the club the same movement belongs to the board.
    EXPECT_EQ(MainUserInterface::Navigator()->currentPanel()->anchorMin().x, 0) << button;
    game.lift();
    game.run(0.6f);
  }
}

TEST_F(ShellTest, TheClubButtonCountsWhatWaitsThere) {
  arrive();
  EXPECT_EQ(game.text("buttonClub/badge"), "1") << "an invitation to find a club";
  // Joining a club takes the invitation away, and at nothing to count the badge is hidden instead
  // of showing 0.
  game.give("users", "", {{"alliance", 1}});
  game.run(1);
  EXPECT_EQ(game.alpha("buttonClub/badge/counter"), 0);
  // The badge goes to 4 and not to 3 + 7 = 10, so the seven tiles are not counted one by one.
  game.give("currencies", "4", {{"amount", 3}});
  game.give("letter_tiles", "1", {{"amount", 7}});
  game.run(1);
  EXPECT_EQ(game.text("buttonClub/badge"), "4");
  EXPECT_EQ(game.alpha("buttonClub/badge/counter"), 1);
}

TEST_F(ShellTest, AWholePuzzleCanBeClaimedOnce) {
  arrive();
  auto puzzle = EventSync::Current(EventSync::Puzzle);
  const std::string collection = std::to_string(puzzle->subType());
  for (int piece = 0; piece < 9; ++piece) {
    // Looked for before each piece is given, so eight of the nine must not be enough. The key
    // joins collection, piece and event, which ties a piece to the event it was won in.
    EXPECT_FALSE(Scene::Find("claimPuzzle"));
    game.give("collection_pieces", OstrandRowSet::toKey(collection, piece, puzzle->id()),
              {{"amount", 1}});
    game.frame(2);
  }
  EXPECT_TRUE(Scene::Find("claimPuzzle"));
  // The pieces are still there; it is the note that the collection was completed in this event
  // that takes the button away and stops a second claim.
  game.give("collections", collection, {{"last_completion_event", puzzle->id()}});
  game.frame(2);
  EXPECT_FALSE(Scene::Find("claimPuzzle"));
}

TEST_F(ShellTest, PiecesThatStayFromEventToEventMakeAWholePuzzleToo) {
  arrive();
  auto puzzle = EventSync::Current(EventSync::Puzzle);
  const std::string collection = std::to_string(puzzle->subType());
  TypeSelect::SetOverrides(
      Map{{"collections", Map{{collection, Map{{"event_roll_over", "Keep"}}}}}});
  // For a collection that is kept, pieces belong to no event and are stored under 0. The first
  // round stores all nine under the event's id, where they must not count; the second stores them
  // under 0 and the claim appears.
  for (int keptUnder : {puzzle->id(), 0}) {
    for (int piece = 0; piece < 9; ++piece)
      game.give("collection_pieces", OstrandRowSet::toKey(collection, piece, keptUnder),
                {{"amount", 1}});
    game.frame(2);
    EXPECT_EQ(bool(Scene::Find("claimPuzzle")), keptUnder == 0);
  }
}

TEST_F(ShellTest, EveryButtonLeadsSomewhere) {
  arrive();
  game.touch("tournament/ends");
  EXPECT_TRUE(message().starts_with("When this timer runs out"));
  game.touch("tournament/view");
  game.touch("modalDailyTournament/close");
  game.touch("sharedPanelPlay/league");
  game.touch("modalLeagueInfo/close");
  // Back to Play before each counter, or the second and third would find the shop already open and
  // prove nothing.
  for (auto counter : {"coinReceiver", "gemReceiver", "hintReceiver"}) {
    game.touch("buttonPlay");
    game.touch(counter);
    game.run(2);
    EXPECT_EQ(panel(), SharedMainNavigator::Shop);
  }
  game.picture("lobby_shop.png");
}

TEST_F(ShellTest, ADoubleClickOpensADialogAndALaterTapBesideItClosesIt) {
  arrive();
  // The place is remembered, since later the same point lies beside the open dialog. In the first
  // round the second tap of the double click must not close what the first has opened; in the
  // second round a single tap there closes it.
  const Vector gear = game.node("buttonSettings").toScreen();
  for (int taps : {2, 1}) {
    for (int i = 0; i < taps; ++i) game.tap(gear);
    game.run(0.5f);
    EXPECT_EQ(bool(Scene::Find("modalSettings")), taps == 2);
  }
}

TEST_F(ShellTest, PlayLeadsIntoAMatch) {
  arrive();
  // At 7 plays the warning about spells comes first, and closing it leaves the player in the lobby
  // instead of starting the match.
  game.give("stats", "plays", {{"c", 7}});
  game.touch("sharedPanelPlay/play");
  game.touch("modalLowSpells/close");
  game.run(0.5f);
  EXPECT_TRUE(Scene::Find("contextMain"));
  game.give("stats", "plays", {{"c", 6}});  // a new player is spared the warning, and offers
  game.pass(61);
  game.await([] { return AdPlayer::GetPlacement(4)->isAvailable(); });
  game.touch("sharedPanelPlay/play");
  game.await("contextPlay");
}

TEST_F(ShellTest, AtRestNothingIsSent) {
  arrive();
  game.run(2);
  // This is a copy, not a reference, so it keeps the state before the wait.
  const auto before = game.backend.commands;
  wait(120);
  // Removes every empty request, also those sent before the copy was taken. The list may therefore
  // end up shorter than before, which is why the check allows less and not only equal.
  std::erase(game.backend.commands, "EmptyRequest");
  EXPECT_LE(game.backend.commands.size(), before.size()) << game.backend.commands.back();
}

TEST_F(ShellTest, OnlyALargeAvatarOfARealPlayerShowsTrophies) {
  arrive();
  game.give("users", "", {{"trophies", 1248}});
  // Small and real, large but no real player, large and real: only the last has both conditions,
  // so either one missing hides the trophies. The card opens by the player alone, whatever the
  // size.
  const std::tuple<std::string, float, bool> cases[] = {
      {Game::Me->id(), 104, false}, {"-1", 420, false}, {Game::Me->id(), 420, true}};
  for (const auto& [user, size, shown] : cases) {
    Node& holder = Node::Make("holder", &game.node("sharedPanelPlay"));
    holder.setSizeDelta({size, size});
    auto avatar = SharedAvatar::Make(user);
    // The holder has its size before the avatar is put into it, and a frame runs before the trophy
    // is looked at, as whether it shows depends on that size.
    avatar->node().setParent(&holder);
    game.frame();
    EXPECT_EQ(avatar->trophy()->shown(), shown);
    avatar->tapMe();
    EXPECT_EQ(bool(Scene::Find("modalPlayerCard")), user != "-1");
    MonoModal::CloseAll();
    game.run(0.5f);
  }
  // The avatar of the last round is still there and has to follow the new count.
  game.give("users", "", {{"trophies", 1260}});
  EXPECT_EQ(game.text("buttonTrophy/trophies"), "1,260");
  EXPECT_NEAR(game.node("buttonTrophy").scale().x, 1.31f, 0.01f) << "as large as its avatar";
  game.run(0.5f);
  game.picture("avatar.png");
  game.touch("buttonTrophy");
  game.await("modalLeagueInfo");
}
}  // namespace
