/*
 * Plays effects, voices and music on a Stage and checks what comes of it: the names in
 * stage.sounds(), in the order the sounds began, the mixer's volumes and the callbacks. Sounds are
 * asked for directly, through node templates or through screens with a play list, and
 * stage.frame() and stage.run() then carry time forward. A fixture is made anew for each test, so
 * no test hears the sounds of another. The music tests share the fixture of the effects, because
 * jingles and music act on each other.
 */
#include "base/Files.h"
#include "base/Json.h"
#include "core/root/Game.h"
#include "engine/names/Class.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/sound/SoundSource.h"
#include "engine/system/LocalStore.h"
#include "engine/ui/Button.h"
#include "engine/ui/Toggle.h"
#include "presentation/sound/MusicPlayer.h"
#include "presentation/sound/SoundPlayer.h"
#include "presentation/sound/VoicePlayer.h"
#include "support/Stage.h"

namespace {

using Names = std::vector<std::string>;

// Builds live nodes from a template written in the test, without a file among the resources.
Node& make(const std::string& json) {
  return *Template::FromJson(*Json::Read(json), "test")->make();
}

struct SoundsTest : testing::Test {
  Stage stage;

  static float length(const char* sound) { return Resources::Get<SoundClip>(sound)->length(); }
};

TEST_F(SoundsTest, OnlyForcedSoundsAndJinglesExceedThePool) {
  // The three frames between the calls keep them from being merged as sounds of one moment, so
  // that the twenty-first is refused for want of room and for no other reason.
  for (int i = 0; i < 21; ++i) {
    SoundPlayer::PlaySound("sfxHappyBirthday");
    stage.frame(3);
  }
  EXPECT_EQ(stage.sounds().size(), 20u);
  // The last argument forces the sound through a full pool. The jingle below gets through without
  // it.
  SoundPlayer::PlaySound("sfxTap", 1, 1, true);
  EXPECT_EQ(stage.sounds().back(), "sfxTap");
  SoundPlayer::PlaySound("stingWin");
  EXPECT_EQ(stage.sounds().back(), "stingWin");
  // The wait is reckoned from the last one that began, so all the earlier ones have ended too.
  stage.run(length("sounds/sfxHappyBirthday") + 0.1f);
  SoundPlayer::PlaySound("sfxToggle");  // they are free again
  EXPECT_EQ(stage.sounds().back(), "sfxToggle");
}

TEST_F(SoundsTest, OneThatWouldBeginTwiceAtOnceIsPlayedOnce) {
  int done = 0;
  // Both calls come in the same frame and share one source, which ends up with the 0.8 of the
  // second call. Neither callback is lost by that, so done reaches 2.
  for (float volume : {0.5f, 0.8f})
    SoundPlayer::PlaySound("sfxBurst", volume, 1, false, [&] { ++done; });
  SoundPlayer::PlaySound("sfxTap");
  EXPECT_EQ(stage.sounds(), (Names{"sfxBurst", "sfxTap"}));
  EXPECT_EQ(Scene::First<SoundSource>()->volume, 0.8f);
  // A few frames later the same name counts as a new sound and gets its own entry, the third.
  stage.frame(3);
  SoundPlayer::PlaySound("sfxBurst");
  EXPECT_EQ(stage.sounds().size(), 3u);
  stage.run(length("sounds/sfxBurst"));
  EXPECT_EQ(done, 2);
}

TEST_F(SoundsTest, WhatComesOftenVariesALittle) {
  std::vector<float> pitches;
  // Notes the pitch of every source as it begins. The subscription has to be kept in a variable to
  // last through the test.
  auto hearing =
      SoundSource::Played->add([&](SoundSource& source) { pitches.push_back(source.pitch); });
  for (int i = 0; i < 20; ++i) {
    SoundPlayer::PlaySound("sfxTilePickup");
    stage.frame(3);
  }
  const auto [lowest, highest] = std::ranges::minmax(pitches);
  EXPECT_GE(lowest, 0.95f);
  EXPECT_LE(highest, 1.05f);
  // Twenty pitches within 0.95 and 1.05 should spread over more than a quarter of that range. A
  // pitch that stayed the same would pass the two limits above, but not this one.
  EXPECT_GT(highest - lowest, 0.025f);
  SoundPlayer::PlaySound("sfxTap");
  EXPECT_EQ(pitches.back(), 1);
  // A pitch that the caller chooses is kept exactly, or a scale would sound out of tune.
  SoundPlayer::PlaySound("sfxTilePickup", 1, 1.5f);  // a note of a scale
  EXPECT_EQ(pitches.back(), 1.5f);
}

TEST_F(SoundsTest, CallBackAfterTheirTime) {
  // The local name hides the fixture's function, hence the full name on the right.
  const float length = SoundsTest::length("sounds/stingWin");
  int done = 0;
  SoundPlayer::PlaySound("stingWin", 1, 2, false, [&] { ++done; });
  // At pitch 2 the jingle takes half its length. The two runs end 0.1 seconds before and 0.1
  // seconds after that moment.
  stage.run(length / 2 - 0.1f);
  EXPECT_EQ(done, 0);
  stage.run(0.2f);
  EXPECT_EQ(done, 1);
}

TEST_F(SoundsTest, MutedOnesAreDropped) {
  int done = 0;
  SoundPlayer::SetMute(true);
  SoundPlayer::PlaySound("sfxTap", 1, 1, false, [&] { ++done; });
  // Whoever waits for the callback of a muted sound waits in vain: it is dropped with the sound
  // and isn't made up for after the mute ends.
  stage.run(1);
  EXPECT_EQ(stage.sounds(), Names());
  EXPECT_EQ(done, 0);
  EXPECT_EQ(LocalStore::Int("soundMute"), 1);
  SoundPlayer::SetMute(false);
  SoundPlayer::PlaySound("sfxTap");
  EXPECT_EQ(stage.sounds(), Names{"sfxTap"});
}

TEST_F(SoundsTest, MissingOnesAreLoggedEachTime) {
  // Both calls fall into one frame, and still the failure is neither merged nor remembered.
  for (int i = 0; i < 2; ++i) SoundPlayer::PlaySound("sfxNone");
  stage.frame();
  EXPECT_EQ(std::ranges::count(stage.log(), "Could not load the sound effect: sounds/sfxNone"), 2);
}

TEST_F(SoundsTest, TheFirstPlayerOutlivesItsScene) {
  stage.expectError("NO CONTEXTS");
  stage.frame();
  auto* first = SoundPlayer::Singleton.get().get();
  // Loading the scene twice shows that the player survives and that no second one stays beside it.
  for (int i = 0; i < 2; ++i) {
    Scene::Load("Game");
    stage.frame(3);
    EXPECT_EQ(SoundPlayer::Singleton.get(), first);
    EXPECT_EQ(Scene::All<SoundPlayer>().size(), 1u);
  }
  destroy(first->node());
  // The node is gone after this frame. From then on a call throws and doesn't make a new player.
  stage.frame();
  EXPECT_THROW(SoundPlayer::PlaySound("sfxTap"), std::runtime_error);
}

TEST_F(SoundsTest, TemplatesGiveThemToButtonsAndViews) {
  Node& node = make(
      R"({"name": "shop", "rect": {}, "components": [{"type": "Button"}, {"type": "SoundComponent",
      "_onStart": {"_clips": ["sounds/sfxSwoosh"], "_volumes": [0.3]},
      "_onClick": {"_clips": ["sounds/sfxTap"], "_volumes": [1]},
      "_onDestroy": {"_clips": ["sounds/sfxBurst"], "_volumes": [1], "_required": false}}]})");
  stage.frame(2);
  EXPECT_EQ(stage.sounds(), Names{"sfxSwoosh"});
  node.send("OnClick");
  EXPECT_EQ(stage.sounds().back(), "sfxTap");
  // The sound of _onDestroy isn't heard here: the count stays at the two from the start and the
  // click.
  destroy(node);
  stage.frame();
  EXPECT_EQ(stage.sounds().size(), 2u);
  Node& toggle = make(R"({"rect": {}, "components": [{"type": "Toggle"}, {"type": "SoundComponent",
      "_onClick": {"_clips": ["sounds/sfxToggle"], "_volumes": [1]}}]})");
  stage.frame(2);
  // Set by code and not by a finger, the toggle still gives the sound of _onClick.
  toggle.get<Toggle>()->setOn(true);
  EXPECT_EQ(stage.sounds().back(), "sfxToggle");
}

