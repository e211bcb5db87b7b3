/*
 * Checks how data given to a dispatcher ends up in the parts of a view. Each test builds a small
 * view from JSON, dispatches a source and looks at what the receivers made of it. On the way a
 * value may pass an interceptor and a chain of steps before it is applied to a text, picture,
 * button, tray or payout. Type tables and the user's rows are registered first where a chain or a
 * source looks them up. Errors that belong to a test are announced before the call that causes
 * them.
 */
#include "base/Json.h"
#include "core/assets/FactoryHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/binding/TieInDispatcher.h"
#include "data/binding/TieInReceiver.h"
#include "data/expressions/MLDisplay.h"
#include "data/tables/TypeSelect.h"
#include "engine/draw/Sprite.h"
#include "engine/names/Class.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/Group.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "engine/ui/Toggle.h"
#include "server/transport/ServerTime.h"
#include "support/Stage.h"

namespace {
// Holds one bound view at a time. A test calls make, then show or dispatch, and reads the result
// from part; neither pointer is set before make has run.
class BindingTest : public testing::Test {
 public:
  BindingTest() {
    auto& server = OstrandAuthorityServer::Singleton();
    // A row set's list names its key columns, so spells and currencies are keyed by type. That is
    // what links a row with key 3 to entry 3 of the type table.
    server.addDef(
        "user",
        Json::Read(R"({"users": [], "personal": [], "currencies": ["type"], "spells": ["type"]})")
            ->map());
    Game::Me = server.get<User>(1);
  }
  // A bound view with one part, which is named "part" and has these components beside its receiver.
  void make(const std::string& receiver, const std::string& parts = R"({"type": "Text"})") {
    std::string view =
        R"({"name": "view", "components": [{"type": "TieInDispatcher"}], "children": [
        {"name": "part", "components": [)" +
        parts + R"(, {"type": "TieInReceiver", )" + receiver + "}]}]}";
    // A further call builds another view and moves both pointers to it. The earlier one is not
    // removed from the canvas.
    made = Template::FromJson(*Json::Read(view), "view")->make(&stage.canvas());
    made->name = "view";
    part = made->find("part");
  }
  // The value is parsed as JSON, so a string needs quotes of its own: "0" is a number here and
  // "\"0.5\"" is text. It goes under the key "part" because a receiver without a datasourceKey
  // looks for its node's name.
  void show(const char* value) { dispatch(Map{{"part", *Json::Read(value)}}); }
  void dispatch(auto source) {
    // Each call wraps the data in a new source, so nothing set on an earlier one carries over.
    made->get<TieInDispatcher>()->dispatch(std::make_shared<TieInDataSource>(source));
  }
  std::string text() { return part->get<Text>()->text(); }

  Stage stage;
  Node* made = nullptr;
  Node* part = nullptr;
};

// A source looks first at what was set on it, then at its row, then at the row's type. The amount
// is in the row, the name comes from the type table, and set puts a value in front of both.
TEST_F(BindingTest, SourcesAreReadInTheirOrder) {
  TypeSelect::Register(
      std::make_shared<TypeTable>("spells", *Json::Read(R"({"3": {"name": "Joker", "cost": 2}})")));
  // The amount is stored as text and must still be readable as a number.
  auto row = Game::Me->getRowSet("spells").create({{"amount", "5"}}, 3);
  TieInDataSource source(row);
  EXPECT_EQ(source.getInt("amount"), 5);
  EXPECT_EQ(source.getString("name"), "Joker");
  source.set("amount", "9").set("flag", "True");
  EXPECT_EQ(source.getObject("amount"), "9");
  EXPECT_EQ(source.getInt("amount"), 9);
  // The text "9" that was set counts for getObject and getInt but not for getFloat, which goes on
  // to the row's 5.
  EXPECT_EQ(source.getFloat("amount"), 5);
  EXPECT_TRUE(source.getBool("flag"));
  EXPECT_TRUE(source.hasColumn("cost"));
  EXPECT_FALSE(source.hasColumn("size"));
  EXPECT_EQ(source.type(), row->type());
  EXPECT_TRUE(TieInDataSource(Map{{"a", "1"}}).getBool("a"));
  // A plain map that lacks the key gives an empty value without a message; a source made from a
  // type row reports the missing column.
  EXPECT_EQ(TieInDataSource(Map()).getObject("a"), "");
  stage.expectError("Couldn't find size in data source type row");
  stage.expectError("size was not set on dispatched data source!");
  EXPECT_EQ(TieInDataSource(row->type()).getObject("size"), "");
}

TEST_F(BindingTest, AMisspeltNameIsTold) {
  make(R"("applyTo": "Text", "datasourceKey": "wrod")");
  // The data has "word" but the receiver asks for "wrod", so the text stays empty.
  dispatch(Map{{"word", "HARVEST"}, {"points", 12}});
  EXPECT_EQ(text(), "");
  Template::FromJson(*Json::Read(R"({"name": "lost", "components": [{"type": "TieInReceiver"}]})"),
                     "lost")
      ->make(&stage.canvas());
  stage.frame();
  // Two views are wrong, one by its key and one by having a receiver with no dispatcher above it,
  // and the log has two entries.
  EXPECT_EQ(stage.log().size(), 2u);
}

TEST_F(BindingTest, DataThatNothingShowsIsToldOnce) {
  made =
      Template::FromJson(
          *Json::Read(R"({"name": "view", "components": [{"type": "TieInDispatcher"}]})"), "view")
          ->make(&stage.canvas());
  for (int i = 0; i < 2; ++i) dispatch(Map{{"word", "HARVEST"}});
  stage.frame();
  // There is no receiver to take the word. Two dispatches leave one message, so repeated data does
  // not fill the log.
  EXPECT_EQ(stage.log().size(), 1u);
}

TEST_F(BindingTest, EveryStepOfAChain) {
  TypeSelect::Register(
      std::make_shared<TypeTable>("spells", *Json::Read(R"({"3": {"name": "Joker"}})")));
  Game::Me->getRowSet("spells").create({{"amount", 5}}, 3);
  ServerTime::set(1000);
  // Steps are JSON objects without the surrounding list, value is the JSON that enters the chain,
  // and shown is the final text. An operation or operator may be a name or a number: 1 works as
  // Wrap. Numbers worth following are the times, counted from 1000, so 1060 is 60 ahead and 990 is
  // 10 ago, and "linear/1/2", which with level 3 gives 1 + 2 * 3 = 7.
  struct Case {
    const char *steps, *value, *shown;
  } cases[] = {
      {R"({"operation": "Wrap", "prop1": "x", "prop2": "!"})", "4", "x4!"},
      {R"({"operation": 1, "prop1": "x"})", "4", "x4"},
      {R"({"operation": "GameDotMe"}, {"operation": "OstrandObjectToRowSet", "prop1": "spells"}, {"operation": "RowSetCount"})",
       "0", "1"},
      {R"({"operation": "GameDotMe"}, {"operation": "OstrandObjectToRowSet", "prop1": "spells"},
          {"operation": "RowSetToRow", "prop1": "3"}, {"operation": "RowValue", "prop1": "name"})",
       "0", "Joker"},
      {R"({"operation": "GetRowFromKey", "prop1": "spells"}, {"operation": "RowValue", "prop1": "amount"})",
       "3", "5"},
      {R"({"operation": "RowValue", "prop1": "amount"})", "3", "0"},
      {R"({"operation": "TypeSelect", "prop1": "spells"}, {"operation": "TypeRowValue", "prop1": "name"})",
       "3", "Joker"},
      {R"({"operation": "TimeUntil"})", "1060", "60"},
      {R"({"operation": "TimeSince"})", "990", "10"},
      {R"({"operation": "InvertBool"})", "true", "False"},
      {R"({"operation": "BoolConditional", "prop1": "on", "prop2": "off"})", "false", "off"},
      {R"({"operation": "IntConditional", "prop1": "3", "prop2": "few", "prop3": "many", "oper1": "LessThanOrEqual"})",
       "3", "few"},
      {R"({"operation": "IntConditional", "prop1": "3", "prop2": "few", "prop3": "many", "oper1": 2})",
       "4", "many"},
      {R"({"operation": "IntConditional", "prop1": "3", "prop2": "few", "oper1": 7})", "4", "4"},
      {R"({"operation": "MultiplyBy", "prop1": "0.5"})", "5", "2.5"},
      {R"({"operation": "ConvertToInt"})", "\"12\"", "12"},
      {R"({"operation": "ConvertToBool"})", "\"FALSE\"", "True"},
      {R"({"operation": "ConvertToBool"})", "\"False\"", "False"},
      {R"({"operation": "ConvertToDataSource"}, {"operation": "DataSourceValue", "prop1": "a"})",
       R"({"a": 7})", "7"},
      {R"({"operation": "RunFunction", "prop1": "level"})", "\"linear/1/2\"", "7"},
      // A step that fails leaves the value to the next.
      {R"({"operation": "RowSetCount"}, {"operation": "Wrap", "prop1": "x"})", "4", "x4"},
  };
  // Belongs to the last case, where a number is not a row set. The gaps in the brackets are the
  // three empty props, followed by the default operator.
  stage.expectError("Failed to executed custom tie in: part RowSetCount (   Equal)");
  for (const Case& each : cases) {
    // Every chain starts by fetching "part", so the listed steps receive the case's value. The
    // level is there for the step that runs a function.
    make(R"("postProcesses": [{"operation": "DataSourceValue", "prop1": "part"}, )" +
         std::string(each.steps) + "]");
    dispatch(Map{{"part", *Json::Read(each.value)}, {"level", 3}});
    EXPECT_EQ(text(), each.shown) << each.steps;
  }
}

TEST_F(BindingTest, ValuesReachEveryKindOfPart) {
  make(R"("applyTo": "TextColor")");
  show("\"#FF0000\"");
  EXPECT_EQ(part->get<Text>()->colour(), (Colour{1, 0, 0, 1}));
  make(R"("applyTo": "ImageFill")", R"({"type": "Image"})");
  // The number comes as text and has to be converted before it can fill the picture.
  show("\"0.5\"");
  EXPECT_EQ(part->get<Image>()->fill(), 0.5f);
  make(R"("applyTo": "ImageSource")", R"({"type": "Image"})");
  const auto coin = FactoryHelpers::create<Sprite>("icons/currency/coin");
  // A picture may be given by its path or as a loaded sprite. Clearing it before each pass keeps
  // the first result from passing for the second.
  for (const Value& picture : {Value("icons/currency/coin"), Value(coin)}) {
    part->get<Image>()->setSprite(nullptr);
    dispatch(Map{{"part", picture}});
    EXPECT_EQ(part->get<Image>()->sprite(), coin);
  }
  make(R"("applyTo": "ButtonInteractable")", R"({"type": "Button"})");
  show("0");
  EXPECT_FALSE(part->get<Button>()->interactable());
  make(R"("applyTo": "GroupAlpha")", R"({"type": "Group"})");
  show("0.25");
  EXPECT_EQ(part->get<Group>()->alpha, 0.25f);
  make(R"("applyTo": "Toggle")", R"({"type": "Toggle"})");
  show("true");
  EXPECT_TRUE(part->get<Toggle>()->on());

  make(R"("applyTo": "Enabled")");
  show("0");
  EXPECT_FALSE(part->shown());
  // The part is hidden at this point and must still receive data, or it could not be shown again.
  show("\"true\"");
  EXPECT_TRUE(part->shown());
  // A word that is no boolean is reported and then counts as false, so the part is hidden.
  stage.expectError("COULD NOT CONVERT maybe BOOLEAN For part");
  show("\"maybe\"");
  EXPECT_FALSE(part->shown());

  // The part has its default Text and no Image. The mismatch is reported and must not stop the
  // test from using further views.
  make(R"("applyTo": "ImageFill")");
  stage.expectError("No Image beside the TieInReceiver of");
  show("1");  // and the view goes on
  // The key replaces the node's name, and without applyTo the value goes to the text.
  make(R"("datasourceKey": "other")");
  dispatch(Map{{"other", "from elsewhere"}});
  EXPECT_EQ(text(), "from elsewhere");
}

// A tray makes one child for each element and dispatches that element to it. The child's receiver
// then asks for "name", which a row of the user finds through its type.
TEST_F(BindingTest, EverySequenceFillsATray) {
  make(
      R"("applyTo": "TrayFill")",
      R"({"type": "Column"}, {"type": "MonoTray", "ChickletTemplateDefault": {"name": "item", "components": [
            {"type": "Text"}, {"type": "TieInDispatcher"}, {"type": "TieInReceiver", "datasourceKey": "name"}]}})");
  auto table = std::make_shared<TypeTable>(
      "spells", *Json::Read(R"({"1": {"name": "Swap"}, "2": {"name": "Joker"}})"));
  TypeSelect::Register(table);
  auto& spells = Game::Me->getRowSet("spells");
  spells.getOrCreate(1);
  spells.getOrCreate(2);
  // The second argument turns the order round, so key 2, Joker, comes first.
  auto backwards = spells.sort("type", true);
  auto designs = table->sort("id", true);
  // The same tray has to accept a row set, a list of rows, a type table, a list of type rows and a
  // list of plain maps.
  struct Case {
    Value value;
    const char* shown;
  } cases[] = {{spells.shared_from_this(), "Swap Joker "},
               {List(backwards.begin(), backwards.end()), "Joker Swap "},
               {table, "Swap Joker "},
               {List(designs.begin(), designs.end()), "Joker Swap "},
               {List{Map{{"name", "Blank"}}}, "Blank "}};
  for (const Case& each : cases) {
    dispatch(Map{{"part", each.value}});
    std::string shown;
    // No frame passes between the cases, so children of the previous fill can still be attached.
    // Those marked as dying are left out.
    for (Node* child : part->children())
      if (!child->dying()) shown += child->get<Text>()->text() + " ";
    EXPECT_EQ(shown, each.shown);
  }
}

