/*
 * Times the app's data layer from the bottom up: reading one column, applying a server reply,
 * filtering a table, checking a cost, parsing and loading design tables, and binding a row to
 * texts. The benchmarks that need a user share the one from player(), which is made at the first
 * call and then kept, so rows that one of them adds are still there for the next. tableOf() makes
 * the rows for the filter and, through typeData(), the text that the three parsing benchmarks
 * read.
 */
#include <benchmark/benchmark.h>
#include <rapidjson/document.h>

#include "base/Json.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/binding/TieInDispatcher.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "engine/scene/Template.h"

namespace {
// A player with spells whose names stand in the design table.
Held<User> player() {
  // Made once, at the first call, which also registers the tables and sets Game::Me. Whoever needs
  // only these effects can call player() and drop the result.
  static const Held<User> user = [] {
    auto& server = OstrandAuthorityServer::Singleton();
    server.addDef(
        "user",
        Json::Read(R"({"users": [], "personal": [], "spells": ["type"], "currencies": ["type"],
                                         "friends": ["id"]})")
            ->map());
    TypeSelect::Register(std::make_shared<TypeTable>(
        "settings", *Json::Read(R"({"1": {"name": "parse_type_localizations",
                                                                             "value": 1}})")));
    TypeSelect::Register(std::make_shared<TypeTable>(
        "spells",
        *Json::Read(
            R"({"12": {"name": "Joker", "cost": 3, "sprite": "spells/joker", "description": "A long one"}})")));
    auto made = server.get<User>(1);
    // The row holds only what belongs to the player. Name and cost are left out, so reading them
    // has to reach entry 12 of the design table above.
    made->getRowSet("spells").create(
        Json::Read(
            R"({"amount": 5, "favourite": 1, "used": 3, "won": 2, "sequence": 9, "seen": 1})")
            ->map(),
        12);
    // 100 of each currency from 1 to 13, enough for all that the costs below ask for.
    for (int i = 1; i < 14; ++i) made->getRowSet("currencies").create({{"amount", 100}}, i);
    Game::Me = made;
    return made;
  }();
  return user;
}

// The yardstick for OwnColumn: the same key looked up in a standard map of seven entries.
void PlainHashMap(benchmark::State& state) {
  std::unordered_map<std::string, int> map{{"amount", 5}, {"favourite", 1}, {"used", 3},
                                           {"won", 2},    {"sequence", 9},  {"seen", 1},
                                           {"type", 12}};
  std::string key = "sequence";
  for (auto _ : state) {
    // Makes the compiler assume that the key may have changed, or it could lift the lookup out of
    // the loop.
    benchmark::DoNotOptimize(key);
    benchmark::DoNotOptimize(map.find(key)->second);
  }
}
BENCHMARK(PlainHashMap);

// Reads a column that the row itself holds, so the design table is not needed for the value.
void OwnColumn(benchmark::State& state) {
  auto row = player()->getRowSet("spells").get(12);
  for (auto _ : state) {
    benchmark::DoNotOptimize(row);
    benchmark::DoNotOptimize(row->getInt("sequence"));
  }
}
BENCHMARK(OwnColumn);

// The row has no cost of its own; the 3 comes from the design table. Compare with OwnColumn for
// the price of that detour.
void DesignColumn(benchmark::State& state) {
  auto row = player()->getRowSet("spells").get(12);
  for (auto _ : state) benchmark::DoNotOptimize(row->getInt("cost"));
}
BENCHMARK(DesignColumn);

void DesignText(benchmark::State& state) {
  auto row = player()->getRowSet("spells").get(12);
  for (auto _ : state) benchmark::DoNotOptimize(row->getString("name"));
}
BENCHMARK(DesignText);

// The reply is built once, outside the timing, and addresses user 1, the one player() makes. Each
// pass applies the same 10,000 instructions again, so after the first one the values are no longer
// new.
void ReplyOf10000Updates(benchmark::State& state) {
  auto& friends = player()->getRowSet("friends");
  List instructions;
  for (int i = 0; i < 10000; ++i)
    instructions.push_back(Map{{"0", "update"},
                               {"meta", Map{{"object", "user"},
                                            {"object_id", 1},
                                            {"row_set", "friends"},
                                            {"key", std::to_string(i)}}},
                               {"data", Map{{"id", i}, {"name", "Somebody"}, {"score", i * 7}}}});
  Map reply{{"ins", std::move(instructions)}};
  int heard = 0;
  // Both kinds of change are listened to, so the time includes calling a listener. The two handles
  // are declared after heard, which the lambdas refer to, and so go before it.
  auto updates = friends.onUpdate.add([&](OstrandRow&) { ++heard; });
  auto additions = friends.onAdd.add([&](OstrandRow&) { ++heard; });
  for (auto _ : state) OstrandAuthorityServer::Apply(reply);
  state.SetItemsProcessed(state.iterations() * 10000);
}
BENCHMARK(ReplyOf10000Updates)->Unit(benchmark::kMillisecond);

// Keys and ids start at 1. Kind runs through 0 to 6, price through 0 to 99. The cost is JSON kept
// as text, so its quotes are escaped once the table is written out, and a parser has to undo that.
Map tableOf(int rows) {
  Map table;
  for (int i = 1; i <= rows; ++i)
    table.set(
        std::to_string(i),
        Map{{"id", i},
            {"name", "Item " + std::to_string(i)},
            {"price", i % 100},
            {"kind", i % 7},
            {"description", "What a player reads about this item, in one or two lines of text"},
            {"cost",
             R"([{"type":"cell","rowSet":"currencies","rowKey":"1","column":"amount","operator":">=","target":40}])"}});
  return table;
}