TEST_F(SoundsTest, ATapIsHeardUnlessItDoesSomethingLouder) {
  auto button = [&](const char* name, float y, std::function<void()> tapped) {
    Node& node = make(
        R"({"rect": {"size": [100, 100]}, "components": [{"type": "Image", "touchable": true}, {"type": "Button"}]})");
    node.name = name;
    node.setParent(&stage.canvas());
    node.setAnchored({0, y});
    // Without a listener the button counts as doing nothing, and a tap on it stays silent.
    if (tapped) node.get<Button>()->clicked.listen(nullptr, tapped);
  };
  // The buttons are 100 high and 200 apart, so a tap on one can't reach its neighbour. The quiet
  // one does something without a sound and gets sfxTapLow, while the loud one is heard with its
  // own sound alone.
  button("quiet", 0, [] {});
  button("loud", 200, [] { SoundPlayer::PlaySound("sfxBurst"); });
  button("dead", 400, {});
  for (const char* name : {"quiet", "loud", "dead"}) {
    stage.tap(name);
    stage.run(0.1f);
  }
  EXPECT_EQ(stage.sounds(), (Names{"sfxTapLow", "sfxBurst"}));
}

TEST_F(SoundsTest, VoicesLowerTheRest) {
  Node::Make("voices").add<VoicePlayer>();
  // The 0.5 asked for shows as 0.25 in the mixer, and the voices themselves keep their full
  // volume. By 3.6 seconds the effects are back at 1.
  VoicePlayer::DuckAudioForDuration(3, 0.5f);
  stage.run(1);
  EXPECT_EQ(Mixer::Volume(SoundGroup::Effects), 0.25f);
  EXPECT_EQ(Mixer::Volume(SoundGroup::Voices), 1);
  stage.run(2.6f);
  EXPECT_EQ(Mixer::Volume(SoundGroup::Effects), 1);
}

