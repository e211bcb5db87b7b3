/*
 * Plays tutorials in a real lobby, both the app's own scripts and small ones written here as JSON.
 * A test usually arrives in the lobby, starts a script by touching a door, adding a TutorialPlayer
 * or calling play(), then lets game time pass and looks at the step reached, the nodes on screen
 * and the commands that the server got. Dialog lines are tapped away by readUntil, which counts
 * them for the tests that expect an exact number. The last test plays nothing: it checks the names
 * used in the script files against the classes and resources of the app.
 */
#include "tutorial/engine/Tutorial.h"

#include "base/Files.h"
#include "base/Json.h"
#include "core/dialogs/ModalMessage.h"
#include "core/dialogs/MonoModal.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "engine/draw/Sprite.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/sound/SoundClip.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "match_screen/controls/SharedPlayerUI.h"
#include "presentation/counters/Teletype.h"
#include "support/Lobby.h"
#include "support/Table.h"
#include "tutorial/cutscene/SharedTutorialCutscene.h"
#include "tutorial/engine/TutorialPlayer.h"
#include "tutorial/engine/TutorialStep.h"
#include "tutorial/guides/TutorialArrow.h"
#include "tutorial/guides/TutorialBlock.h"
#include "tutorial/speech/SharedTutorialDialog.h"
#include "tutorial/steps/ByName.h"

namespace {
// The constructor switches tutorials on before a test's first line, so it is done by the time
// arrive() or start() runs.
class Tutorials : public Lobby {
 protected:
  Tutorials() { game.withTutorials = true; }

  void look(const std::string& name) {
    if (getenv("PICTURES")) game.picture("tutorial_" + name + ".png");
  }
  // Taps whenever a line waits for it, until done() holds or the limit of 120 is reached. The
  // picture is taken before the tap, while the line is still there. done() is asked after the tap
  // in the same round, so the line that ends a tutorial is counted too.
  void readUntil(const std::function<bool()>& done) {
    game.await(
        [&] {
          if (Scene::Find("DialogTapBlocker"))
            look("line" + std::to_string(++lines)), game.tap(Vector{540, 900});
          return done();
        },
        120);
  }
  // Starts a script from its JSON list of steps. The result is for looking at the playing step,
  // pausing or killing; a test may also drop it and expect the script to go on.
  std::shared_ptr<Tutorial> play(const std::string& steps) {
    auto script = std::make_shared<Tutorial>("test", -1, Json::Read(steps).value().list());
    script->play();
    return script;
  }
  // One text with two uses. As a condition, Coins(10) holds from 10 coins upwards; as a payment,
  // Coins(3) adds 3.
  static std::string Coins(int amount) {
    return R"([{"type": "cell", "rowSet": "currencies", "rowKey": "1", "column": "amount", "operator": ">=", "target": )" +
           std::to_string(amount) + "}]";
  }

