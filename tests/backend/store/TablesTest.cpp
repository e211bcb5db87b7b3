/*
 * Checks the tables of the game against the descriptions in the samples: which columns a table
 * has, of which kind their values are, and which row sets a condition may name. The fixture loads
 * the tables and samples anew for each test, and its two fault functions return the first thing
 * wrong as text, so that a failure can print it beside table, row and column. The other tests look
 * at single promises, such as the names of settings in the code or the warning about a misspelt
 * column.
 */
#include "backend/store/Tables.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <regex>
#include <set>

#include "backend/store/Samples.h"
#include "base/Columns.h"
#include "base/Files.h"
#include "base/Json.h"
#include "base/Log.h"
#include "base/Utf8.h"
#include "engine/draw/Sprite.h"

using namespace backend;

namespace {
class TablesTest : public testing::Test {
 protected:
  const Tables tables{"http://127.0.0.1:8080"};
  const Value columns = Samples::Read("columns.json"), objects = Samples::Read("objects.json"),
              rowColumns = Samples::Read("rows.json");

  // What is wrong with a value of that kind, "" when it is right.
  std::string fault(std::string_view kind, const Value& value) const {
    if (kind == "int") return value.isNumber() && value.toLong() ? "" : "no whole number";
    if (kind == "float") return value.isNumber() ? "" : "no number";
    if (kind == "phrase") return value.isText() ? "" : "no text";
    if (kind == "text") return value.isText() || value.isNumber() ? "" : "no text";
    if (kind == "picture")
      return value == "" || Sprite::Find(value.text()) ? "" : "no picture " + Json::Write(value);
    // The kind names the table: "id:spells" with the value 4711 looks for the key "4711" in
    // "spells" and gives "not in spells", as there is no such row. 0 stands for no row and is
    // right everywhere.
    if (kind.starts_with("id:")) {
      std::string table(kind.substr(3));
      return value == 0 || tables.rows(table).map().has(value.toText().value_or(""))
                 ? ""
                 : "not in " + table;
    }
    // What is left are kinds whose text holds JSON: an object for "map", a list for whatever else.
    // Of the lists, "ml" alone is looked into.
    Value held = Json::ReadOrNone(value.text());
    if (kind == "map") return held.isMap() ? "" : "no JSON object";
    if (!held.isList()) return "no JSON list";
    return kind == "ml" ? faultOfExpression(held.list()) : "";
  }

  // Goes through the tokens in order and stops at the first fault. An empty list has none.
  std::string faultOfExpression(const List& tokens) const {
    for (const Value& token : tokens) {
      std::string set(token["rowSet"].text());
      const std::string_view type = token["type"].text(), column = token["column"].text();
      if (type != "cell" && type != "rowSet" && type != "func")
        return "no type " + std::string(type);
      // Columns are looked up by type first, so the row sets of the user are wrapped under that
      // one type, and a token that names a set of another type fails here.
      if (type != "func" && !Columns(Map{{"user", rowColumns["user"]}}).has("user", set, column))
        return set + " has no column " + std::string(column);
      const Value& target = token["target"];
      if (!target.isNumber() && !target.isMap()) return "target " + Json::Write(target);
      if (!std::set<std::string_view>{">=", ">", "<", "<=", "=", "time_extend"}.contains(
              token["operator"].text()))
        return "operator " + Json::Write(token["operator"]);
      const Value& key = token["rowKey"];
      if (!set.empty() && !objects["user"].map().has(set)) return "no row set " + set;
      // A key that is missing or is itself a map cannot be looked up yet. A fixed one can, if the
      // set shares its name with a table, and then has to be the id of a row there.
      bool chosenLater = key.isNone() || key.isMap(), ofTable = columns.map().has(set);
      if (ofTable && !chosenLater && !tables.rows(set).map().has(key.toText().value_or("")))
        return "not in " + set;
    }
    return "";
  }
};
}  // namespace

TEST_F(TablesTest, EveryRowSetHasItsColumnsListedWithItsKeys) {
  const Value rows = Samples::Read("rows.json");
  for (auto [type, sets] : objects.map())
    for (auto [set, keys] : sets.map()) {
      const List& columns = rows[type][set].list();
      EXPECT_FALSE(columns.empty()) << "rows.json does not list " << type << "." << set;
      // The samples list keys and columns separately. A key without a column of that name could
      // not be used to find a row.
      for (const Value& key : keys.list())
        EXPECT_TRUE(std::ranges::count(columns, key)) << type << "." << set << "." << key.text();
    }
}

