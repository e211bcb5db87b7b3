#include "base/Files.h"
#include "data/tables/TypeSelect.h"
#include "engine/scene/Node.h"
#include "engine/system/Device.h"
#include "engine/ui/Image.h"
#include "server/reports/AnalyticsWrapper.h"
#include "services/Ads.h"
#include "services/Analytics.h"
#include "services/Gallery.h"
#include "services/Services.h"
#include "services/SocialNetwork.h"
#include "services/Store.h"
#include "services/local/Question.h"
#include "support/Stage.h"

using Texts = std::vector<std::string>;

TEST(LocalServicesTest, QuestionsWaitForTheirTurn) {
  Stage stage;
  Texts taken;
  // The returned function runs long after take has ended, so it holds the text pointer by value;
  // the list it refers to belongs to the test.
  auto take = [&](const char* what) { return [&taken, what] { taken.push_back(what); }; };
  Question::Ask("First?", {{"Yes", take("yes")}, {"No", take("no")}});
  const Files::Path owl = Files::App() / "resources/pictures/ambervale_smile.png";
  Question::Ask("Second?", {{"Fine", take("fine")}}, owl.string());
  stage.frame(2);
  EXPECT_EQ(stage.text("question/panel/body/text"), "First?");
  Scene::Load("gallery/fields");  // stays over every change of the scene
  stage.frame(2);
  // Choices are numbered from 1 in the order given, so this is "No". Answering the first question
  // brings up the second, which had been waiting.
  stage.tap("question/panel/body/choice2");
  stage.frame(3);
  EXPECT_EQ(stage.text("question/panel/body/text"), "Second?");
  EXPECT_TRUE(stage.node("question/panel/body/picture").get<Image>()->sprite());
  stage.tap("question/panel/body/choice1");
  EXPECT_EQ(taken, (Texts{"no", "fine"}));
}

TEST(LocalServicesTest, QuestionsFitTheNarrowestPhones) {
  Stage stage;
  stage.screen(1080, 2520);
  Question::Ask("Really?", {{"Yes"}});
  stage.frame(3);
  const Node& panel = stage.node("question/panel");
  // Measured in world units, as the panel's own rectangle says nothing about its place on the
  // screen. Both edges must lie inside the 1080 of its width.
  EXPECT_GT(panel.toWorld({panel.rect().x, 0}).x, 0);
  EXPECT_LT(panel.toWorld({panel.rect().right(), 0}).x, 1080);
}

TEST(LocalServicesTest, TheStoreForgetsNoPurchase) {
  Stage stage;
  TypeSelect::Register(
      std::make_shared<TypeTable>("iaps", Map{{"4", Map{{"id", 4}, {"price_usd", 1.99}}}}));
  Texts heard;
  auto handling = Store::Handling::Pending;
  // Replaces the store with a fresh one, as a restart of the game would. What is known of an
  // earlier purchase must therefore be kept outside the store object.
  auto open = [&] {
    Services::Use(Store::Local());
    Services::Get<Store>().start(
        {{.id = "4", .storeId = "coins"}, {.id = "5", .storeId = "gone"}},
        {[&] { heard.push_back("ready"); }, [](const std::string&) {},
         [&](const Store::Product& product) {
           heard.push_back("bought " + product.id + " for " + product.priceText);
           // The game's verdict on the purchase: while it is Pending the store reports the
           // purchase again at the next start, once it is Done no more.
           return handling;
         },
         [&](const std::string&, const std::string& reason) { heard.push_back(reason); }});
    stage.frame(2);
  };
  auto buy = [&](const char* id, const char* answer) {
    // The answer has to be ready before the purchase asks. Product "5" has no entry in the iaps
    // table and fails without a question, so it gets none.
    if (*answer) stage.answer(answer);
    Services::Get<Store>().buy(id);
    stage.frame(4);
  };
  open();
  buy("5", "");
  buy("4", "Cancel");
  buy("4", "Buy");
  EXPECT_EQ(std::exchange(heard, {}),
            (Texts{"ready", "ProductUnavailable", "UserCancelled", "bought 4 for $1.99"}));
  handling = Store::Handling::Done;
  open();
  EXPECT_EQ(std::exchange(heard, {}), (Texts{"ready", "bought 4 for $1.99"}));
  open();
  EXPECT_EQ(heard, Texts{"ready"});
}

