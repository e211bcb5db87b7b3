// The client's own work on the main screen, with the real tables and a server that never answers.
#include <benchmark/benchmark.h>

#include "base/Files.h"
#include "base/Json.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeSelect.h"
#include "frame.h"
#include "main_screen/shell/MainUserInterface.h"
#include "main_screen/shell/SharedMainNavigator.h"
#include "server/start/Config.h"
#include "server/transport/RequestMaker.h"
#include "server/transport/ServerTime.h"

namespace {
// Sets up in memory what a sign-in would bring: the tables, the object definitions and a user. It
// has to run before enterMainScreen, whose scene draws on them.
void signInOffline() {
  const Files::Path data = Files::App() / "backend/data";
  auto read = [](const Files::Path& file) { return *Json::Read(*Files::Read(file)); };
  // The file's name without its extension becomes the table's name, so settings.json would be
  // registered as "settings".
  for (const auto& file : std::filesystem::directory_iterator(data / "tables"))
    TypeSelect::Register(
        std::make_shared<TypeTable>(file.path().stem().string(), read(file.path())));
  auto& server = OstrandAuthorityServer::Singleton();
  const Value objects = read(data / "objects.json");
  for (auto [type, rowSets] : objects.map()) server.addDef(type, rowSets.map());
  Game::Me = server.get<User>(4711);
  Game::Me->personal()->set("mainTutorial", 1);
  Game::Me->getRowSet("freebies").getOrCreate(1)->set("last", ServerTime::Now());
  // Takes whatever arguments a request has and drops them, the callback included, so no reply is
  // ever handled within the measured frames.
  RequestMaker::Carrier = [](auto&&...) {};
  Config::Server = "http://127.0.0.1:9";
  Game::reloadScene("contextWelcome");  // where every run begins
  frame();
}

// Reloads the scene even if the main screen is already up, so each call is a full arrival. The
// second frame is the first one that the new scene lives through.
void enterMainScreen() {
  Game::reloadScene("contextMain");
  frame();  // loads the scene at its end
  frame();
}

void ArrivalOnTheMainScreen(benchmark::State& state) {
  signInOffline();
  for (auto _ : state) enterMainScreen();
}
BENCHMARK(ArrivalOnTheMainScreen)->Unit(benchmark::kMillisecond)->Iterations(20);

// The frame in which a panel is made.
void FirstVisitOfPanel(benchmark::State& state) {
  signInOffline();
  for (auto _ : state) {
    // The arrival is repeated untimed before each visit. Without the reload, the panel would be
    // there already from the second round on, and only the first would measure its making.
    state.PauseTiming();
    enterMainScreen();
    state.ResumeTiming();
    MainUserInterface::Navigator()->toIndex(int(state.range(0)));
    frame();
  }
}
BENCHMARK(FirstVisitOfPanel)
    ->Arg(0)
    ->Arg(1)
    ->Arg(3)
    ->Arg(4)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(20);
}  // namespace