TEST_F(TablesTest, AMisspeltColumnIsToldWithTheRightOne) {
  std::string told;
  const Subscription heard = Log::Added->add(
      [&](const std::string& text, const std::string&, Log::Level) { told += text; });
  EXPECT_EQ(tables.row("spells", 1).whole("raritty"), 0);
  // Has to come before told is looked at, here and below.
  Log::Deliver();
  EXPECT_NE(told.find("nearest: rarity"), told.npos) << told;
  told.clear();
  // A missing row gives 0 as well, but without a warning, since the column is spelt right.
  EXPECT_EQ(tables.row("spells", 4711).whole("rarity"), 0);
  Log::Deliver();
  EXPECT_EQ(told, "") << "there is no such row";
}

TEST_F(TablesTest, PagesOfTheGameSpeakTheLanguageOfThePlayer) {
  // The setting is itself JSON, from language to address. English has no folder of its own.
  const Value addresses = Json::Read(tables.setting("help_url").text()).value();
  EXPECT_EQ(addresses["en"], "http://127.0.0.1:8080/pages/help.html");
  EXPECT_EQ(addresses["fr"], "http://127.0.0.1:8080/pages/fr/help.html");
}

// Or it would be paid at once to whoever has ever done what it asks.
TEST_F(TablesTest, MissionsCountFromTheDayOnWhichTheyAreDealt) {
  for (auto [id, mission] : tables.rows("missions")) {
    const Value goal = Json::Read(mission["requires"].text()).value();
    // A condition in mission 7, say, has to carry "mission_7".
    for (const Value& token : goal.list())
      EXPECT_EQ(token["relative"].text(), "mission_" + std::string(id));
  }
}

// HintCost = 38 in the code is "hint_cost" in row 38.
TEST_F(TablesTest, SettingsAreCalledAlikeInTheCode) {
  const std::string code = Files::Read(Files::App() / "src/core/helpers/SettingHelpers.h").value();
  // An entry is a line indented by two spaces that begins with a capital and ends its number with
  // a comma. The match stops at that comma, which leaves the line break for the entry after it.
  const std::regex entry(R"(\n  ([A-Z]\w+) = (\d+),)"), capital("(.)([A-Z])");
  int count = 0;
  for (std::sregex_iterator each(code.begin(), code.end(), entry), end; each != end; ++each) {
    // "HintCost" becomes "Hint_Cost", then "HINT_COST". The first letter gets no underscore, as
    // the pattern wants a character before the capital.
    const std::string name = Utf8::Upper(std::regex_replace(each->str(1), capital, "$1_$2"));
    EXPECT_EQ(Utf8::Upper(tables.rows("settings")[each->str(2)]["name"].text()), name);
    ++count;
  }
  // Were the header laid out differently, the pattern would find nothing and the loop would pass
  // without a single comparison.
  EXPECT_GT(count, 30);
}

TEST_F(TablesTest, HoldEveryColumnThatIsReadAndOnlyRowsThatExist) {
  ASSERT_GT(columns.size(), 0u);
  EXPECT_EQ(tables.hashes().size(), columns.size());
  for (auto [table, description] : columns.map()) {
    const Map& kinds = description["columns"].map();
    for (const Value& read : description["required"].list())
      EXPECT_TRUE(kinds.has(read.text())) << table;
    EXPECT_FALSE(tables.rows(std::string(table)).map().empty()) << table;
    for (auto [key, row] : tables.rows(std::string(table))) {
      EXPECT_EQ(row["id"].toText(), std::string(key)) << table;
      // The same number of columns, together with the search for each described one below, means
      // that a row has none beyond the description.
      EXPECT_EQ(row.map().size(), kinds.size()) << table << " " << key;
      for (auto [column, kind] : kinds) {
        std::string wrong = row.map().has(column) ? fault(kind.text(), row[column]) : "missing";
        EXPECT_EQ(wrong, "") << table << " " << key << ": " << column;
      }
    }
  }
}
