/*
 * Measures three screens of the economy: opening the shop, revealing eight received items, and
 * climbing a leaderboard of a hundred rows. Each benchmark first calls enterWithRealTables, which
 * registers tables from the backend's data, loads the Game scene and puts a user into Game::Me.
 * Each lets go of that user at its end.
 */
#include <benchmark/benchmark.h>

#include "base/Files.h"
#include "base/Json.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"
#include "economy/leaderboard/SharedAnimatedLeaderboard.h"
#include "economy/rewards/ModalItemsReceived.h"
#include "economy/shop/SharedPanelShop.h"
#include "engine/scene/Scene.h"
#include "frame.h"

static void enterWithRealTables() {
  auto read = [](const std::string& file) {
    return *Json::Read(*Files::Read(Files::App() / "backend/data" / file));
  };
  for (std::string table : {"shop_items", "shop_categories", "iaps", "ad_placements", "spell_packs",
                            "currencies", "elo_tiers"})
    TypeSelect::Register(std::make_shared<TypeTable>(table, read("tables/" + table + ".json")));
  const Value objects = read("objects.json");
  // Defines how a user is built up before get<User> below asks for one.
  OstrandAuthorityServer::Singleton().addDef("user", objects["user"].map());
  Scene::Load("Game");
  for (int i = 0; i < 3; ++i) frame();
  // Empties the scene of its context, so that the frames measured later hold little besides the
  // screen in question.
  Game::Singleton->clearContext();
  Game::Me = OstrandAuthorityServer::Singleton().get<User>("shopper");
}

// All shelves made and laid out, drawing apart.
static void openShop(benchmark::State& state) {
  enterWithRealTables();
  for (auto _ : state) {
    Ref<SharedPanelShop> shop = SharedPanelShop::Make();
    frame();
    // Taking the shop down is not timed. The frame after it finishes the removal, so the next
    // round begins without the old shelves.
    state.PauseTiming();
    destroy(shop->node());
    frame();
    state.ResumeTiming();
  }
  Game::Me = Held<User>();
}
BENCHMARK(openShop)->Unit(benchmark::kMillisecond);

// Frames of a whole reveal, from the falling box to the confetti.
static void frameOfRevealOf8(benchmark::State& state) {
  enterWithRealTables();
  List items;
  // Each item raises one currency's amount to a target of 9, and together they give the eight
  // items of the reveal.
  for (const char* currency : {"1", "2", "4", "5", "6", "10", "11", "12"})
    items.push_back(Map{{"type", "cell"},
                        {"rowSet", "currencies"},
                        {"rowKey", currency},
                        {"column", "amount"},
                        {"target", 9}});
  Ref<ModalItemsReceived> reveal = ModalItemsReceived::Make(OstrandML::Make(items));
  for (auto _ : state) frame();
  reveal->close();
  frame();
  Game::Me = Held<User>();
}
// 900 frames are 15 seconds at 60 a second. The count is fixed because frames differ in cost: a
// count chosen by the library could stop short of the end or add idle frames.
BENCHMARK(frameOfRevealOf8)->Iterations(15 * 60);

// Frames of a whole climb through a hundred rows, from the first row being made.
static void frameOfLeaderboardOf100(benchmark::State& state) {
  enterWithRealTables();
  List scores;
  // The deltas fall by 40 a rank, from 4960 to 1000. On that scale 1100 lies between ranks 97 and
  // 98, and 4800 equals rank 5, so the climb passes nearly the whole list.
  for (int rank = 1; rank <= 100; ++rank)
    scores.push_back(Map{{"objectid", rank},
                         {"userid", rank},
                         {"name", "Juniper"},
                         {"rank", rank},
                         {"delta", 5000 - 40 * rank}});
  SharedAnimatedLeaderboard::Make(scores, 1100, 4800, "shopper", "Mira", {});
  for (auto _ : state) frame();
  Game::Me = Held<User>();
}
// Fixed for the same reason as the reveal's: 540 frames, or nine seconds.
BENCHMARK(frameOfLeaderboardOf100)->Iterations(9 * 60);
