/*
 * Checks design tables: how cells are converted, filtered and sorted, how weighted draws work, and
 * how tables are replaced, extended and overridden. TypeSelect keeps the tables by name, and add()
 * registers one from JSON and returns it as later callers would get it. Two tests go further, to
 * texts chosen by language and to rows found by a second key.
 */
#include "base/Json.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/LocalizationLoader.h"
#include "engine/names/Convert.h"
#include "engine/system/Device.h"
#include "server/start/Config.h"
#include "support/Stage.h"

namespace {
Held<TypeTable> add(const char* name, const char* rows) {
  TypeSelect::Register(std::make_shared<TypeTable>(name, *Json::Read(rows)));
  return TypeSelect::Select(name);
}
// Takes lists of row pointers and puts a space after every id, the last one included.
std::string ids(auto&& rows) {
  std::string all;
  for (const auto& row : rows) all += std::to_string(row->id()) + " ";
  return all;
}

TEST(DesignTablesTest, CellsAreConvertedAndStayAsTheyAre) {
  Stage stage;
  auto table =
      add("items",
          R"({"7": {"text": "12", "part": 2.5, "yes": true, "list": [1, {"a": 2}], "none": null,
                                      "json": "[3]", "word": "abc", "colour": "255,0,0"}})");
  auto row = table->row(7);
  EXPECT_EQ(row->id(), 7);
  EXPECT_EQ(row->getString("id"), "7");
  EXPECT_EQ(row->getInt("text"), 12);
  EXPECT_EQ(row->getInt("part"), 2);
  EXPECT_EQ(row->getFloat("part"), 2.5f);
  EXPECT_EQ(row->getString("yes"), "True");
  EXPECT_EQ(row->getInt("yes"), 1);
  // A null cell reads as empty text here, unlike in a player's row, where it reads as "0".
  EXPECT_EQ(row->getString("none"), "");
  EXPECT_EQ(row->getString("list"), R"([1,{"a":2}])");
  EXPECT_EQ(row->getJsonList("list").size(), 2u);
  // A list may also be stored as text: "[3]" is parsed on reading. Text that is no JSON gives
  // none.
  EXPECT_EQ(row->getJsonList("json").at(0), 3);
  EXPECT_TRUE(row->getJson("word").isNone());
  EXPECT_THROW(row->getInt("word"), std::runtime_error);
  EXPECT_EQ(row->get<Colour>("colour"), (Colour{1, 0, 0, 1}));
  EXPECT_EQ(row->getInt("missing"), 0);
  // The expected error is announced before the call that causes it. Reading the missing column
  // with getInt, just above, announces none.
  stage.expectError("Coun't find missing in type row (items:7)");
  EXPECT_EQ(row->getString("missing"), "");
  stage.expectError("missing is not in type row!");
  EXPECT_EQ(row->get<int>("missing"), 0);
}

TEST(DesignTablesTest, Filters) {
  Stage stage;
  auto table = add("items", R"({"1": {"price": 25, "kind": "a"}, "2": {"price": 3, "kind": "b"},
                                "3": {"price": "3", "kind": "a"}, "4": {"price": 1.5, "kind": 4}})");
  // The price "3" is text and still equals the number 3.
  EXPECT_EQ(ids(table->where("price", "=", 3)->toList()), "2 3 ");
  EXPECT_EQ(ids(table->where("price", "<=", 3.0f)->toList()), "2 3 4 ");
  EXPECT_EQ(ids(table->where("kind", "=", "4")->toList()), "4 ");
  // Anything but "=" is "differs" for texts.
  EXPECT_EQ(ids(table->where("kind", ">", "a")->toList()), "2 4 ");
  EXPECT_EQ(table->where("price", "like", 3)->count(), 0u);
  EXPECT_EQ(ids(table->whereNotIn("kind", {"a", "b"})->toList()), "4 ");
  EXPECT_EQ(ids(table->sort("price")), "4 2 3 1 ");
  // Rows 2 and 3 have the same price and keep their order from the table in both directions, so
  // this is not simply the reverse of the line above.
  EXPECT_EQ(ids(table->sort("price", true)), "1 2 3 4 ");
  EXPECT_EQ(table->max("price"), 25);
  // With no rows there is nothing to compare, and -9999 is the result.
  EXPECT_EQ(TypeTable("none").max("price"), -9999);
  EXPECT_EQ(table->row(4)->next(), table->row(1));
  EXPECT_EQ(table->row(1)->prev(), table->row(4));
  // A filtered row belongs to the full table, not to the filtered one it was taken from.
  EXPECT_EQ(table->where("kind", "=", "a")->first()->table(), table);
}

