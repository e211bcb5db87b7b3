// The client's own work on the main screen, with the real tables and a server that never answers.
#include <benchmark/benchmark.h>

#include "base/Files.h"
#include "base/Json.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeSelect.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "frame.h"
#include "main_screen/shell/MainUserInterface.h"
#include "main_screen/shell/SharedMainNavigator.h"
#include "server/transport/RequestMaker.h"
#include "server/transport/ServerTime.h"

namespace {
void signInOffline() {
  const Files::Path data = Files::App() / "../backend/data";
  auto read = [](const Files::Path& file) { return *Json::Read(*Files::Read(file)); };
  for (const auto& file : std::filesystem::directory_iterator(data / "tables"))
    TypeSelect::Register(std::make_shared<TypeTable>(file.path().stem().string(), read(file.path())));
  auto& server = OstrandAuthorityServer::Singleton();
  const Value objects = read(data / "objects.json");
  for (auto [type, rowSets] : objects.map()) server.addDef(type, rowSets.map());
  Game::Me = server.get<User>(4711);
  Game::Me->personal()->set("mainTutorial", 1);
  Game::Me->getRowSet("freebies").getOrCreate(1)->set("last", ServerTime::get());
  RequestMaker::Carrier = [](auto&&...) {};
}

Node& enterMainScreen() {
  Node& scene = *Resources::Get<Template>("Game")->make();
  scene.need<Game>().toContext("contextMain");
  frame();
  return scene;
}

void leaveMainScreen(benchmark::State& state, Node& scene) {
  state.PauseTiming();
  destroy(scene);
  frame();
  state.ResumeTiming();
}

void ArrivalOnTheMainScreen(benchmark::State& state) {
  signInOffline();
  for (auto _ : state) leaveMainScreen(state, enterMainScreen());
}
BENCHMARK(ArrivalOnTheMainScreen)->Unit(benchmark::kMillisecond)->Iterations(20);

// The frame in which a panel is made.
void FirstVisitOfPanel(benchmark::State& state) {
  signInOffline();
  for (auto _ : state) {
    state.PauseTiming();
    Node& scene = enterMainScreen();
    state.ResumeTiming();
    MainUserInterface::Navigator()->toIndex(int(state.range(0)));
    frame();
    leaveMainScreen(state, scene);
  }
}
BENCHMARK(FirstVisitOfPanel)->Arg(0)->Arg(1)->Arg(3)->Arg(4)->Unit(benchmark::kMillisecond)->Iterations(20);
}  // namespace