  // Runs on over several calls of readUntil within a test and starts at 0 in the next, which gets
  // a fresh fixture.
  int lines = 0;
};

TEST_F(Tutorials, EachScreenExplainsItselfOnce) {
  arrive();
  // buttonPlay comes before puzzleBadge because it leads back from the club to the screen with the
  // badge.
  const char* const doors[] = {"buttonSpells", "buttonShop", "buttonClub", "buttonPlay",
                               "puzzleBadge"};
  for (const char* door : doors) {
    game.touch(door);
    // Gives the tutorial time to start; without it nothing would be playing yet and readUntil
    // would return at once.
    game.run(1);
    readUntil([] { return !TutorialPlayer::CurrentlyPlaying; });
  }
  EXPECT_EQ(lines, 8);
  game.run(1);
  // On the second visit the same doors are touched, and no dialog may come up.
  game.enter();
  for (const char* door : doors) game.touch(door);
  game.run(1);
  EXPECT_FALSE(Scene::First<SharedTutorialDialog>());
}

// On the shortest phone and on a tall one.
class TutorsBox : public Tutorials, public testing::WithParamInterface<float> {
 protected:
  // Corners 0 and 2 lie opposite each other, so they give the lower left point and, by
  // subtraction, the width and height.
  static Rect onScreen(const Node& node) {
    const Vector low = node.toScreen(node.corners()[0]), high = node.toScreen(node.corners()[2]);
    return {low.x, low.y, high.x - low.x, high.y - low.y};
  }
};

TEST_P(TutorsBox, CoversNothingThatItSpeaksOf) {
  game.screen(1080, GetParam());
  arrive();
  const std::pair<const char*, std::vector<const char*>> doors[] = {
      {"buttonSpells", {"head/title", "head/favourites"}},
      {"buttonShop", {"coinReceiver", "gemReceiver"}},
      {"buttonClub", {"StateNoClub/house", "StateNoClub/join", "sharedMainNavigator"}},
      {"puzzleBadge", {"modalPuzzle/ribbon", "page/time", "page/puzzle", "page/extras"}}};
  for (const auto& [door, spokenOf] : doors) {
    // Back from the club to the screen that has the badge. The std::string makes this a comparison
    // of text; two plain char pointers would compare addresses.
    if (door == std::string("puzzleBadge")) game.touch("buttonPlay");
    game.touch(door);
    game.await("DialogTapBlocker");
    game.run(1);
    look(std::string(door) + std::to_string(int(GetParam())));
    const Rect box = onScreen(game.node("container/sheet"));
    for (const char* path : spokenOf) {
      const Rect seen = onScreen(game.node(path));
      // Each thing must lie wholly above or wholly below the box; being beside it is not enough.
      // Touching edges pass: over a box from 200 to 600, a title that begins at 600 is fine and
      // one at 599 is not.
      EXPECT_TRUE(seen.y >= box.top() || seen.top() <= box.y) << path << " of " << door;
    }
    readUntil([] { return !TutorialPlayer::CurrentlyPlaying; });
  }
}
// Test names may hold only letters, digits and underscores. The cast to int gives 1920, where the
// float would give 1920.000000 with its dot.
INSTANTIATE_TEST_SUITE_P(, TutorsBox, testing::Values(1920.0f, 2340.0f),
                         [](const auto& info) { return std::to_string(int(info.param)); });

// Three players queue up in the order of their making. The one waiting in the middle is destroyed
// before the one playing, so the turn has to pass over a dead entry and reach the third.
TEST_F(Tutorials, PlayersWaitTheirTurnAndThoseWhoAreGoneArePassedOver) {
  arrive();
  std::vector<Ref<TutorialPlayer>> players;
  for (const char* name : {"shop", "club", "spells"}) {
    auto& player = Node::Make(name).add<TutorialPlayer>();
    // The false asks for a field of the object, not a static one.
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
  // Both lines belong to spells: the first line of shop was on screen but nobody tapped it, and
  // club had no turn.
  EXPECT_EQ(lines, 2);
  game.touch("puzzleBadge");
}

TEST_F(Tutorials, APlayerWaitsForItsConditionAndPays) {
  arrive();
  game.give("currencies", "1", {{"amount", 0}});
  auto& player = Node::Make("screen").add<TutorialPlayer>();
  // The fields are set before any frame passes, so the player's first frame already finds them.
  // doPlayMLString holds it back until there are 10 coins.
  const Map fields{{"tutorial", "shop"},        {"doPlayMLString", Coins(10)},
                   {"doNotPlayMLString", ""},   {"payOnStart", Coins(3)},
                   {"payOnComplete", Coins(2)}, {"playOnlyOnce", false}};
  for (auto [name, value] : fields) ByName::variable(player.info(), name, false).set(player, value);
  auto coins = [] { return Game::Me->getRowSet("currencies").get(1)->getInt("amount"); };
  game.run(1);
  EXPECT_FALSE(TutorialPlayer::CurrentlyPlaying);
  game.give("currencies", "1", {{"amount", 20}});
  game.await("DialogTapBlocker");
  // The start pays 3 on top of 20; the end pays 2 more, which makes 25.
  EXPECT_EQ(coins(), 23);
  readUntil([] { return !TutorialPlayer::CurrentlyPlaying; });
  EXPECT_EQ(coins(), 25);
  // With playOnlyOnce off, the server is not told that this one has been seen.
  EXPECT_EQ(game.backend.count("TutorialSeen"), 0);
}

// Bucket 2 maps shop to variant 2, which makes the name shop_v2. There is no such script, so
// Create logs an error and returns nothing, while club, which the bucket does not mention, loads
// as usual.
TEST_F(Tutorials, ATestBucketChoosesTheVariant) {
  arrive();
  TypeSelect::SetOverrides(
      Map{{"bucket_test_buckets", Map{{"2", Map{{"tutorial_variants", R"({"shop": 2})"}}}}}});
  game.give("personal", "", {{"bucket_id", 2}});
  EXPECT_TRUE(Tutorial::Create("club"));
  // Has to be announced before the call that logs it.
  game.expectError("Cannot locate tutorial/shop_v2");
  EXPECT_FALSE(Tutorial::Create("shop"));
}

// The kinds of step that none of our scripts uses yet.
TEST_F(Tutorials, RareStepsWaitForWhatTheyName) {
  arrive();
  game.give("currencies", "1", {{"amount", 0}});
  // The condition is itself JSON inside a string, so Json::Write puts it in quotes and escapes it.
  // Further down, Module Method stores its result under the key nav, and the first BringForward
  // fetches its target by that key; their order matters.
  auto script = play(R"([{"kind": "Ostrand ML Wait", "mlString": )" + Json::Write(Coins(10)) + R"(},
    {"kind": "Play SFX", "audioClipPath": "lock", "waitForCallback": true},
    {"kind": "Sleep", "duration": 1},
    {"kind": "Wait For Bool", "moduleName": "MainQueue", "memberType": "Property", "memberName": "completed"},
    {"kind": "Draginator", "moduleName": "MainQueue", "memberName": "completed",
     "steps": [{"pathString": "puzzleBadge"}, {"pathString": "missionBadge"}]},
    {"kind": "Module Method", "actionType": "Store", "className": "MainUserInterface", "memberName": "nav", "cacheKey": "nav"},
    {"kind": "BringForward", "steps": [{"referenceType": "Reference", "referenceKey": "nav", "dimBackground": true, "imageFlash": false}]},
    {"kind": "Dialog", "clearingMode": "Clear", "dialogs": ["Look"]},
    {"kind": "BringForward", "clearingMode": "Clear",
     "steps": [{"referenceType": "HasComponent", "targetString": "SharedMainNavigator", "dimBackground": true, "imageFlash": false}]},
    {"kind": "Play Tutorial", "targetTutorial": "shop"}])");
  game.run(1);
  // With no coins the first step holds. Ten coins, exactly the target, release it within two
  // frames.
  EXPECT_EQ(script->playingStep(), 0);
  game.give("currencies", "1", {{"amount", 10}});
  game.frame(2);
  EXPECT_EQ(script->playingStep(), 1);
  // waitForCallback keeps step 1 open until the sound reports back; only then does the Sleep
  // begin.
  game.await([&] { return script->playingStep() == 2; });
  script->pause();
  // Three times as long as the Sleep of 1, so only the pause can be what holds the script at step
  // 2.
  game.run(3);
  EXPECT_EQ(script->playingStep(), 2);
  script->unpause();
  game.await("DialogTapBlocker");
  EXPECT_FALSE(Scene::Find("tutorialGuideHand"));
  EXPECT_TRUE(game.played("lock"));
  readUntil([] { return Tutorial::Playing("shop") != nullptr; });
  readUntil([] { return !Tutorial::Playing("shop"); });
  // One is Look, the other two come from the shop script started by the last step.
  EXPECT_EQ(lines, 3);
  EXPECT_FALSE(Scene::First<TutorialBlock>());
}

// A tap on another button and a drag across the screen must leave the script at step 0. The tap on
// the target does two things: it moves the script on and still presses the button, which opens one
// dialog. The second Tapigator names no target, and the script has to get past it to its end all
// the same.
TEST_F(Tutorials, OnlyTheTapOnTheTargetGoesOn) {
  arrive();
  auto script = play(
      R"([{"kind": "Tapigator", "clearingMode": "Clear", "steps": [{"pathString": "buttonSettings"}]},
                         {"kind": "Tapigator", "arrowTemplate": ""}, {"kind": "Sleep", "duration": 0.05}])");
  game.run(1);
  game.tap(game.node("sharedPanelPlay/play").toScreen());
  Table(game).drag({900, 900}, {100, 900});
  EXPECT_EQ(script->playingStep(), 0);
  game.tap(game.node("buttonSettings").toScreen());
  game.run(1);
  EXPECT_EQ(MonoModal::OpenModals().size(), 1u);
  EXPECT_EQ(game.node("buttonSettings").scale().x, 1) << "it pulses no more";
  EXPECT_FALSE(script->isPlaying() || Scene::First<TutorialBlock>());
  EXPECT_EQ(game.backend.count("ErrorLog"), 1);
  EXPECT_EQ(game.backend.count("TutorialStep"), 1);
}

