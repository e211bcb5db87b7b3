#include "tutorial/engine/Tutorial.h"

#include "base/Files.h"
#include "base/Json.h"
#include "core/dialogs/MonoModal.h"
#include "core/root/User.h"
#include "engine/ui/InputField.h"
#include "match/board/GameBoardManager.h"
#include "match/flow/MatchState.h"
#include "match/turns/LocalTurnManager.h"
#include "spells/cards/SharedSpell.h"
#include "spells/casting/SpellSlot.h"
#include "support/Lobby.h"
#include "support/Table.h"
#include "tutorial/engine/TutorialStep.h"
#include "tutorial/guides/TutorialBlock.h"
#include "tutorial/steps/ByName.h"

namespace {
class Tutorials : public Lobby {
 protected:
  Tutorials() { game.withTutorials = true; }

  void look(const std::string& name) {
    if (getenv("PICTURES")) game.picture("tutorial_" + name + ".png");
  }
  void readUntil(const std::function<bool()>& done) {
    game.await(
        [&] {
          if (Scene::Find("DialogTapBlocker")) look("line" + std::to_string(++lines)), game.tap(Vector{540, 900});
          return done();
        },
        120);
  }
  void readUntil(const char* path) {
    readUntil([path] { return Scene::Find(path) != nullptr; });
  }
  static bool myTurn() {
    auto turns = Context::Get<LocalTurnManager>();
    return turns && turns->isMyTurn() && !turns->restrictTileMovement();
  }
  void playToTheEnd() {
    for (;;) {
      readUntil([] { return Scene::Find("sharedPostGame") || (myTurn() && !Scene::Find("DialogTapBlocker")); });
      if (Scene::Find("sharedPostGame")) return;
      int frames = 0;
      readUntil([&] { return ++frames > 330; });  // whatever is said at the beginning of a turn
      table.layBestMove() ? table.submit() : Context::Get<LocalTurnManager>()->forceOutOfTime();
      game.await([] { return !myTurn(); });
    }
  }
  std::shared_ptr<Tutorial> play(const char* steps) {
    auto script = std::make_shared<Tutorial>("test", -1, Json::Read(steps).value().list());
    script->play();
    return script;
  }

  Table table{game};
  int lines = 0;
};

TEST_F(Tutorials, ANewcomerFreesTheOwl) {
  game.launch();
  game.touch("guest");
  game.touch("accept");
  const double began = Clock::App().now;
  readUntil("modalSetField");
  game.run(0.5f);
  Scene::First<InputField>()->setText("Mira Moon");
  look("name");
  Scene::First<InputField>()->focus();
  game.touch("save");
  readUntil([] { return myTurn() && Context::Get<GameBoardManager>()->isGhosting(); });
  EXPECT_LT(Clock::App().now - began, 60);
  game.run(2.5f);
  look("moon");
  table.lay("MOON", 2, 4, Table::Down);
  table.submit();
  playToTheEnd();

  readUntil("sharedTutorialSpellDrag");
  game.run(1.6f);
  look("spell");
  table.drag(table.me().spellSlots()[0]->spell->visual->node().toScreen(), Table::At(table.cell(4, 4)));
  readUntil("Tapigator  (BLOCKER)");
  game.run(1);
  look("lamp");
  game.tap(game.node("submitArea").toScreen());
  game.tap(game.node("inspireArea/inspire").toScreen());
  game.touch("modalInspiration/close");
  playToTheEnd();
  readUntil("contextMain");

  game.touch("modalFreebie/buttons");
  EXPECT_FALSE(Scene::First<TutorialBlock>());
  EXPECT_FALSE(Scene::Find("sharedTutorialCutscene"));
  EXPECT_EQ(game.backend.row(game.me(), "users")["name"], "Mira Moon");
  EXPECT_EQ(game.backend.row(game.me(), "personal")["mainTutorial"], 1);
  game.await([] { return Game::Me->getRowSet("spells").sum("amount") >= 8; });
}

TEST_F(Tutorials, OneWhoGivesUpTheFirstMatchBeginsAnew) {
  game.enter();
  readUntil("modalSetField");
  MonoModal::CloseAll();
  readUntil(myTurn);
  Game::reloadScene("contextMain");
  game.run(1);
  EXPECT_EQ(Scene::All<TutorialBlock>().size(), 1u);
  readUntil("modalSetField");
}

TEST_F(Tutorials, AScreenExplainsItselfOnce) {
  arrive();
  game.touch("puzzleBadge");
  game.await("DialogTapBlocker");
  MonoModal::CloseAll();
  game.touch("sharedMainNavigator/buttonSpells");
  readUntil([this] { return lines == 2; });
  game.run(1);
  game.enter();
  game.touch("sharedMainNavigator/buttonSpells");
  game.run(3);
  EXPECT_FALSE(Scene::Find("sharedTutorialDialog"));
}

TEST_F(Tutorials, AKillLeavesNothingAndNothingGoesOn) {
  arrive();
  const char* const scripts[] = {
      R"([{"kind": "Sleep", "duration": 1}, {"kind": "Blocker"}])",
      R"([{"kind": "Blocker"}, {"kind": "Dialog", "dialogs": ["Hi"]}, {"kind": "Blocker"}])",
      R"([{"kind": "Tapigator", "steps": [{"pathString": "sharedPanelPlay/play", "dimBackground": true}]}])",
      R"([{"kind": "Sleep", "duration": 0.05}, {"kind": "BringForward", "steps": [{"targetString": "puzzleBadge", "dimBackground": true}]},
          {"kind": "Draginator", "moduleName": "None", "steps": [{"pathString": "puzzleBadge"}, {"pathString": "missionBadge"}]}])"};
  for (const char* steps : scripts) {
    auto script = play(steps);
    game.run(0.9f);
    EXPECT_TRUE(Scene::First<TutorialBlock>()) << steps;
    script->forceKill();
    game.run(2);
    EXPECT_FALSE(Scene::First<TutorialBlock>()) << steps;
    EXPECT_EQ(game.node("sharedPanelPlay/play").scale().x, 1);
  }
}

// A mistake in a script would lock every new player out.
TEST_F(Tutorials, EveryNameInAScriptMeansSomething) {
  game.start();
  for (const auto& file : std::filesystem::directory_iterator(Files::App() / "resources/tutorial")) {
    auto script = Tutorial::Create(file.path().stem());
    for (const Value& step : script->steps()) {
      SCOPED_TRACE(Json::Write(step));
      TutorialStep::Make(*script, step);
      for (const Value& label : step["targetTutorialSteps"].list())
        EXPECT_TRUE(std::ranges::any_of(script->steps(), [&](const Value& other) { return other["label"] == label; }));
      if (!step["className"].isText()) continue;
      const ClassInfo& info = ByName::classOf(step["className"].text());
      const bool isStatic = step["kind"].text().find("Component") == std::string::npos;
      for (const char* key : {"methodName", "variableName", "memberName"}) {
        if (!step[key].isText()) continue;
        if (key == std::string("methodName") || step["memberType"] == "Method")
          EXPECT_EQ(ByName::method(info, step[key].text(), isStatic).name, step[key].text());
        else
          EXPECT_EQ(ByName::variable(info, step[key].text(), isStatic).name, step[key].text());
      }
    }
  }
}
}  // namespace