TEST_F(BindingTest, ATapActsOnceHoweverOftenTheDataCame) {
  make(R"("applyTo": "ButtonCallback")", R"({"type": "Button"})");
  int bought = 0;
  Action buy = [&] { ++bought; };
  // With the redispatch below, the button receives its callback four times. Each delivery must
  // replace the one before, or a single click would buy four times.
  for (int i = 0; i < 3; ++i) dispatch(Map{{"part", buy}});
  made->get<TieInDispatcher>()->redispatch();
  part->get<Button>()->click();
  EXPECT_EQ(bought, 1);
}

TEST_F(BindingTest, ACountdownTicksByItself) {
  ServerTime::set(1000);
  // The end time is read again at each refresh and compared with the server's clock, so no new
  // dispatch is needed for the text to move.
  make(
      R"("refreshRate": 1, "postProcesses": [{"operation": "DataSourceValue", "prop1": "ends"}, {"operation": "TimeUntil"},
                                              {"operation": "TimeToHuman"}])");
  dispatch(Map{{"ends", 1065}});
  EXPECT_EQ(text(), "1m 5s");
  dispatch(Map{{"ends", 1064}});
  // The end is 64 seconds away at the start and 3 whole seconds pass, which leaves 61. The extra
  // tenth keeps the check clear of the moment of a tick.
  stage.run(3.1f);
  EXPECT_EQ(text(), "1m 1s");
}

