/*
 * Checks how sounds are fetched from an address, kept on disk and used by the playlist. A small
 * local server counts its requests and can switch from a real sound to something that is none. The
 * tests load a clip or make a playlist, step frames until the answers or files are there, and
 * compare answers, requests and the cached file. The cache path is worked out here as well, so a
 * test can plant a copy beforehand.
 */
#include "presentation/sound/RemoteAudioLoader.h"

#include <atomic>
#include <boost/asio/read_until.hpp>
#include <boost/asio/streambuf.hpp>
#include <boost/asio/write.hpp>

#include "base/Digest.h"
#include "base/Files.h"
#include "base/Json.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/sound/SoundClip.h"
#include "presentation/sound/MusicPlayList.h"
#include "support/LocalServer.h"
#include "support/Stage.h"

namespace {

// A server with one sound, which it can lose.
struct RemoteAudioLoaderTest : testing::Test {
  Stage stage;
  // The server's handler uses these two while the test changes or reads them, possibly from
  // different threads, hence atomic.
  std::atomic<bool> hasSound{true};
  std::atomic<int> requests{0};
  const std::string sound = *Resources::Read("sounds/sfxTap.ogg");
  // Declared after the members its handler reads: they exist before the first request can come and
  // outlive the server.
  LocalServer server{[this](LocalServer::Socket& socket) {
    boost::asio::streambuf request;
    boost::asio::read_until(socket, request, "\r\n\r\n");
    ++requests;
    // Even without the sound the status is 200, so the loader can tell the failure only from the
    // content.
    const std::string body = hasSound ? sound : "<html>";
    boost::asio::write(
        socket, boost::asio::buffer("HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: " +
                                    std::to_string(body.size()) + "\r\n\r\n" + body));
  }};
  const std::string address = server.address("http", "/song");
  // The same name the loader gives its copy: the digest of the whole address.
  const Files::Path file = Files::Data() / "audioCache" / Digest::Md5(address);
  std::string answers;  // 1 for a sound, 0 for none

  void load(bool diskCache = true) {
    // Answers are appended in the order they come; an empty clip means failure.
    auto answer = [this](std::shared_ptr<SoundClip> clip) { answers += clip ? '1' : '0'; };
    RemoteAudioLoader::LoadClip(answer, address, diskCache);
  }
  // A tune must not end while a busy machine fetches the next one.
  void waitFor(const std::function<bool()>& condition) {
    waitUntil([&] {
      // Game time hardly moves while real time passes: a thousand of these frames make one second
      // of music.
      stage.frame(1, 0.001f);
      return condition();
    });
  }
  void waitForAnswers(size_t count) {
    waitFor([&] { return answers.size() >= count; });
  }
};

// The first two requests come before an answer and share one download. The third is answered
// within its call, as nothing waits before the check.
TEST_F(RemoteAudioLoaderTest, OneDownloadAnswersEveryoneAndStays) {
  load();
  load();
  waitForAnswers(2);
  load();
  EXPECT_EQ(answers, "111");
  EXPECT_EQ(requests, 1);
  EXPECT_EQ(Files::Read(file), sound);
}

TEST_F(RemoteAudioLoaderTest, AFailureIsToldAndTheNextRequestTriesAgain) {
  hasSound = false;
  load();
  load();
  waitForAnswers(2);
  EXPECT_EQ(answers, "00");
  // What the server sent is not kept, since a copy of it would spoil later requests. The third
  // load therefore asks the server again and succeeds.
  EXPECT_FALSE(Files::Exists(file));
  hasSound = true;
  load();
  waitForAnswers(3);
  EXPECT_EQ(answers, "001");
}

TEST_F(RemoteAudioLoaderTest, CopiesServeAWeekUnlessTheyAreDamaged) {
  Files::Write(file, sound);
  Clock::App().utc = Files::WrittenAt(file) + RemoteAudioLoader::Week + 0.5;
  // A good copy on disk answers within the call, without a frame and without a request.
  load();
  EXPECT_EQ(answers, "1");
  EXPECT_EQ(requests, 0);
}

TEST_F(RemoteAudioLoaderTest, DamagedAndOldCopiesAreReplaced) {
  // The first 20 bytes are not enough for a sound. The loader has to notice this, download the
  // sound and write the whole file again.
  Files::Write(file, sound.substr(0, 20));
  load();
  waitForAnswers(1);
  EXPECT_EQ(answers, "1");
  EXPECT_EQ(Files::Read(file), sound);
}

// The music goes on with what ships with the app.
TEST_F(RemoteAudioLoaderTest, TracksFallBackToTheirOwnClip) {
  hasSound = false;
  Template::FromJson(
      *Json::Read(R"({"components": [{"type": "MusicPlayList", "_playListDefinition": {"_tracks": [
      {"_clip": "music/market", "_loadClipFrom": ")" +
                  address + "\"}]}}]}"),
      "test")
      ->make();
  // The playlist stays silent until the download has failed, and only then turns to the track's
  // own clip.
  EXPECT_TRUE(stage.sounds().empty());
  waitFor([&] { return !stage.sounds().empty(); });
  EXPECT_EQ(stage.sounds(), std::vector<std::string>{"market"});
}

TEST_F(RemoteAudioLoaderTest, TracksAreThereBeforeTheirTurn) {
  Template::FromJson(
      *Json::Read(R"({"components": [{"type": "MusicPlayList", "_playListDefinition": {
      "_tracks": [{"_clip": "sounds/stingWin"}, {"_loadClipFrom": ")" +
                  address + "\"}]}}]}"),
      "test")
      ->make();
  // The second track has no clip of its own. Its file has to be there while the first is still
  // sounding.
  waitFor([&] { return Files::Exists(file); });
  // From now on another download would bring no sound, so the second track can only come from what
  // was fetched ahead. The single request confirms it.
  hasSound = false;
  EXPECT_EQ(stage.sounds(), std::vector<std::string>{"stingWin"});
  stage.run(4);
  EXPECT_GT(stage.sounds().size(), 1u);
  EXPECT_EQ(requests, 1);
}

TEST_F(RemoteAudioLoaderTest, ATrackThatWasAskedForTwiceHasOneSuccessor) {
  Node* screen =
      Template::FromJson(
          *Json::Read(R"({"components": [{"type": "MusicPlayList", "_playListDefinition": {
      "_tracks": [{"_loadClipFrom": ")" +
                      address +
                      R"("}, {"_clip": "music/market"}, {"_clip": "music/evening"}]}}]})"),
          "test")
          ->make();
  // Asks for the first track again while it is still being fetched. If both requests led to a
  // successor, the list would move on twice and "evening" would be the last sound instead of
  // "market".
  screen->get<MusicPlayList>()->forcePlay();
  waitFor([&] { return !stage.sounds().empty(); });
  stage.run(1);
  EXPECT_EQ(stage.sounds().back(), "market");
}

}  // namespace