TEST_F(Tutorials, WhatIsSpokenOfStandsOutAndTheArrowLeadsThere) {
  arrive();
  auto script = play(
      R"([{"kind": "Tapigator", "steps": [{"pathString": "sharedPanelPlay/play", "dimBackground": true}]}])");
  game.run(0.9f);
  const Node& target = game.node("sharedPanelPlay/play");
  EXPECT_GT(target.scale().x, 1.02f) << "it pulses";
  EXPECT_TRUE(target.get<Canvas>()) << "above the veil";
  // Several veils may be there at once, some of them transparent. Each visible one must be drawn
  // before the target's canvas, and the darkest must reach 0.7.
  float darkest = 0;
  for (TutorialBlock* veil : Scene::All<TutorialBlock>()) {
    const float dark = veil->node().need<Image>().alpha();
    darkest = std::max(darkest, dark);
    EXPECT_TRUE(dark == 0 || veil->node().above<Canvas>()->before(*target.get<Canvas>()));
  }
  EXPECT_NEAR(darkest, 0.7f, 0.01f);
  Node& arrow = Scene::First<TutorialArrow>()->node();
  EXPECT_LT(distance(arrow.worldPosition(), target.toScreen()), 20);
  // If the template has a rotator, that is the part that turns; otherwise the arrow itself does.
  const Node& tip = arrow.find("rotator") ? *arrow.find("rotator") : arrow;
  const Vector ahead = tip.toWorld({0, 1, 0}) - tip.toWorld({0, 0, 0}),
               way = target.toScreen();  // from the lower left corner
  // Both directions have length 1, so a distance below 0.1 means that they differ by less than
  // about 6 degrees.
  EXPECT_LT(distance(ahead.normalised(), way.normalised()), 0.1f);

  ModalMessage::Make("Any dialog");
  game.run(0.5f);
  // The arrow is only faded out, not destroyed: the same node is asked again below, when it must
  // be back.
  EXPECT_EQ(game.alpha(arrow.name), 0) << "it has no business over a dialog";
  message();
  game.run(0.5f);
  EXPECT_EQ(game.alpha(arrow.name), 1);
}

