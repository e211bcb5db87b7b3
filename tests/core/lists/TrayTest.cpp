// Lists: filled at once, frame by frame and in blocks.
#include "base/Json.h"
#include "core/canvas/CanvasManager.h"
#include "core/lists/LazyFiller.h"
#include "core/lists/MonoChicklet.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/rows/Ostrand.h"
#include "data/tables/TypeSelect.h"
#include "engine/scene/Template.h"
#include "engine/ui/Group.h"
#include "engine/ui/Scroll.h"
#include "engine/ui/Text.h"
#include "support/Stage.h"

namespace {
// 800 high; items of 140.
constexpr const char* list = R"({
  "name": "list", "rect": {"size": [900, 800]},
  "components": [{"type": "Scroll", "content": "@items"}, {"type": "Image", "touchable": true},
                 {"type": "MonoTray", "ChickletTemplateDefault": "test/item", "_emptyMessage": "@empty",
                  "_loadingMessage": "@loading"} FILLER],
  "children": [
    {"name": "empty", "rect": {}}, {"name": "loading", "rect": {}},
    {"name": "items", "rect": {"anchors": [0, 1, 1, 1], "pivot": [0.5, 1], "size": [0, 0]},
     "components": [{"type": "Column", "spacing": 20, "fitHeight": true}]}
  ]})";
// An item is 120 high, and the spacing of 20 in the column makes each step 140, the number that
// the scrolling test counts with.
constexpr const char* item = R"({"name": "item", "rect": {"size": [900, 120]},
  "components": [{"type": "MonoChicklet"}, {"type": "TieInDispatcher"}],
  "children": [{"name": "word", "rect": {}, "components": [{"type": "Text"}, {"type": "TieInReceiver"}]}]})";

class TrayTest : public testing::Test {
 protected:
  Stage stage;
  Ref<MonoTray> tray;
  Ref<Node> items;

  // Builds the list from its text. The filler goes right behind the last component, so it must
  // begin with a comma, and an empty one leaves the JSON valid. The quoted template name, 11
  // characters with its quotes, gives way to the item itself, so no template has to be registered.
  void make(const std::string& filler = "") {
    std::string text = list;
    text.replace(text.find("FILLER"), 6, filler);
    text.replace(text.find("\"test/item\""), 11, item);
    stage.canvas().add<CanvasManager>();
    Node& node = *Template::FromJson(*Json::Read(text), "list")->make(&stage.canvas());
    tray = node.get<MonoTray>();
    items = node.find("items");
  }
  static List words(int count) {
    List words;
    for (int i = 0; i < count; ++i) words.push_back(Map{{"word", "w" + std::to_string(i)}});
    return words;
  }
  // Reads the words in the order of the children and puts a space behind each, which is why the
  // expected texts end in one. Children without a word are passed over.
  std::string texts() const {
    std::string all;
    for (Node* child : items->children())
      if (Node* word = child->find("word")) all += word->get<Text>()->text() + " ";
    return all;
  }
};

TEST_F(TrayTest, ItemsComeAndGo) {
  make();
  int adds = 0, removes = 0, changes = 0, placed = 0;
  tray->OnAdd.listen(nullptr, [&](Node*) { ++adds; });
  tray->OnRemove.listen(nullptr, [&](Node*) { ++removes; });
  tray->OnChange.listen(nullptr, [&] { ++changes; });
  EXPECT_TRUE(tray->node().find("empty")->shown());
  auto made = tray->fillWith(words(3));
  EXPECT_EQ(texts(), "w0 w1 w2 ");
  EXPECT_FALSE(tray->node().find("empty")->shown());

  stage.frame();
  Ref<Node> first = made[0];
  Vector place = first->worldPosition();
  tray->remove(*first);
  // A removed item is not destroyed. It moves to another layer, keeps its place in the world and
  // can be put back later.
  EXPECT_EQ(first->parent(), &CanvasManager::GetLayer(CanvasManager::Layer::BottomMost));
  EXPECT_LT(distance(first->worldPosition(), place), 0.01f);
  first->get<MonoChicklet>()->onAddedToTray.listen(nullptr, [&] { ++placed; });
  // With false the return is not reported by OnAdd, so adds stays at 3, but the item's own
  // onAddedToTray still runs. The 4 changes match the 3 adds and the 1 removal.
  tray->addChicklet(*first, 1, false);
  EXPECT_EQ(texts(), "w1 w0 w2 ");
  EXPECT_EQ(std::vector({adds, removes, changes, placed}), std::vector({3, 1, 4, 1}));

  tray->clear();
  // The items leave at once, but the message for an empty tray waits for the next frame.
  EXPECT_EQ(items->count(), 0u);
  EXPECT_FALSE(tray->node().find("empty")->shown());
  stage.frame();
  EXPECT_TRUE(tray->node().find("empty")->shown());
  EXPECT_FALSE(first);
}

