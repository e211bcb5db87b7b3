/*
 * Plays the dice minigame from the offer of time to the payment of its prize. The fixture brings
 * the player to the end of a match; a test then opens the minigame, traces words over the dice by
 * touch, and compares the scene with the score and with the backend's rows. A round exists only
 * after play(), so the helpers that read the dice must come after it. `ends` counts how often
 * control was handed back, whether the round was played or skipped.
 */
#include "dice/rules/Minigame.h"

#include "core/canvas/CanvasManager.h"
#include "core/dialogs/MonoModal.h"
#include "core/root/Context.h"
#include "data/texts/Localization.h"
#include "dice/rules/MinigameManager.h"
#include "dice/views/ChickletMinigamePrize.h"
#include "dice/views/SharedMinigameDie.h"
#include "dice/views/SharedMinigameLine.h"
#include "engine/system/Screen.h"
#include "engine/ui/Button.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "match/words/TurnValidation.h"
#include "spells/hint/InspirationManager.h"
#include "support/Table.h"

namespace {
class Dice : public testing::Test {
 protected:
  using Way = std::vector<const MinigameDie*>;

  // As from the results of a match.
  Dice() {
    Table(game).begin();
    game.give("stats", "plays", {{"c", 1}});
  }
  void begin() {
    MinigameManager::PlayThen([this] { ++ends; });
    game.run(1);
  }
  // Takes the advertisement's 30 seconds, as this match has earned none of its own, and returns
  // 1.5 seconds into the round.
  void play() {
    begin();
    game.touch("StateAction/action");
    game.run(0.5f);
    EXPECT_EQ(game.text("sharedPreMinigame/time"), "30 Seconds Earned!");
    EXPECT_FALSE(Scene::Find("StateAction/action")) << "one advertisement a match";
    game.picture("dice_earned.png");
    game.touch("sharedPreMinigame/StatePlay");
    // game() holds while the round runs; the tests below wait for it to turn false as the sign
    // that time is up.
    game.await([] { return dice().game(); });
    began = Clock::App().now;
    game.run(1.5f);
  }

  static Ref<MinigameManager> bank() { return Context::Get<MinigameManager>(); }
  static Minigame& dice() { return *bank()->minigame(); }
  // Searches depth first from each die for the words that the board can spell. A word that can be
  // laid in several ways keeps the first one, as emplace does not overwrite. A way holds the dice
  // and not their places, so it can still be traced after the board has turned.
  static std::map<std::string, Way> words(size_t length) {
    std::map<std::string, Way> found;
    std::function<void(Way, std::string)> extend = [&](Way way, std::string word) {
      // Length is counted in characters, not in dice: if a die carried two, a word could go from 3
      // to 5 and would be dropped by the next line when 4 are wanted.
      if (word.size() == length && TurnValidation::IsWord(word)) found.emplace(word, way);
      if (word.size() >= length) return;
      for (const MinigameDie& die : dice().dice()) {
        // The empty way comes first because back() must not be called on it; any die may start.
        // Diagonal neighbours count, and so does the last die itself, which the next line rules
        // out as already used.
        bool near = way.empty() || (abs(die.row() - way.back()->row()) < 2 &&
                                    abs(die.col() - way.back()->col()) < 2);
        if (!near || std::ranges::count(way, &die)) continue;
        way.push_back(&die);
        extend(way, word + std::string(die.letter()));
        way.pop_back();
      }
    };
    extend({}, "");
    return found;
  }
  // Leaves the finger down, so that a test can look at the selection or let time run out before it
  // calls lift(). The way must not be empty.
  void trace(const Way& way) {
    game.press(way.front()->sharedDie()->node().toScreen());
    for (const MinigameDie* die : way) game.moveTo(die->sharedDie()->node().toScreen());
  }
  // Gives the points this one word has added, which is 0 for a word that was found before.
  int score(const Way& way) {
    int before = dice().rewardManager().score();
    trace(way);
    game.lift();
    return dice().rewardManager().score() - before;
  }
  int coins() { return game.backend.row(game.me(), "currencies", "1")["amount"].toInt().value(); }