TEST(DesignTablesTest, AHeldRowFindsTheTableThatReplacedItsOwn) {
  Stage stage;
  auto held = add("birds", R"({"1": {}, "2": {}})")->row(2);
  auto newer = add("birds", R"({"1": {}, "2": {}, "3": {}})");
  // The row was taken from the older table but looks its table up anew, so next() reaches row 3,
  // which the older one never had.
  EXPECT_EQ(held->table(), newer);
  EXPECT_EQ(held->next(), newer->row(3));
}

TEST(DesignTablesTest, ChanceGoesByWeight) {
  Stage stage;
  auto table = add("packs", R"({"1": {"w": 0}, "2": {"w": 0}, "3": {"w": 0.9}, "4": {"w": 0}})");
  // Row 3 holds the whole weight and must win each draw. Its 0.9 would be lost if weights were cut
  // to whole numbers. Where the weights add up to 0, or there are no rows, the result is null.
  for (int i = 0; i < 20; ++i) EXPECT_EQ(table->weightedRandom("w")->id(), 3);
  EXPECT_EQ(table->where("w", "=", 0)->weightedRandom("w"), nullptr);
  EXPECT_EQ(TypeTable("none").weightedRandom("w"), nullptr);
  EXPECT_EQ(TypeTable("none").random(), nullptr);
}

TEST(DesignTablesTest, AppendKeepsPlacesAndNamesFollow) {
  Stage stage;
  TypeSelect::Append("settings", Map{{"1", Map{{"name", "a"}}}});
  EXPECT_FALSE(TypeSelect::Exists("settings"));  // nothing may come before the first table
  auto table = add("settings", R"({"2": {"name": "b", "value": 1}, "1": {"name": "a", "value": 1},
                                   "3": {"name": "a", "value": 3}})");
  EXPECT_EQ(table->named("a")->id(), 1);
  // Row 2 keeps its first place and the new row 4 goes to the end. The names must follow: "b" now
  // leads to row 4 and "c" to row 2.
  TypeSelect::Append(
      "settings",
      *Json::Read(R"({"2": {"name": "c", "value": 9}, "4": {"name": "b", "value": 4}})"));
  EXPECT_EQ(ids(table->toList()), "2 1 3 4 ");
  EXPECT_EQ(table->named("b")->getInt("value"), 4);
  EXPECT_EQ(table->named("c")->getInt("value"), 9);
  TypeSelect::SetOverrides(*Json::Read(R"({"settings": {"1": {"name": "z"}}})"));
  // Row 1 is called "z" now, so "a" falls to row 3, the next with that name.
  EXPECT_EQ(table->named("a")->id(), 3);
}

TEST(DesignTablesTest, OverridesAreUndone) {
  Stage stage;
  add("items", R"({"1": {"price": 5}, "2": {"price": 6}})");
  add("tips", R"({"1": {"text": "old"}})");
  auto price = [](int id) { return TypeSelect::Select("items", id)->getInt("price"); };
  Value overrides = *Json::Read(
      R"({"items": {"1": {"price": 50, "new": 1}, "9": {"price": 1}}, "tips": {"1": {"text": "test"}},
                                    "unknown": {"1": {"a": 1}}})");
  TypeSelect::SetOverrides(overrides);
  EXPECT_EQ(price(1), 50);
  // New overrides replace the earlier ones and are not added to them: item 1 returns to 5 and the
  // tip to "old". The column "new" that an override brought remains known.
  TypeSelect::SetOverrides(*Json::Read(R"({"items": {"2": {"price": 60}}})"));
  EXPECT_EQ(price(1), 5);
  EXPECT_EQ(price(2), 60);
  EXPECT_TRUE(TypeSelect::Select("items", 1)->has("new"));
  EXPECT_EQ(TypeSelect::Select("tips", 1)->getString("text"), "old");

  // What the server has sent anew meanwhile stays.
  TypeSelect::SetOverrides(overrides);
  add("items", R"({"1": {"price": 7}})");
  TypeSelect::Append("tips", *Json::Read(R"({"1": {"text": "new"}})"));
  // Undoing must not write the remembered 5 over the 7, nor "old" over "new", because both rows
  // arrived after the overrides were set.
  TypeSelect::SetOverrides(Value());
  EXPECT_EQ(price(1), 7);
  EXPECT_EQ(TypeSelect::Select("tips", 1)->getString("text"), "new");
}