TEST_F(TrayTest, LongListsGrowWhileTheyAreScrolled) {
  make();
  int rendered = 0;
  auto filler = MonoTray::LazyFiller::Make(*tray);
  filler->OnChickletRendered.listen(nullptr, [&](Node*) { ++rendered; });
  filler->clear().fillWith(words(75)).fill();
  // Gives up the last handle of the test and keeps just a weak one. The filler has to hold itself
  // alive until its last block is in, and then let go, which the check for expiry at the end
  // shows.
  std::weak_ptr<MonoTray::LazyFiller> alive = std::exchange(filler, nullptr);
  EXPECT_TRUE(tray->node().find("loading")->shown());
  stage.frame(5);
  EXPECT_FALSE(tray->node().find("loading")->shown());
  EXPECT_EQ(items->count(), 31u) << "with the one that waits for the next block";
  auto* scroll = tray->node().get<Scroll>();
  // Blocks are 30 long, and one more item waits at the end for the next block: 30 + 1, then 60 +
  // 1, then all 75 with none left to wait.
  for (size_t expected : {61u, 75u}) {
    scroll->setNormalised({0, 0});
    stage.frame(3);
    EXPECT_EQ(items->count(), expected);
  }
  EXPECT_EQ(rendered, 75);
  EXPECT_TRUE(alive.expired());

  // A list of exactly one block needs no waiting item, so the count is 30 and not 31.
  MonoTray::LazyFiller::Make(*tray)->clear().fillWith(words(30)).fill();
  stage.frame(3);
  EXPECT_EQ(items->count(), 30u);
}

TEST_F(TrayTest, AllAppearTogether) {
  make();
  int done = 0;
  // With nothing to fill the callback comes at once, before any frame has passed.
  tray->fillWithAsync({}, [&] { ++done; });
  EXPECT_EQ(done, 1);
  tray->fillWithAsync(words(3), [&] { ++done; });
  stage.frame(2);
  EXPECT_EQ(items->count(), 0u);
  stage.frame(2);
  EXPECT_EQ(texts(), "w0 w1 w2 ");
  EXPECT_EQ(done, 2);

  tray->fillWithAsync(words(3), [&] { ++done; });
  stage.frame();
  // The tray goes in the middle of a fill. The callback must then stay away, and items made so far
  // must go too, or they would turn up among the roots of the scene.
  destroy(tray->node());
  stage.frame(5);
  EXPECT_EQ(done, 2);
  for (Node* root : Scene::Roots()) EXPECT_NE(root->name, "item(Clone)") << "left behind";
}