// Stands beside the dispatcher and adds a value to the source before the receivers read it.
class Doubling : public Component, public IDispatchInterceptor {
  DESCRIBED(Doubling, Component)
 public:
  Held<TieInDataSource> process(Held<TieInDataSource> source) override {
    // Changes the source it was given and returns that same one, so the original values stay
    // readable as well.
    source->set("twice", 2 * source->getInt("part"));
    return source;
  }
};
// Nothing is offered by name, but the function must exist because DESCRIBED declares it.
void Doubling::describe(Class<Doubling>&) {}

TEST_F(BindingTest, LateReceiversAndInterceptors) {
  // No dispatch contains "twice"; it exists only where the interceptor has added it, so 4 shows as
  // 8.
  make(R"("datasourceKey": "twice")");
  made->add<Doubling>();
  show("4");
  EXPECT_EQ(text(), "8");
  // A receiver that joins after the dispatch gets the last source at once, interceptor's value
  // included. No dispatch or frame comes between the copy and the check.
  Node* late = part->copy(made);
  EXPECT_EQ(late->get<Text>()->text(), "8");
  stage.expectError("NULL value initial input for Tie In Custom");
  make(R"("datasourceKey": "twice")");
  // This new view has had no data yet, so there is nothing to repeat. The error is reported and
  // the text stays empty.
  made->get<TieInDispatcher>()->redispatch();
  EXPECT_EQ(text(), "");
}