TEST(LocalServicesTest, OnlyWhoWatchesToTheEndIsRewarded) {
  Stage stage;
  Ads& ads = Services::Get<Ads>();
  Texts heard;
  ads.displayed.listen(nullptr, [&](const std::string&) { heard.push_back("displayed"); });
  ads.rewarded.listen(nullptr, [&](const std::string&) { heard.push_back("rewarded"); });
  ads.hidden.listen(nullptr, [&](const std::string&) { heard.push_back("hidden"); });
  ads.displayFailed.listen(nullptr, [&](const std::string&, int) { heard.push_back("failed"); });
  Texts said;
  // After 3.5 seconds the advertisement is over and the reward comes before the closing. After 1.5
  // seconds it is closed with 2 still on the counter, and there is no reward.
  for (float seconds : {3.5f, 1.5f}) {
    ads.load("unit");
    stage.run(1.1f);
    EXPECT_TRUE(ads.ready(Ads::Kind::Rewarded, "unit"));
    ads.show("unit", "default");
    stage.run(seconds);
    said.push_back(stage.text("advertisement/card/body/left"));
    stage.tap("advertisement/card/buttons/close");
    stage.frame();
  }
  // Not loaded again, so it fails: a loaded advertisement serves one showing.
  ads.show("unit", "default");
  stage.frame(2);
  EXPECT_EQ(heard, (Texts{"displayed", "rewarded", "hidden", "displayed", "hidden", "failed"}));
  EXPECT_EQ(said, (Texts{"Thank you for watching!", "Your reward in 2"}));
}

TEST(LocalServicesTest, TheSocialNetworkPagesItsLists) {
  Stage stage;
  SocialNetwork& network = Services::Get<SocialNetwork>();
  Value page;
  auto request = [&](const std::string& path) {
    network.request(path, "GET", [&](const Value& result) { page = result; });
    stage.frame(2);
    return page["data"].size();
  };
  EXPECT_EQ(request("/me/friends?limit=500"), 0u);  // nobody is signed in
  // Given in advance, for the question that signing in will raise.
  stage.answer("Allow");
  network.signIn({"user_friends"}, [] {});
  stage.frame(4);
  size_t all = request("/me/friends?limit=500");
  // More than one page of 20, or the loop below would prove nothing.
  EXPECT_GT(all, 20u);
  size_t found = request("/me/friends?limit=20");
  // Follows the cursor until a page names no next one. The sum equals the full list only if no
  // page overlaps another or leaves a friend out.
  while (!page["paging"]["next"].isNone())
    found += request("/me/friends?limit=20&after=" +
                     std::string(page["paging"]["cursors"]["after"].text()));
  EXPECT_EQ(found, all);
}

TEST(LocalServicesTest, AnalyticsTellEachItemOfAReward) {
  Stage stage;
  using Wrapper = AnalyticsWrapper;
  Wrapper::StoreOpened(Wrapper::StoreType::Premium, "main", "shop");
  // One event for each cell of the reward. The amount becomes a number whether the target is the
  // text "10" or the number 2, and the row key becomes the item's id.
  Wrapper::ItemsAcquired(
      Wrapper::AcquisitionType::Soft, "game",
      R"([{"type":"cell","rowSet":"currencies","rowKey":"4","column":"amount","operator":">=","target":"10"},
                             {"type":"cell","rowSet":"currencies","rowKey":"7","column":"amount","operator":">=","target":2}])");
  EXPECT_THROW(Wrapper::CutSceneStart(), std::runtime_error);
  // The whole file is compared, so it also shows that the call which threw wrote nothing.
  EXPECT_EQ(Files::Read(Files::Data() / "analytics.txt"),
            R"({"event":"store_opened","data":{"type":"premium","source":"main","target":"shop"}}
{"event":"item_acquired","data":{"currency_type":"soft","transaction_context":"game","amount":10.0,"item_id":"4"}}
{"event":"item_acquired","data":{"currency_type":"soft","transaction_context":"game","amount":2.0,"item_id":"7"}}
)");
}