TEST_F(TrayTest, ScrollsToAnItem) {
  make();
  auto made = tray->fillWith(words(20));
  stage.frame();
  EXPECT_LT(Group::On(*made[2]).alpha, 1) << "they appear one after the other";
  bool done = false;
  tray->scrollToChicklet(made[10], MonoTray::PlacementType::Top, [&] { done = true; });
  stage.run(1.2f);
  EXPECT_TRUE(done);
  EXPECT_FLOAT_EQ(items->anchored().y, 10 * 140);
  // The two are the MonoChicklet and the TieInDispatcher from the template. Whatever was added to
  // animate the item has to be gone by now.
  EXPECT_EQ(made[10]->components().size(), 2u) << "nothing is left on the item";

  tray->scrollToChicklet(19);
  stage.run(3);
  // The list is 20 * 140 - 20 = 2780 long, as no spacing follows the last item, and 800 of it are
  // in view, so 1980 is the end. Item 19 itself begins at 2660.
  EXPECT_NEAR(items->anchored().y, 20 * 140 - 20 - 800, 1) << "no further than the list goes";

  tray->scrollToChicklet(10, MonoTray::PlacementType::Center);
  stage.run(3);
  // Item 10 begins at 1400. Adding half of its height and taking off half of the list's gives
  // 1060.
  EXPECT_NEAR(items->anchored().y, 10 * 140 + 60 - 400, 1) << "in the middle of the list";

  // An item destroyed before the scrolling has run a frame gets no callback. The next case
  // differs: there the item goes after half a second, and the callback still comes.
  tray->scrollToChicklet(3, MonoTray::PlacementType::Center, [] { FAIL(); });
  destroy(made[3]);
  stage.run(1.2f);

  done = false;
  tray->scrollToChicklet(made[5], MonoTray::PlacementType::Top, [&] { done = true; });
  stage.run(0.5f);
  destroy(made[5]);
  stage.run(1);
  EXPECT_TRUE(done) << "also when the item goes on the way";
}

TEST_F(TrayTest, FillThemselvesFromDesignTables) {
  // The table has to be registered before the tray is made, as the filler reads it right then. The
  // filter drops the owl, and sort puts duck with 1 before swan with 2.
  TypeSelect::Register(std::make_shared<TypeTable>(
      "birds", *Json::Read(R"({"1": {"id": 1, "word": "owl", "sort": 3, "kind": "night"},
      "2": {"id": 2, "word": "swan", "sort": 2, "kind": "day"}, "3": {"id": 3, "word": "duck", "sort": 1, "kind": "day"}})")));
  make(R"(, {"type": "MonoTrayFiller", "_tableName": "birds", "_sortColumn": "sort",
    "_whereFilters": [{"_column": "kind", "_operator": "Equals", "_value": "day"}]})");
  EXPECT_EQ(texts(), "duck swan ");
}

TEST_F(TrayTest, FollowThePlayersRows) {
  auto& server = Ostrand::GetAuthority(Ostrand::AuthorityType::Server);
  server.addDef("user", Json::Read(R"({"users": [], "letters": ["id"]})")->map());
  Game::Me = server.get<User>("7");
  auto rows = (**Game::Me)["letters"];
  rows->create({{"id", 1}, {"word", "one"}, {"new", 1}}, 1);
  rows->create({{"id", 2}, {"word", "two"}, {"new", 0}}, 2);
  // The operator is given as a number here and the value as text, yet it must match the rows whose
  // new is the number 1. Because of waitOneFrame the tray is still empty straight after it is
  // made.
  make(
      R"(, {"type": "MonoTrayFiller", "_fillType": "RowSet", "_tableName": "letters", "_listenForRecords": true,
    "_listenForUpdates": true, "_SetUpdateAsFirst": true, "waitOneFrame": true,
    "_whereFilters": [{"_column": "new", "_operator": 0, "_value": "1"}]})");
  EXPECT_EQ(texts(), "");
  stage.frame();
  EXPECT_EQ(texts(), "one ");
  rows->create({{"id", 3}, {"word", "three"}, {"new", 1}}, 3);
  rows->create({{"id", 4}, {"word", "four"}, {"new", 0}}, 4);
  // The first update makes row 2 pass the filter, and it goes to the front. The second finds it
  // listed already: it adds no other item and leaves the text as it was.
  for (const char* word : {"2", "again"})
    rows->update({{"key", "2"}}, {{"id", 2}, {"new", 1}, {"word", word}});
  EXPECT_EQ(texts(), "2 three one ");
}
}  // namespace
