/*
 * Tests sound clips, a source that plays them, and the volumes and pitches of the mixer's groups.
 * Clips come mostly from WAV bytes generated here, so their exact length is known. No real time
 * passes: the tests hand seconds to the mixer, which moves playback and fades along.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "engine/scene/Node.h"
#include "engine/scene/Resources.h"
#include "engine/sound/Mixer.h"
#include "engine/sound/SoundSource.h"
#include "support/Stage.h"

// A tone as a WAV file.
static std::string tone(float seconds, int channels = 1) {
  const int rate = 8000, count = int(seconds * float(rate));
  std::string bytes;
  // Appends the lowest bytes of the value in the order they have in memory, which suits WAV only
  // on a little-endian machine.
  auto number = [&](uint32_t value, int size) {
    bytes.append(reinterpret_cast<const char*>(&value), size_t(size));
  };
  // Two bytes for each sample: one second in mono gives 8000 * 2 = 16000.
  uint32_t size = uint32_t(count * channels * 2);
  bytes += "RIFF";
  number(36 + size, 4);
  bytes += "WAVEfmt ";
  number(16, 4);
  number(1, 2);
  number(uint32_t(channels), 2);
  number(uint32_t(rate), 4);
  number(uint32_t(rate * channels * 2), 4);
  number(uint32_t(channels * 2), 2);
  number(16, 2);
  bytes += "data";
  number(size, 4);
  for (int i = 0; i < count * channels; ++i) {
    // Negative samples keep their 16-bit two's complement form, because the conversion wraps and
    // only the low two bytes are written.
    number(uint32_t(int(8000 * std::sin(440 * 2 * std::numbers::pi * i / channels / rate))), 2);
  }
  return bytes;
}

// The stage is declared before the source because members are initialised in that order, and
// making the node needs the stage.
struct SoundTest : testing::Test {
  Stage stage;
  SoundSource& source = Node::Make("source").add<SoundSource>();

  void SetUp() override { source.clip = SoundClip::FromBytes(tone(1)); }
};

TEST_F(SoundTest, ClipsAreKnownByTheirContent) {
  EXPECT_FLOAT_EQ(source.clip->length(), 1);
  EXPECT_TRUE(source.clip->preload);
  // A clip of one second is preloaded, one of eleven is not.
  EXPECT_FALSE(SoundClip::FromBytes(tone(11))->preload);
  EXPECT_FALSE(SoundClip::FromBytes("no sound"));
  EXPECT_FALSE(SoundClip::FromBytes(""));
  EXPECT_FALSE(SoundClip::FromBytes(tone(0)));
  EXPECT_FALSE(SoundClip::FromBytes(tone(1, 6)));
  EXPECT_FALSE(SoundClip::FromFile("/no/such/file"));
  const std::string music = Resources::Read("music/evening.ogg").value();
  EXPECT_FALSE(SoundClip::FromBytes(music.substr(0, music.size() / 2))) << "it was cut off";
}

TEST_F(SoundTest, WithoutADeviceTheClockPlays) {
  EXPECT_FALSE(source.playing());
  source.play();
  Mixer::Frame(0.9f);
  EXPECT_TRUE(source.playing());
  // Had it gone on instead of restarting, the clip of one second would be over after 1.8.
  // Restarted, it ends between 0.9 and 1.1.
  source.play();  // from the beginning
  Mixer::Frame(0.9f);
  EXPECT_TRUE(source.playing());
  Mixer::Frame(0.2f);
  EXPECT_FALSE(source.playing());

  source.pitch = 2;
  source.play();
  // At double pitch the second of sound lasts 0.5.
  Mixer::Frame(0.55f);
  EXPECT_FALSE(source.playing());

  source.loops = true;
  source.play();
  Mixer::Frame(100);
  EXPECT_TRUE(source.playing());
  source.stop();
  EXPECT_FALSE(source.playing());
  source.clip = nullptr;
  source.play();
  EXPECT_FALSE(source.playing());
}

// There is nothing to compare: the mixer just has to get through a frame after its playing source
// was destroyed.
TEST_F(SoundTest, ASourceMayGoWhileItPlays) {
  source.play();
  destroy(source.node());
  stage.frame(2);
  Mixer::Frame(0.1f);
}

TEST_F(SoundTest, MixerTurnsGroupsDown) {
  using enum SoundGroup;
  // The value says how far to turn down, so 1 silences and 0 gives full volume. It governs two
  // groups at once.
  Mixer::Set("SFXVolume", 1);
  EXPECT_EQ(Mixer::Volume(Effects), 0);
  EXPECT_EQ(Mixer::Volume(Priority), 0);
  EXPECT_EQ(Mixer::Volume(Music), 1);
  Mixer::Set("SFXVolume", 0);
  EXPECT_EQ(Mixer::Volume(Effects), 1);
  Mixer::Set("MusicPitch", 1.5f);
  EXPECT_EQ(Mixer::Pitch(Music), 1.5f);
  EXPECT_EQ(Mixer::Pitch(Effects), 1);
}

TEST_F(SoundTest, TheMusicStepsBackUnderWhatSpeaks) {
  using enum SoundGroup;
  source.group = Voices;
  source.play();
  Mixer::Frame(0.2f);
  EXPECT_LT(Mixer::Volume(Music), 0.5f);
  EXPECT_EQ(Mixer::Volume(Effects), 1);
  source.stop();
  Mixer::Frame(0.2f);
  EXPECT_LT(Mixer::Volume(Music), 0.6f) << "it returns slowly";
  Mixer::Frame(2);
  EXPECT_EQ(Mixer::Volume(Music), 1);
}

TEST_F(SoundTest, SnapshotsFade) {
  using enum SoundGroup;
  Mixer::MoveTo("TransitionMusicOff", 2);
  Mixer::Frame(0.5f);
  // A quarter of the two seconds has passed, so 1 has sunk to 0.75. The way back starts there, and
  // half of it leads to 0.875.
  EXPECT_FLOAT_EQ(Mixer::Volume(Music), 0.75f);
  Mixer::MoveTo("TransitionMusicOn", 1);  // from where it is
  Mixer::Frame(0.5f);
  EXPECT_FLOAT_EQ(Mixer::Volume(Music), 0.875f);
  for (float seconds : {10.0f, 0.0f, -1e-7f}) {  // a clock may be read a little wrong
    Mixer::Frame(seconds);
    EXPECT_EQ(Mixer::Volume(Music), 1);
  }

  // With a duration of zero the change holds at once, without a frame of the mixer.
  Mixer::MoveTo("VoicesCalled", 0);
  EXPECT_EQ(Mixer::Volume(Music), 0.25f);
  EXPECT_EQ(Mixer::Volume(Effects), 0.25f);
  EXPECT_EQ(Mixer::Volume(Voices), 1);
  Mixer::MoveTo("TransitionMusicOff", 0);
  Mixer::MoveTo("Base", 0);
  // "Base" lifts what "VoicesCalled" lowered but leaves the music off, since the music's own
  // transition is kept apart.
  EXPECT_EQ(Mixer::Volume(Music), 0);
  EXPECT_EQ(Mixer::Volume(Priority), 1);
}