TEST_F(Tutorials, TheOwlIsLockedUpFreedAndBringsAGift) {
  arrive();
  const auto story = SharedTutorialCutscene::Make();
  // The prefix keeps the searches below inside this cutscene.
  const std::string scene = story->node().name + "/";
  story->addLocks();
  game.run(2.3f);
  for (const char* lock : {"lock0", "lock1", "lock2"})
    EXPECT_TRUE(Scene::Find(scene + lock)) << lock;
  story->strikePose("ambervale", "ambervale_cheer");
  EXPECT_EQ(game.node(scene + "ambervale").need<Image>().sprite(), Sprite::Find("ambervale_cheer"));
  const Node& shackle = game.node(scene + "lock2/top");
  // Taken before the lock is removed, to compare with afterwards. The node is read once more after
  // 3.5 seconds, so it must still exist then.
  const float closed = shackle.angles().z;
  story->removeLock(2);
  game.run(3.5f);
  EXPECT_NE(shackle.angles().z, closed);

  // All three start in the same frame and must not get in each other's way.
  story->flyAround();
  story->happyBirthDay();
  story->dropInGift();
  game.run(1);
  EXPECT_TRUE(Scene::Find(scene + "confetti"));
  // Fatal on purpose: without a child, child(0) below would have nothing to return.
  ASSERT_EQ(game.node(scene + "gift").count(), 1u);
  EXPECT_EQ(game.node(scene + "gift").child(0)->scale().x, 1);
  for (const char* sound : {"lock", "sfxgiftBoxOpen", "sfxHappyBirthday"})
    EXPECT_TRUE(game.played(sound)) << sound;
}

