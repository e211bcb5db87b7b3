/*
 * Plays reward scenes on a Stage and checks what the player would see: coins that fly to a
 * counter, a dialog that opens over a coin in flight, and a level that rises with experience. The
 * set-up puts the user, a currency row and the level table in place before the Game scene loads,
 * then clears the context away and makes the gallery template instead. The tests start an
 * animation and step time by hand, and the recorded texts of a label show in which order it
 * changed.
 */
#include <cstdlib>

#include "base/Json.h"
#include "core/canvas/CanvasManager.h"
#include "core/dialogs/ModalMessage.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/rows/OstrandRow.h"
#include "data/rows/OstrandRowSet.h"
#include "data/tables/TypeSelect.h"
#include "data/tables/TypeTable.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "presentation/counters/PolishingLevelingBar.h"
#include "presentation/counters/PolishingTextTween.h"
#include "presentation/flights/ABAnimation.h"
#include "presentation/scenery/SharedMainBackground.h"
#include "presentation/sound/SoundPlayer.h"
#include "support/Stage.h"

namespace {

using Texts = std::vector<std::string>;

// A player claims a reward. With PICTURES set in the environment each scene leaves one every tenth
// of a second in build/pictures.
struct RewardsTest : testing::Test {
  Stage stage;
  Held<OstrandRow> coins;

  void SetUp() override {
    auto& server = OstrandAuthorityServer::Singleton();
    server.addDef("user", Json::Read(R"({"users": [], "currencies": ["id"], "stats": ["stat"]})")->map());
    Held<OstrandObject> user = server.get(7, "user");
    Game::Me = Held<User>(std::dynamic_pointer_cast<User>(user));
    // The counter starts from this 1240. The row is held by the fixture so that a test can change
    // the amount later.
    coins = user->getRowSet("currencies").create(Map{{"amount", 1240}}, 1);
    TypeSelect::Register(
        std::make_shared<TypeTable>("levels", *Json::Read(R"({"1": {"id": 1, "xp": 0},
        "2": {"id": 2, "xp": 100}, "3": {"id": 3, "xp": 250}, "4": {"id": 4, "xp": 500}})")));
    Scene::Load("Game");
    stage.frame(2);
    destroy(Game::Context());  // the rewards have the screen for themselves
    SharedMainBackground::Make();
    Resources::Get<Template>("gallery/rewards")
        ->make(&CanvasManager::GetLayer(CanvasManager::Layer::UI));
    stage.run(0.5f);
  }

  // What a label shows, one after the other.
  Texts watch(const std::string& path, float seconds, const std::string& picture) {
    Texts seen;
    // Steps of a sixtieth of a second: 0.8 seconds make 48 frames.
    for (int i = 0; i < seconds * 60; ++i) {
      // The numbers start at 100 to keep three digits, so the pictures sort by time: frame 12 of
      // "coins" becomes coins102.png.
      if (i % 6 == 0 && getenv("PICTURES"))
        stage.picture(picture + std::to_string(100 + i / 6) + ".png");
      stage.frame();
      // Only a change is recorded. A label that stands still gives one entry, and a text that
      // comes back later is listed again.
      if (seen.empty() || seen.back() != stage.text(path)) seen.push_back(stage.text(path));
    }
    return seen;
  }
};

TEST_F(RewardsTest, CoinsFlyFromTheDialogAndTheCounterFollows) {
  auto& counter = *stage.node("coins/amount").get<PolishingTextTween>();
  Node& icon = stage.node("coins/icon");
  // The row gets its new amount before a coin has landed, so the counter must not follow it yet.
  // The third landing switches the following on again.
  counter.omlAutoUpdateOff();
  coins->set("amount", 1540);
  int landed = 0;
  auto land = [&](Ref<Node> coin) {
    destroy(coin);
    SoundPlayer::PlaySound("sfxCoinAllocation");
    Sequence()
        .append(Tween::Scale(icon, 1.15f, 0.06f))
        .append(Tween::Scale(icon, 1, 0.12f).ease(Ease::OutBack));
    if (++landed == 3) counter.omlAutoUpdateOn();
  };
  ABAnimation::Burst_Sprite(Sequence(), ABAnimation::Anim_ArcUp, "icons/currency/coin", "reward",
                            "coins/icon", 3, 0.6f, 0.1f, land);
  EXPECT_EQ(watch("coins/amount", 0.8f, "coins"), Texts{"1,240"});
  Texts counted = watch("coins/amount", 0.8f, "counter");
  EXPECT_EQ(landed, 3);
  // The first screen had begun its music.
  EXPECT_EQ(stage.sounds(), (Texts{"welcome", "night", "sfxCoinAllocation", "sfxCoinAllocation",
                                   "sfxCoinAllocation"}));
  EXPECT_GT(counted.size(), 10u);
  // Comparing as text works here because the numbers from 1,240 to 1,540 are equally long.
  EXPECT_TRUE(std::ranges::is_sorted(counted));
  EXPECT_EQ(counted.back(), "1,540");
}

TEST_F(RewardsTest, WhatOpensMeanwhileLiesOverTheCoins) {
  ABAnimation::Burst_Sprite(Sequence(), ABAnimation::Anim_ArcUp, "icons/currency/coin", "reward",
                            "coins/icon", 1, 0.6f, 0.1f, {});
  stage.run(0.2f);
  Node& coin = stage.node("flight");
  const Vector before = coin.toScreen();
  // The dialog opens while the coin is under way. Both have to be children of one node, the coin
  // before the dialog, and the coin may not jump on the screen by as much as 1.
  const Node& dialog = ModalMessage::Make("Hello")->node();
  EXPECT_LT(distance(coin.toScreen(), before), 1);
  EXPECT_EQ(coin.parent(), dialog.parent());
  EXPECT_LT(coin.index(), dialog.index());
}

TEST_F(RewardsTest, TheLevelRisesWhileMoreExperienceComes) {
  auto& bar = *stage.node("level").get<PolishingLevelingBar>();
  bar.setXP(60);
  bar.tweenTo(280);
  // 280 belongs to level 3, which begins at 250, but 0.8 seconds bring the label only to 2. The
  // next tween takes over from there and has to pass 3 on its way to 4.
  EXPECT_EQ(watch("level/level", 0.8f, "level"), (Texts{"1", "2"}));
  bar.tweenTo(520);
  EXPECT_EQ(watch("level/level", 2.5f, "levelMore"), (Texts{"2", "3", "4"}));
  EXPECT_EQ(stage.text("level/text"), "520");
}

}  // namespace