// Stands for one item of a payout and leaves traces that the test can compare: its node's name and
// the record of flights.
class Item : public Component, public MLDisplay::IMLDisplayChicklet {
  DESCRIBED(Item, Component)
 public:
  void setToken(Held<OstrandMLLeaf> token) override {
    // The target becomes the node's name, so a row of children can be read as a list of amounts.
    node().name = std::to_string(int(token->target()));
  }
  void atob(std::function<void()> callback, float, float) override {
    // The record is shared by all items and shows their order. The callback runs at once instead
    // of after an animation, and it may be empty.
    flown += node().name + " ";
    if (callback) callback();
  }
  static inline std::string flown;
};
void Item::describe(Class<Item>&) {}

TEST_F(BindingTest, PayoutsShowAnItemForEachCell) {
  // Rarity decides which power ups count towards the generic total later on: keys 1 and 2 do, key
  // 3 with rarity 9 does not.
  TypeSelect::Register(std::make_shared<TypeTable>(
      "power_ups", *Json::Read(R"({"1": {"rarity": 1}, "2": {"rarity": 1},
                                                                                "3": {"rarity": 9}})")));
  make(
      R"("applyTo": "MLDisplay")",
      R"({"type": "MLDisplay", "_chickletTemplate": {"name": "item", "components": [{"type": "Item"}]}})");
  auto cell = [](const char* rowSet, int key, int target) {
    return Map{{"type", "cell"},     {"rowSet", rowSet}, {"rowKey", key},
               {"column", "amount"}, {"operator", ">="}, {"target", target}};
  };
  // Five cells and one entry of type "row". The latter gets no item, so five names are expected.
  List payout{cell("power_ups", 1, 2),  cell("power_ups", 2, 2), cell("currencies", 1, 7),
              cell("currencies", 6, 5), cell("power_ups", 3, 8), Map{{"type", "row"}}};
  auto shown = [&] {
    std::string names;
    for (Node* child : part->children())
      if (!child->dying()) names += child->name + " ";
    return names;
  };
  dispatch(Map{{"part", payout}});
  EXPECT_EQ(shown(), "2 2 7 5 8 ");
  bool landed = false;
  // Compares the record at the moment of the callback, so it holds only if all five items have
  // flown by then, in order.
  part->get<MLDisplay>()->aToB([&] { landed = Item::flown == "2 2 7 5 8 "; });
  EXPECT_TRUE(landed);

  TypeSelect::Register(std::make_shared<TypeTable>(
      "settings", *Json::Read(R"({"1": {"name": "use_generic_powerups", "value": 1}})")));
  // With the setting on, the small power ups and currency 6 become one item: 2 + 2 + 5 = 9.
  // Currency 1 keeps its 7 and the rare 8 is dropped. The second round proves that the total
  // starts again and does not grow to 18.
  for (int i = 0; i < 2; ++i) {
    dispatch(Map{{"part", payout}});
    EXPECT_EQ(shown(), "7 9 ");
  }
  part->get<MLDisplay>()->show(OstrandML::Make(payout)->tokens()[4]);  // too rare to be counted
  EXPECT_EQ(shown(), "");
}
}  // namespace