TEST_F(Tutorials, ANewcomerIsToldThatHisNameWillNotDo) {
  arrive();
  SharedTutorialCutscene::Make()->saveName("Shit Happens");
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "profanities", message());
}

TEST_F(Tutorials, TheStoryTellsWhoSpeaksAndCallsThePlayerByHisName) {
  arrive();
  // Speaker 1 must appear as Ambervale and speaker 2 as Tessaly, and <NAME> must be replaced in
  // both.
  for (const std::string speaker : {"1", "2"}) {
    auto script = play(
        R"([{"kind": "Dialog", "dialogTemplate": "shared/sharedTutorialDialogAlt", "speaker": ")" +
        speaker + R"(", "dialogs": ["Hi, <NAME>!"]}])");
    game.await("DialogTapBlocker");
    const std::string seen = game.reads("sharedTutorialDialogAlt");
    EXPECT_NE(seen.find(speaker == "1" ? "Ambervale" : "Tessaly"), seen.npos) << seen;
    EXPECT_NE(seen.find("Hi, " + Game::Me->name() + "!"), seen.npos) << seen;
    // The first box has to be gone before the next round, or the await there would find its tap
    // blocker.
    script->forceKill();
    game.run(1);
  }
}

TEST_F(Tutorials, ALineEndsOnceEvenIfATapOrAnotherLineComesEarly) {
  arrive();
  auto box = SharedTutorialDialog::Make();
  // With a delay of 1, the tap at 0.8 comes early.
  box->node().below<Teletype>()->regularPlayDelay = 1;
  int ends = 0;
  box->play("1", "Hello there", ITutorialDialog::EndingMode::None, 0, [&] { ++ends; });
  // Comes while the first line is still running and must be ignored: its text may not show, and
  // its callback may not count.
  box->play("1", "Too soon", ITutorialDialog::EndingMode::None, 0, [&] { ++ends; });
  game.run(0.8f);
  game.tap("sharedTutorialDialog/container/sheet");
  // The first check comes right after the tap, before another frame, so the tap must have
  // completed the line at once. It then has to stay unchanged for 120 frames.
  for (int frame = 0; frame < 120; ++frame, game.frame())
    ASSERT_EQ(game.text("sharedTutorialDialog/container/text"), "Hello there");
  EXPECT_EQ(ends, 1);
  EXPECT_TRUE(game.played("sfxTutorialBox"));
}