struct MusicTest : SoundsTest {
  // A screen with that music comes.
  static void enter(const std::string& playList,
                    const std::string& rule = "PlayIfOtherPlaylistPlaying") {
    // The play list goes in as raw JSON: a name has to bring its own quotes, and a list written
    // out is an object with _tracks. The rule gets its quotes here.
    make(R"({"components": [{"type": "MusicPlayList", "_onContextStart": ")" + rule +
         R"(", "_playListDefinition": )" + playList + "}]}");
  }
  static float volume() { return Mixer::Volume(SoundGroup::Music); }
};

TEST_F(MusicTest, FadesFromOneScreenToTheNext) {
  enter("\"music/playlistWelcome\"");
  EXPECT_EQ(stage.sounds(), Names{"welcome"});
  EXPECT_EQ(volume(), 1);
  // The same list again doesn't start anew, and the milder rule gives way to what is playing, so
  // five seconds later there is still one entry.
  enter("\"music/playlistWelcome\"");
  enter("\"music/playlistClub\"", "PlayIfNothingElsePlaying");
  stage.run(5);
  EXPECT_EQ(stage.sounds(), Names{"welcome"});
  enter("\"music/playlistClub\"");
  // The old tune fades out for two seconds and the new one fades in for two: half volume after one
  // second, the change just after two, half again after three and full after four.
  stage.run(1);
  EXPECT_NEAR(volume(), 0.5f, 0.02f);
  EXPECT_EQ(stage.sounds(), Names{"welcome"});
  stage.run(1.1f);
  EXPECT_EQ(stage.sounds(), (Names{"welcome", "market"}));
  stage.run(1);
  EXPECT_NEAR(volume(), 0.5f, 0.1f);
  stage.run(1);
  EXPECT_EQ(volume(), 1);
}

TEST_F(MusicTest, OfAScreenThatIsLeftAtOnceNeverBegins) {
  enter("\"music/playlistWelcome\"");
  enter("\"music/playlistMain\"");
  stage.run(1);
  enter("\"music/playlistClub\"");
  // The two seconds count from the latest wish. The club was asked for one second after the main
  // list, so at 2.9 seconds nothing new has begun, and at 3.1 it is the club's tune. The main list
  // is skipped.
  stage.run(1.9f);
  EXPECT_EQ(stage.sounds(), Names{"welcome"});
  stage.run(0.2f);
  EXPECT_EQ(stage.sounds(), (Names{"welcome", "market"}));
}

