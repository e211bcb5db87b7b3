#include "tutorial/engine/Tutorial.h"

#include "base/Files.h"
#include "base/Json.h"
#include "core/dialogs/MonoModal.h"
#include "engine/draw/Sprite.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/sound/SoundClip.h"
#include "presentation/counters/Teletype.h"
#include "support/Lobby.h"
#include "support/Table.h"
#include "tutorial/engine/TutorialPlayer.h"
#include "tutorial/engine/TutorialStep.h"
#include "tutorial/guides/TutorialBlock.h"
#include "tutorial/speech/SharedTutorialDialog.h"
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
  std::shared_ptr<Tutorial> play(const char* steps) {
    auto script = std::make_shared<Tutorial>("test", -1, Json::Read(steps).value().list());
    script->play();
    return script;
  }

  int lines = 0;
};

TEST_F(Tutorials, EachScreenExplainsItselfOnce) {
  arrive();
  const char* const doors[] = {"buttonSpells", "buttonShop", "buttonClub", "buttonPlay", "puzzleBadge"};
  for (const char* door : doors) {
    game.touch(door);
    game.run(1);
    readUntil([] { return !TutorialPlayer::CurrentlyPlaying; });
  }
  EXPECT_EQ(lines, 8);
  game.run(1);
  game.enter();
  for (const char* door : doors) game.touch(door);
  game.run(1);
  EXPECT_FALSE(Scene::Find("sharedTutorialDialog"));
}

TEST_F(Tutorials, PlayersWaitTheirTurnAndThoseWhoAreGoneArePassedOver) {
  arrive();
  std::vector<Ref<TutorialPlayer>> players;
  for (const char* name : {"shop", "club", "spells"}) {
    auto& player = Node::Make(name).add<TutorialPlayer>();
    ByName::variable(player.info(), "tutorial", false).set(player, name);
    players.push_back(player);
    game.frame(2);
  }
  game.await("DialogTapBlocker");
  EXPECT_EQ(TutorialPlayer::CurrentlyPlaying.get(), players[0]);
  destroy(players[1]->node());
  destroy(players[0]->node());
  game.frame(3);
  EXPECT_EQ(TutorialPlayer::CurrentlyPlaying.get(), players[2]);
  readUntil([] { return !TutorialPlayer::CurrentlyPlaying; });
  EXPECT_EQ(lines, 2);
  game.touch("puzzleBadge");
}

TEST_F(Tutorials, OnlyTheTapOnTheTargetGoesOn) {
  arrive();
  auto script = play(R"([{"kind": "Tapigator", "clearingMode": "Clear", "steps": [{"pathString": "buttonSettings"}]},
                         {"kind": "Tapigator", "arrowTemplate": ""}, {"kind": "Sleep", "duration": 0.05}])");
  game.run(1);
  game.tap(game.node("sharedPanelPlay/play").toScreen());
  Table(game).drag({900, 900}, {100, 900});
  EXPECT_EQ(script->playingStep(), 0);
  game.tap(game.node("buttonSettings").toScreen());
  game.run(1);
  EXPECT_EQ(MonoModal::OpenModals().size(), 1u);
  EXPECT_FALSE(script->isPlaying() || Scene::First<TutorialBlock>());
  EXPECT_EQ(game.backend.count("ErrorLog"), 1);
  EXPECT_EQ(game.backend.count("TutorialStep"), 1);
}

TEST_F(Tutorials, ALineThatIsTappedBeforeItsFirstLetterEndsOnce) {
  arrive();
  auto box = SharedTutorialDialog::Make();
  box->node().below<Teletype>()->regularPlayDelay = 1;
  int ends = 0;
  box->play("1", "Hello there", ITutorialDialog::EndingMode::None, 0, [&] { ++ends; });
  game.run(0.8f);
  game.tap("sharedTutorialDialog/container/sheet");
  for (int frame = 0; frame < 120; ++frame, game.frame())
    ASSERT_EQ(game.text("sharedTutorialDialog/container/text"), "Hello there");
  EXPECT_EQ(ends, 1);
}

TEST_F(Tutorials, AKillLeavesNothingAndNothingGoesOn) {
  arrive();
  const char* const scripts[] = {
      R"([{"kind": "Sleep", "duration": 1}, {"kind": "Blocker"}])",
      R"([{"kind": "Blocker"}, {"kind": "Dialog", "dialogs": ["Hi"]}, {"kind": "Blocker"}])",
      R"([{"kind": "Tapigator", "steps": [{"pathString": "sharedPanelPlay/play", "dimBackground": true}]}])",
      R"([{"kind": "Tapigator", "steps": [{"pathString": "sharedPanelPlay/play", "behaviour": "Optional", "dimBackground": true}]}])",
      R"([{"kind": "Sleep", "duration": 0.05}, {"kind": "BringForward", "steps": [{"targetString": "puzzleBadge", "dimBackground": true}]},
          {"kind": "Draginator", "moduleName": "None", "steps": [{"pathString": "puzzleBadge"}, {"pathString": "missionBadge"}]}])"};
  for (const char* steps : scripts) {
    auto script = play(steps);
    game.run(0.9f);
    EXPECT_TRUE(Scene::First<TutorialBlock>()) << steps;
    script->forceKill();
    game.run(2);
    EXPECT_FALSE(Scene::First<TutorialBlock>() || Scene::First<TutorialClickListener>()) << steps;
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
      for (const char* key : {"dialogTemplate", "arrowTemplate"})
        EXPECT_TRUE(!step[key].isText() || Resources::Get<Template>(step[key].text()));
      if (step["audioClipPath"].isText()) {
        EXPECT_TRUE(Resources::Get<SoundClip>("sounds/" + std::string(step["audioClipPath"].text())));
      }
      if (step["methodName"] == "strikePose") {
        EXPECT_TRUE(Sprite::Find(step["parameters"].at(1).text()));
      }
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
