/*
 * Plays through the life of the game's contexts, and tests the timer and hook on their own.
 * Loading the scene creates a context, whose Module writes its name before the change is
 * announced. A reload starts from no context, whereas toContext swaps it within the scene. Delayed
 * callbacks and those that wait for the end of a match must survive reloads.
 */
#include "core/machines/Hook.h"
#include "core/machines/TickingTimer.h"
#include "core/root/AfterMatch.h"
#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "engine/scene/Template.h"
#include "support/Stage.h"

namespace {
std::string said;

class Module : public Component {
  DESCRIBED(Module, Component)
 public:
  // The game must already know its context when the components of that context are created, or the
  // name couldn't be read here.
  void create() override { said += Game::Context()->name + " "; }
};
void Module::describe(Class<Module>&) {}

TEST(GameTest, ScreensChangeByReloadingTheScene) {
  Stage stage;
  said = "";
  auto context = [](const char* name) {
    return Template::FromJson(
        Map{{"name", name},
            {"components", List{Map{{"type", "Context"}}, Map{{"type", "Module"}}}}},
        name);
  };
  Game* scene = Resources::Get<Template>("Game")->prototype().get<Game>();
  Game::Info()
      .field("_contexts")
      ->set(*scene,
            List{context("contextWelcome"), context("contextMain"), context("contextPlay")});
  Game::OnContextChange->listen(nullptr, [](Node* old, Node* now) {
    said += "(" + (old ? old->name : "none") + ">" + now->name + ") ";
  });
  Scene::Load("Game");
  stage.frame();
  EXPECT_EQ(std::exchange(said, ""), "contextWelcome (none>contextWelcome) ");
  EXPECT_TRUE(Context::Get<Module>());

  int delayed = 0;
  Game::DelayedCallback([&] { ++delayed; }, 1);
  Game::reloadScene("contextMain", [] {
    said += "then " + Game::Context()->name + " ";
    // A reload may be asked for from the callback of another one, and must then run in full after
    // it.
    Game::reloadScene("contextWelcome", [] { said += "again "; });
  });
  stage.frame(3);
  EXPECT_EQ(std::exchange(said, ""),
            "contextMain (none>contextMain) then contextMain contextWelcome (none>contextWelcome) "
            "again ");
  stage.run(1.1f);
  EXPECT_EQ(delayed, 1);

  EXPECT_TRUE(Game::Singleton->toContext(1));
  EXPECT_EQ(std::exchange(said, ""), "contextMain (contextWelcome>contextMain) ");
  // Names are compared with their case. A failed change still removes the old context, so none is
  // left.
  EXPECT_FALSE(Game::Singleton->toContext("contextmain") || Game::Context());
  EXPECT_FALSE(Game::Singleton->toContext(-1));
  EXPECT_EQ(said, "");

  Game::Singleton->toContext("contextPlay");
  int matchesOver = 0;
  afterMatch([&] { ++matchesOver; });
  for (auto [next, over] : {std::pair{"contextPlay", 0}, {"contextMain", 1}, {"contextPlay", 1}}) {
    Game::reloadScene(next);
    stage.frame(3);
    EXPECT_EQ(matchesOver, over) << "what waits for the end outlasts a rematch, and comes once";
  }
}

TEST(GameTest, TimersTickInTheirRhythm) {
  Stage stage;
  int ticks = 0, ends = 0;
  TickingTimer timer(
      1, [&] { ++ticks; }, 3, [&] { ++ends; });
  stage.run(1.05f);
  EXPECT_EQ(ticks, 1);
  timer.pause();
  stage.run(2.5f);
  timer.unpause();
  EXPECT_EQ(ticks, 1);
  // Pausing doesn't shift the beat. After 1.05 + 2.5 + 0.6 = 4.15 seconds the beat at 4 has
  // ticked, and those at 2 and 3 are lost without counting towards the three.
  stage.run(0.6f);
  EXPECT_EQ(ticks, 2);
  stage.run(5);
  EXPECT_EQ(ticks, 3);
  EXPECT_EQ(ends, 1);
  EXPECT_FALSE(timer.ticking());

  // A tick may set up the next timer in its own place.
  ticks = 0;
  std::function<void()> again = [&] {
    ++ticks;
    // The assignment replaces the timer whose tick is still running. With 0.5 between them, ticks
    // come at 0.5, 1.0 and 1.5, and dispose stops the one due at 2.0.
    timer = TickingTimer(0.5f, again, 1);
  };
  timer = TickingTimer(0.5f, again, 1);
  stage.run(1.6f);
  EXPECT_EQ(ticks, 3);
  timer.dispose();
  stage.run(2);
  EXPECT_EQ(ticks, 3);
}

TEST(HookTest, RunsByPriorityUntilOneHalts) {
  Stage stage;
  Hook hook;
  std::string order;
  bool wentOn = false;
  // With no listener the run goes straight on with true.
  hook.run([&](bool yes) { wentOn = yes; });
  EXPECT_TRUE(wentOn);
  auto step = [&](const char* name) {
    return [&, name](Hook self) {
      order += name;
      // Each listener has to pass the run on itself. The one with priority 3 halts instead, so
      // after 5 neither 1 nor 0 is called and the end receives false.
      self.resume();
    };
  };
  hook.add(nullptr, step("0"));
  hook.add(nullptr, step("5"), 5);
  hook.add(nullptr, step("1"), 1);
  hook.run([&](bool yes) { order += yes ? "!" : "?"; });
  EXPECT_EQ(order, "510!");
  hook.add(
      nullptr, [](Hook self) { self.halt(); }, 3);
  hook.run([&](bool yes) { order += yes ? "!" : "?"; });
  EXPECT_EQ(order, "510!5?");
}
}  // namespace