TEST_F(MusicTest, StepsBackUnderAJingle) {
  enter("\"music/playlistWelcome\"");
  SoundPlayer::PlaySound("sfxBurst");
  stage.run(0.2f);
  EXPECT_EQ(volume(), 1);
  SoundPlayer::PlaySound("stingWin");
  // The music is below half within 0.2 seconds of the jingle, which the plain effect before it
  // didn't cause, and has recovered a second after its end.
  stage.run(0.2f);
  EXPECT_LT(volume(), 0.5f);
  stage.run(length("sounds/stingWin") + 1);
  EXPECT_EQ(volume(), 1);
}

TEST_F(MusicTest, StaysMutedAfterARestart) {
  enter("\"music/playlistMain\"");
  MusicPlayer::SetMute(true);
  EXPECT_FALSE(MusicPlayer::IsPlaying());
  LocalStore::Save();
  App::End();
  // Copied before the reset and given back after it, so that the second start finds the store that
  // the first one saved.
  const Files::Path data = Files::Data();
  GlobalState::ResetAll();
  Files::UseData(data);

  Resources::Get<Template>("shared/musicPlayer")->make();
  enter("\"music/playlistMain\"");
  EXPECT_TRUE(MusicPlayer::Mute());
  stage.run(3);
  EXPECT_FALSE(MusicPlayer::IsPlaying());
  // The screen's wish was kept while muted, so the music begins without another screen coming.
  MusicPlayer::SetMute(false);
  EXPECT_TRUE(MusicPlayer::IsPlaying());
  EXPECT_EQ(volume(), 1);
}

TEST_F(MusicTest, ComesBackAsTheScreenWantsIt) {
  Node& game = make(R"({"components": [{"type": "Game", "_initialContext": "lobby", "_contexts": [
      {"name": "lobby", "components": [{"type": "MusicPlayList", "_playListDefinition": "music/playlistMain"}]},
      {"name": "quiet", "components": [{"type": "MusicPlayList", "_onContextStart": "NoMusic"}]}]}]})");
  stage.frame();
  EXPECT_EQ(stage.sounds(), Names{"evening"});
  Game& contexts = *game.get<Game>();
  contexts.toContext("quiet");
  stage.run(3);
  EXPECT_TRUE(MusicPlayer::IsPlaying());  // to its end
  // Muting ends the tune that was only playing out. As this screen wants no music, nothing comes
  // back after it.
  MusicPlayer::SetMute(true);
  MusicPlayer::SetMute(false);
  EXPECT_FALSE(MusicPlayer::IsPlaying());
  MusicPlayer::SetMute(true);
  // The lobby's wish arrives while muted. It takes effect when the mute ends, which gives the
  // second "evening".
  contexts.toContext("lobby");
  stage.run(3);
  EXPECT_FALSE(MusicPlayer::IsPlaying());
  MusicPlayer::SetMute(false);
  EXPECT_EQ(stage.sounds(), (Names{"evening", "evening"}));
}

TEST_F(MusicTest, NoTuneOfAShuffledListFollowsItself) {
  enter(
      R"({"_shuffle": true, "_tracks": [{"_clip": "sounds/stingWin"}, {"_clip": "sounds/stingDraw"}, {"_clip": "sounds/stingLose"}]})");
  stage.run(100);
  const Names& heard = stage.sounds();
  EXPECT_GT(heard.size(), 20u);
  // No two neighbours are equal. More than twenty starts of three jingles leave a plain random
  // choice little chance to pass.
  EXPECT_EQ(std::ranges::adjacent_find(heard), heard.end());
}

TEST_F(MusicTest, TracksFollowEachOtherByTheirPitch) {
  const float length = SoundsTest::length("sounds/stingWin");
  enter(
      R"({"_tracks": [{"_clip": "sounds/stingWin", "_pitchPercent": 1.2}, {"_clip": "sounds/stingLose"}]})");
  EXPECT_FLOAT_EQ(Mixer::Get("MusicPitch"), 1.2f);
  // The second track comes within 0.1 seconds of 0.8 times the clip's length, well before the full
  // length would have passed.
  stage.run(length * 0.8f - 0.1f);
  EXPECT_EQ(stage.sounds(), Names{"stingWin"});
  stage.run(0.2f);
  EXPECT_EQ(stage.sounds(), (Names{"stingWin", "stingLose"}));
  // After the last track the list begins again with its first.
  stage.run(SoundsTest::length("sounds/stingLose"));
  EXPECT_EQ(stage.sounds().back(), "stingWin");
}

}  // namespace