  RealGame game;
  int ends = 0;
  double began = 0;
};

TEST_F(Dice, WithoutTimeItIsSkipped) {
  begin();
  game.picture("dice_skip.png");
  game.tap("sharedPreMinigame/StateSkip");
  EXPECT_EQ(ends, 1) << "no empty table comes between";
  EXPECT_FALSE(Scene::Find("sharedMinigameBoard"));
  EXPECT_EQ(game.backend.count("GameMinigameReward"), 0);
}

// The second spell adds 20 seconds to the 15, the third adds nothing: the time stays at 35.
TEST_F(Dice, SpellsAndAHintEarnTimeAlsoAgainstTheComputer) {
  Context::Get<InspirationManager>()->tapInspire();
  game.run(1);
  MonoModal::CloseAll();
  for (const float seconds : {15.0f, 35.0f, 35.0f}) {
    Table(game).me().spellUsed();
    EXPECT_EQ(bank()->minigameTime(), seconds);
  }
  begin();
  EXPECT_EQ(game.text("sharedPreMinigame/time"), "35 Seconds Earned!");
  EXPECT_EQ(game.node("sharedPreMinigame/unlocks").count(), 1u);
}

TEST_F(Dice, WordsScoreOnceAndTheirPrizeIsPaidOnce) {
  play();
  const auto four = words(4);
  ASSERT_GE(four.size(), 2u);
  // The word shows while the finger is still down, and scores when it is lifted. Tracing it again
  // brings 0 points and the buzzer.
  trace(four.begin()->second);
  EXPECT_EQ(game.text("panel/word"), four.begin()->first);
  game.lift();
  EXPECT_EQ(score(four.begin()->second), 0);
  EXPECT_EQ(game.sounds().back(), "sfxClubTileBuzzer");
  game.run(3);
  EXPECT_EQ(game.text("panel/score"), "2");
  for (auto* line : Scene::All<SharedMinigameLineSegment>())
    EXPECT_EQ(line->node().need<Group>().alpha, 0) << "it goes with its word";
  auto prizes = [&] { return game.played("sfxFiveLetterBonus"); };
  EXPECT_EQ(prizes(), 0);
  // The bar is full at 30 points, those of the last prize.
  EXPECT_NEAR(game.node("panel/progress/fill").need<Image>().fill(), 2 / 30.0f, 0.01f);
  // Read in pairs: 10 for 4 points, 2 for 9, 30 for 15, 1 for 22 and 8 for 30.
  EXPECT_EQ(game.reads("panel/prizes"), "10 | 4 | 2 | 9 | 30 | 15 | 1 | 22 | 8 | 30")
      << "amounts and points";
  // From die 0 the finger jumps to die 2, which is refused, then takes die 1; die 0 is refused the
  // second time. Two dice remain.
  trace({&dice().dice()[0], &dice().dice()[2], &dice().dice()[1], &dice().dice()[0]});
  EXPECT_EQ(dice().selection().selection().size(), 2u) << "no jump, and no die twice";
  game.lift();

  game.touch("panel/rotate");
  game.run(0.1f);
  EXPECT_FALSE(game.node("panel/rotate").need<Button>().interactable()) << "one turn at a time";
  EXPECT_GT(dice().dice()[0].sharedDie()->node().up().y, 0.9f) << "on the way, too";
  game.run(0.4f);
  for (const MinigameDie& die : dice().dice())
    EXPECT_NEAR(die.sharedDie()->node().up().y, 1, 0.001);
  EXPECT_TRUE(game.node("panel/rotate").need<Button>().interactable()) << "for the next turn";
  const int before = coins(), scored = dice().rewardManager().score();
  // A second word of four letters makes 2 + 2 = 4 points, just enough for the first prize of 10
  // coins. The finger stays down until the round is over.
  trace(four.rbegin()->second);
  game.run(0.3f);
  game.picture("dice_playing.png");
  game.await([] { return !dice().game(); });
  EXPECT_NEAR(Clock::App().now - began, 30, 1);
  EXPECT_EQ(dice().rewardManager().score(), scored + 2) << "the word under the finger counts";
  EXPECT_EQ(prizes(), 1);
  game.lift();
  game.run(0.7f);
  game.picture("dice_result.png");
  EXPECT_EQ(game.text("result"), localized("TIMES UP!"));
  // coins() reads the backend, where the prize is booked as soon as the result shows; Game::Me
  // keeps the old amount until the claim.
  EXPECT_EQ(coins(), before + 10) << "the phone may end the app now";
  EXPECT_EQ(Game::Me->amountOf(Currency::Coins), before) << "nobody has told him yet";
  EXPECT_EQ(Scene::First<ChickletMinigamePrize>()->node().child(0)->scale().x, 2)
      << "the prize that was won stands out";

  game.touch("claim");
  float highest = 0;
  // The coin exists only during its flight, so its height is taken inside the condition, while the
  // wait goes on.
  game.await([&] {
    const Node* coin = CanvasManager::GetLayer(CanvasManager::Layer::TopMost).find("flight");
    if (coin) highest = std::max(highest, coin->toScreen().y);
    return ends > 0;
  });
  EXPECT_GT(highest, *Screen::Height) << "to the main screen, where their counter is";
  EXPECT_EQ(Game::Me->amountOf(Currency::Coins), before + 10);
  Client again = game.backend.player("Other");
  EXPECT_EQ(again.send("GameMinigameReward", {{"points", "30"}})["code"], -1)
      << "not without a match";
}

TEST_F(Dice, WithoutAWordThereIsNoPrizeToClaim) {
  play();
  game.await([&] { return ends > 0; });
  EXPECT_EQ(game.backend.count("GameMinigameReward"), 0);
}

TEST_F(Dice, OnABadLineThePrizeComesAfterTheBoardHasGone) {
  play();
  score(words(3).begin()->second);
  // With 8 points on top of the word the first prize, at 4, is certain. Three requests in a row
  // are then lost, and the minigame must still end after the claim.
  dice().rewardManager().giveScore(8);
  game.backend.next("GameMinigameReward", RealServer::Trouble::LostRequest, 3);
  game.await([] { return !dice().game(); });
  game.run(1.5f);
  game.picture("dice_badLine.png");
  game.touch("claim");
  game.await([&] { return ends > 0; });
}

TEST_F(Dice, ARefusedClaimStillEnds) {
  play();
  for (const auto& [word, way] : words(3)) score(way);
  while (!dice().rewardManager().winning()) dice().rewardManager().giveScore(8);
  game.backend.next("GameMinigameReward", RealServer::Trouble::Refusal);
  game.await([] { return !dice().game(); });
  game.run(0.7f);
  EXPECT_EQ(game.text("result"), localized("YOU WIN!"));
  game.await([] { return RealGame::CanTouch("modalMessage/buttons/okay"); });
  game.tap("modalMessage/buttons/okay");
  game.await([&] { return ends > 0; });
  // A refusal is final: the claim is sent once, and the minigame ends after its message has been
  // closed.
  EXPECT_EQ(game.backend.count("GameMinigameReward"), 1);
}
}  // namespace