TEST_F(Tutorials, AKillLeavesNothingAndNothingGoesOn) {
  arrive();
  // Each script is killed in a different situation. The first has switched AllowSubmit off and is
  // inside its Sleep of 1 at 0.9, so its Blocker is still to come.
  const char* const scripts[] = {
      R"([{"kind": "Set Static Variable", "className": "SharedPlayerUI", "variableName": "AllowSubmit", "value": false},
          {"kind": "Sleep", "duration": 1}, {"kind": "Blocker"}])",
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
    // Longer than what remains of that Sleep, so a step that wrongly went on would show itself
    // here.
    game.run(2);
    EXPECT_FALSE(Scene::First<TutorialBlock>() || Scene::First<TutorialClickListener>()) << steps;
    EXPECT_EQ(game.node("sharedPanelPlay/play").scale().x, 1);
    // Proves most for the first script, whose change to the static variable the kill has to undo.
    EXPECT_TRUE(*SharedPlayerUI::AllowSubmit);
  }
}

TEST_F(Tutorials, WhatAKilledOneRetainedIsNotTakenOver) {
  arrive();
  auto killed = play(R"([{"kind": "Dialog", "dialogs": []}, {"kind": "Event Conditional"}])");
  // No frame passes between play and kill. Whatever the first script had made by then must not
  // serve the second, whose dialog needs a box of its own that waits for a tap.
  killed->forceKill();
  play(R"([{"kind": "Dialog", "dialogs": ["Hi"]}])");
  game.await("DialogTapBlocker", 3);
  EXPECT_TRUE(Scene::Find("sharedTutorialDialog/container/pointy")) << "asks for a tap";
}

// A mistake in a script would lock every new player out.
TEST_F(Tutorials, EveryNameInAScriptMeansSomething) {
  game.start();
  // Goes through the directory, so a new script is checked without being listed here.
  for (const auto& file :
       std::filesystem::directory_iterator(Files::App() / "resources/tutorial")) {
    auto script = Tutorial::Create(file.path().stem());
    for (const Value& step : script->steps()) {
      // Adds the step's JSON to each failure below, which would otherwise not tell where the
      // mistake is.
      SCOPED_TRACE(Json::Write(step));
      // The step is built and dropped; what counts is that it can be built from its values.
      TutorialStep::Make(*script, step);
      // A label must belong to a step of the same script.
      for (const Value& label : step["targetTutorialSteps"].list())
        EXPECT_TRUE(std::ranges::any_of(
            script->steps(), [&](const Value& other) { return other["label"] == label; }));
      for (const char* key : {"dialogTemplate", "arrowTemplate"})
        EXPECT_TRUE(!step[key].isText() || Resources::Get<Template>(step[key].text()));
      if (step["audioClipPath"].isText()) {
        EXPECT_TRUE(
            Resources::Get<SoundClip>("sounds/" + std::string(step["audioClipPath"].text())));
      }
      // The second parameter is the sprite, as in strikePose("ambervale", "ambervale_cheer").
      if (step["methodName"] == "strikePose") {
        EXPECT_TRUE(Sprite::Find(step["parameters"].at(1).text()));
      }
      if (!step["className"].isText()) continue;
      const ClassInfo& info = ByName::classOf(step["className"].text());
      // Kinds with Component in their name act on an object; the others, such as Set Static
      // Variable, need a static member.
      const bool isStatic = step["kind"].text().find("Component") == std::string::npos;
      for (const char* key : {"methodName", "variableName", "memberName"}) {
        if (!step[key].isText()) continue;
        // methodName means a method. memberName does so only if memberType is Method; with
        // Property, say, it is looked up as a variable, like variableName.
        if (key == std::string("methodName") || step["memberType"] == "Method")
          EXPECT_EQ(ByName::method(info, step[key].text(), isStatic).name, step[key].text());
        else
          EXPECT_EQ(ByName::variable(info, step[key].text(), isStatic).name, step[key].text());
      }
    }
  }
}
}  // namespace