TEST(DesignTablesTest, TextsComeInThePlayersLanguage) {
  Stage stage;
  Device::ChosenLanguage = "German";
  auto& server = OstrandAuthorityServer::Singleton();
  server.addDef("user", {{"users", List()}, {"personal", List()}});
  Game::Me = server.get<User>(1);
  Game::Me->getRowSet("users").create({{"lang", "fr"}});
  add("languages",
      R"({"1": {"code": "en", "active": 1}, "2": {"code": "fr", "active": 1}, "3": {"code": "de", "active": 0}})");
  auto row =
      add("spells", R"({"1": {"name": "{\"en\": \"Joker\", \"fr\": \"Blanc\", \"de\": \"Blanko\"}",
                                     "other": "{\"it\": \"Uno\"}", "braces": "{not json}"}})")
          ->row(1);
  // Until the settings exist the cell is given as it is stored, with its braces.
  EXPECT_TRUE(row->getString("name").starts_with("{"));
  add("settings", R"({"1": {"name": "parse_type_localizations", "value": 1},
                      "2": {"name": "localize_type_localizations", "value": 0}})");
  // Parsing is on but localizing is off, so the English text is taken although the player's
  // language is French.
  EXPECT_EQ(row->getString("name"), "Joker");
  TypeSelect::Append("settings",
                     *Json::Read(R"({"2": {"name": "localize_type_localizations", "value": 1}})"));
  EXPECT_EQ(row->getString("name"), "Blanc");
  // This way of reading gives the German text, even though the player's row says "fr".
  EXPECT_EQ(row->get<std::string>("name"), "Blanko");
  // With no text in a fitting language the cell stays whole, as does one that only looks like
  // JSON.
  EXPECT_EQ(row->getString("other"), R"({"it": "Uno"})");
  EXPECT_EQ(row->getString("braces"), "{not json}");

  add("localizations",
      R"({"1": {"key": "Source.SALE", "translations": "{\"en\": \"{0} off\", \"fr\": \"-{0}\"}"}})");
  // The argument takes the place of {0}; without arguments the mark stays in the text.
  EXPECT_EQ(LocalizationLoader::GetLocalized("Source.SALE", {"20%"}), "-20%");
  EXPECT_EQ(LocalizationLoader::GetLocalized("Source.SALE"), "-{0}");
  EXPECT_EQ(LocalizationLoader::GetLocalized("unknown"), "");
  EXPECT_EQ(LocalizationLoader::AutoDetectLanguage(), 1);  // German is for developers
  // The result is the id of a row in "languages". German, row 3, is not active, so it is chosen
  // once the player is marked as a developer.
  Game::Me->defaultRow()->set("dev", 1);
  EXPECT_EQ(LocalizationLoader::AutoDetectLanguage(), 3);
}

TEST(DesignTablesTest, FindsARowByItsSecondKey) {
  Stage stage;
  auto cells =
      add("cells", R"({"1": {"x": 1, "y": 2, "int32": 5}, "2": {"x": 2, "y": 1, "int32": 6}})");
  // No second key is configured for this table yet, so nothing is found. Once the columns are
  // named, the key parts are compared in that order, and the text "2" matches the number 2.
  EXPECT_FALSE(cells->alt({2, 1}));
  Config::OstrandTypeAlts->set("cells", List{"x", "y"});
  EXPECT_EQ(cells->alt({"2", 1})->get<int>(), 6);
  EXPECT_FALSE(cells->alt({2, 2}));
}
}  // namespace