// Kind 3 belongs to the rows 3, 10, 17 and so on up to 4994, so 714 of the 5000 match.
void WhereOver5000Rows(benchmark::State& state) {
  TypeTable table("items", tableOf(5000));
  for (auto _ : state) benchmark::DoNotOptimize(table.where("kind", "=", 3));
}
BENCHMARK(WhereOver5000Rows)->Unit(benchmark::kMicrosecond);

// The player has 100 of currencies 1, 2 and 4, so all three conditions hold and none can end the
// check early. One target is text instead of a number.
const char* cost =
    R"([{"type":"cell","rowSet":"currencies","rowKey":"1","column":"amount","operator":">=","target":40},
  {"type":"cell","rowSet":"currencies","rowKey":"2","column":"amount","operator":">=","target":"1"},
  {"type":"cell","rowSet":"currencies","rowKey":"4","column":"amount","operator":">=","target":3}])";

// The expression is made before the loop, so only its evaluation counts; CostMadeAndEvaluated adds
// the making.
void CostOfThreeTokens(benchmark::State& state) {
  auto expression = OstrandML::Make(cost, 1, player());
  for (auto _ : state) benchmark::DoNotOptimize(expression->canAfford());
}
BENCHMARK(CostOfThreeTokens);

void CostMadeAndEvaluated(benchmark::State& state) {
  // Called for what it sets up: no user is handed to Make() below.
  player();
  for (auto _ : state) benchmark::DoNotOptimize(OstrandML::Make(cost)->canAfford());
}
BENCHMARK(CostMadeAndEvaluated);

// 10 MB in fifty tables.
const std::string& typeData() {
  // Written at the first call and kept: 50 tables of 800 rows, 40,000 in all.
  static const std::string text = [] {
    Map tables;
    for (int i = 0; i < 50; ++i)
      tables.set("table_" + std::to_string(i),
                 Map{{"hash", "0123456789abcdef"}, {"data", tableOf(800)}});
    return Json::Write(Map{{"type", std::move(tables)}});
  }();
  return text;
}

// The yardstick for ParseOnly, on the same bytes. In both, freeing the parsed document is part of
// the time.
void ParseByRapidJson(benchmark::State& state) {
  for (auto _ : state) {
    rapidjson::Document document;
    document.Parse(typeData().data(), typeData().size());
    benchmark::DoNotOptimize(document.IsObject());
  }
  state.SetBytesProcessed(state.iterations() * int64_t(typeData().size()));
}
BENCHMARK(ParseByRapidJson)->Unit(benchmark::kMillisecond);

void ParseOnly(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(Json::Read(typeData()));
  state.SetBytesProcessed(state.iterations() * int64_t(typeData().size()));
}
BENCHMARK(ParseOnly)->Unit(benchmark::kMillisecond);

void LoadTypeData(benchmark::State& state) {
  // File and tables live outside the loop so that they can be freed while the clock stands.
  Value file;
  std::vector<Held<TypeTable>> tables;
  for (auto _ : state) {
    file = *Json::Read(typeData());
    for (auto [name, table] : file["type"].map())
      tables.push_back(std::make_shared<TypeTable>(std::string(name), table["data"],
                                                   std::string(table["hash"].text())));
    state.PauseTiming();  // a start frees nothing
    tables.clear();
    // Emptied here, so that the next assignment has nothing old to free within the timing.
    file = Value();
    state.ResumeTiming();
  }
  state.SetBytesProcessed(state.iterations() * int64_t(typeData().size()));
}
BENCHMARK(LoadTypeData)->Unit(benchmark::kMillisecond);

void BindAListItemWithTenReceivers(benchmark::State& state) {
  std::string receivers;
  // Ten children joined by commas, one for each column, and each with a Text that its receiver
  // fills.
  for (const char* key : {"name", "cost", "amount", "favourite", "used", "won", "sequence", "seen",
                          "description", "type"})
    receivers +=
        std::string(receivers.empty() ? "" : ",") + R"({"name": ")" + key +
        R"(", "components": [{"type": "Text"}, {"type": "TieInReceiver", "applyTo": "Text"}]})";
  auto item = Template::FromJson(
      *Json::Read(R"({"name": "item", "components": [{"type": "TieInDispatcher"}], "children": [)" +
                  receivers + "]}"),
      "item");
  auto* dispatcher = item->make()->get<TieInDispatcher>();
  // Two rows in turn, so that every text changes.
  auto& spells = player()->getRowSet("spells");
  // The design table has no entry 13, so this row brings its own name, cost and description, where
  // row 12 relies on the table.
  spells.create({{"name", "Echo"}, {"cost", 9}, {"amount", 1}, {"description", "Another one"}}, 13);
  std::shared_ptr<TieInDataSource> sources[] = {std::make_shared<TieInDataSource>(spells.get(12)),
                                                std::make_shared<TieInDataSource>(spells.get(13))};
  size_t turn = 0;
  // Counts up first, so row 13 comes before row 12. The item is made only once; the loop times the
  // dispatching alone.
  for (auto _ : state) dispatcher->dispatch(sources[++turn % 2]);
}
BENCHMARK(BindAListItemWithTenReceivers)->Unit(benchmark::kMicrosecond);
}  // namespace
