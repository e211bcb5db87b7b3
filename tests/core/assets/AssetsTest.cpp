/*
 * Loads archives, voices and pictures over HTTP from a local server and checks what is fetched,
 * kept, shared or given up. Tests put answers into a map of pages, and the server counts the
 * requests for each path, so a count that stays the same proves that something was reused.
 * Requests are answered beside the test, which has to keep frames going until the results arrive.
 * Game time and the clock are set by hand where timeouts, end times or the age of files matter.
 */
#include <boost/asio/read_until.hpp>
#include <boost/asio/write.hpp>

#include <atomic>

#include "backend/wire/Archives.h"
#include "base/Files.h"
#include "base/Json.h"
#include "core/assets/FactoryHelpers.h"
#include "core/assets/ImageHelpers.h"
#include "core/dialogs/MonoModal.h"
#include "core/helpers/TextHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/rows/OstrandRow.h"
#include "data/tables/TypeSelect.h"
#include "engine/draw/Mesh.h"
#include "engine/draw/Sprite.h"
#include "engine/draw/Texture.h"
#include "engine/scene/Template.h"
#include "engine/ui/Image.h"
#include "presentation/sound/VoicePlayer.h"
#include "server/start/Config.h"
#include "support/LocalServer.h"
#include "support/Stage.h"

namespace {
void table(const char* name, const Value& rows) {
  TypeSelect::Register(std::make_shared<TypeTable>(name, rows));
}

// Two white pixels of four bytes each make the 8 bytes. The size of 2 by 1 is how later tests
// recognise this picture.
std::string picture() { return Texture::Pixels(2, 1, std::vector<uint8_t>(8, 255))->toPng(); }

// Writes one line of JSON index and then all contents back to back. Offsets count from the byte
// after the newline, because only contents are in the string when its size is taken: contents of
// 20 and 70 bytes get the offsets 0 and 20.
std::string archive(const std::vector<std::tuple<std::string, std::string, std::string>>& assets) {
  Map index;
  std::string bytes;
  for (const auto& [name, type, content] : assets) {
    index.set(name,
              Map{{"type", type}, {"at", int(bytes.size())}, {"length", int(content.size())}});
    bytes += content;
  }
  return Json::Write(index) + "\n" + bytes;
}

// A server on this machine with a page for each path; "" stays silent.
struct AssetsTest : testing::Test {
  Stage stage;
  std::mutex lock;
  std::map<std::string, std::string> pages;
  std::map<std::string, int> asked;
  int open = 0, mostOpen = 0;
  std::atomic<bool> slowOnesCome = false;
  // Declared last so that it is destroyed first, while the lock, the pages and the counters used
  // by its handler still exist.
  LocalServer server{[this](LocalServer::Socket& socket) {
    std::string request;
    boost::asio::read_until(socket, boost::asio::dynamic_buffer(request), "\r\n\r\n");
    // The path starts after the four characters of "GET " and ends at the next space.
    std::string path = request.substr(4, request.find(' ', 4) - 4),
                answer = "HTTP/1.1 404 Gone\r\n";
    {
      std::lock_guard guard(lock);
      ++asked[path];
      mostOpen = std::max(mostOpen, ++open);
      if (pages.contains(path))
        answer =
            "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(pages[path].size()) + "\r\n";
      answer += "Connection: close\r\n\r\n" + pages[path];
    }
    // Waits outside the lock, so other requests are answered meanwhile. The answer is already
    // built by then, and later changes to the pages do not touch it.
    if (path.ends_with("/slow")) waitUntil([this] { return slowOnesCome.load(); });
    // Keeps each request open for a moment, so that requests running side by side overlap and show
    // in the highest count.
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    {
      // The count goes down before the answer is sent. A client that starts its next request right
      // after this answer would otherwise be counted as one too many.
      std::lock_guard guard(lock);
      --open;
    }
    boost::asio::write(socket, boost::asio::buffer(answer));
  }};

  void SetUp() override { Config::Server = server.address("http", ""); }

  // Each check is preceded by a very short frame, so game time hardly moves while real time
  // passes. A wait that gives up marks the test as failed but lets it continue.
  void until(const std::function<bool()>& done) {
    EXPECT_TRUE(waitUntil([&] {
      stage.frame(1, 0.001f);
      return done();
    }));
  }
  // The name stands twice, and the 1 between matches the version in the table rows of these tests.
  std::string path(const std::string& name) {
    return "/assetBundles/" + std::string(Config::AppPackage) + "/" + name + "/1/Editor/" + name;
  }
};

TEST_F(AssetsTest, VoicesSpeakThePlayersLanguageOrEnglish) {
  table("languages", *Json::Read(R"({"1": {"id": 1, "code": "fr", "active": 1}})"));
  table("asset_bundles",
        *Json::Read(R"({"1": {"id": 1, "name": "lines_fr", "version": 1, "loading": "Bootstrap"},
      "2": {"id": 2, "name": "lines_en", "version": 1, "loading": "Bootstrap"}})"));
  const std::string line = *Resources::Read("sounds/sfxTap.ogg");
  // Each language has one word the other lacks, so "bye" can be heard by a French player only
  // through the English fallback.
  pages[path("lines_fr")] = archive({{"hello", "SoundClip", line}});
  pages[path("lines_en")] = archive({{"bye", "SoundClip", line}});
  bool done = false;
  AssetBundleLoader::LoadForBootstrap([&] { done = true; });
  until([&] { return done; });
  Node::Make("voices").add<VoicePlayer>();
  auto speaks = [&](const char* name, bool fallbackEnglish) {
    // A voice counts as spoken when the stage's list of sounds has grown during the call.
    const size_t before = stage.sounds().size();
    VoicePlayer::PlayLocalizedVoiceFromAssetBundle("lines", name, 1, 1, false, fallbackEnglish);
    return stage.sounds().size() > before;
  };
  EXPECT_TRUE(speaks("hello", false));
  EXPECT_FALSE(speaks("bye", false));
  EXPECT_TRUE(speaks("bye", true));
  VoicePlayer::SetMute(true);
  EXPECT_FALSE(speaks("hello", true));
}

TEST_F(AssetsTest, ArchivesLoadOneAfterTheOther) {
  table("asset_bundles",
        *Json::Read(R"({"1": {"id": 1, "name": "Lost", "version": 1, "loading": "Bootstrap"},
      "2": {"id": 2, "name": "season", "version": 1, "loading": "Bootstrap"},
      "3": {"id": 3, "name": "french", "version": 1, "loading": "Language", "lang": "fr"}})"));
  // "Lost" gets no page, so its download fails. The loader must still report its end and go on
  // with the next archive.
  pages[path("season")] =
      archive({{"panel", "Template", R"({"name": "panel"})"}, {"art_icon", "Sprite", picture()}});
  std::string said;
  AssetBundleLoader::OnBundleDownloadStarted->listen(nullptr,
                                                     [&](auto& name) { said += "+" + name; });
  AssetBundleLoader::OnBundleDownloadCompleted->listen(nullptr,
                                                       [&](auto& name) { said += "-" + name; });
  bool done = false;
  AssetBundleLoader::LoadForBootstrap([&] { done = true; });
  until([&] { return done; });
  // No download starts before the one before it has ended, and the row for a language is left out
  // of the bootstrap.
  EXPECT_EQ(said, "+Lost-Lost+season-season");

  // The archive is found in spite of the capital letter, and below "art/icon" finds the asset
  // stored as "art_icon".
  EXPECT_EQ(FactoryHelpers::create(R"(["Season", "panel"])")->name, "panel");
  auto icon = FactoryHelpers::create<Sprite>(R"(["season", "art/icon"])");
  EXPECT_EQ(icon->size, (Vector{2, 1}));
  // Asking twice gives the same sprite object, not a second copy.
  EXPECT_EQ(icon, FactoryHelpers::create<Sprite>(R"(["season", "art/icon"])"));
  stage.expectError("Cannot locate");
  EXPECT_FALSE(FactoryHelpers::create(R"(["Lost", "panel"])"));
  EXPECT_FALSE(FactoryHelpers::create(R"(["season"])"));

  // A language that did not come is tried again; one that did is not. Who asks meanwhile waits,
  // too.
  int told = 0;
  // All calls are made before the next frame, so they meet while the first one is still under way.
  // The counter is reset for the next round.
  auto load = [&](int calls) {
    for (int i = 0; i < calls; ++i) AssetBundleLoader::LoadForLanguage("fr", [&] { ++told; });
    until([&] { return told == calls; });
    told = 0;
  };
  // Both callers are told, although the page is missing, and they share one request.
  load(2);
  EXPECT_EQ(asked[path("french")], 1);
  pages[path("french")] = archive({});
  load(1);
  load(1);
  // The first load after the page appeared made the second request. The last one found the
  // language loaded, even though its archive is empty.
  EXPECT_EQ(asked[path("french")], 2);
}

TEST_F(AssetsTest, TheServerPacksItsFolders) {
  table("asset_bundles",
        Map{{"1", Map{{"id", 1}, {"name", "season"}, {"version", 1}, {"loading", "Bootstrap"}}}});
  // What the server packs is given straight to the loader, so the two must agree on the format.
  pages[path("season")] = *backend::Archives::Get(path("season"));
  bool done = false;
  AssetBundleLoader::LoadForBootstrap([&] { done = true; });
  until([&] { return done; });
  EXPECT_TRUE(AssetBundleLoader::LoadFromBundle<Template>("season", "modalNewYear"));
  // A path that climbs out with ".." gets nothing, just like a name without a folder.
  EXPECT_FALSE(backend::Archives::Get("/assetBundles/../tables"));
  EXPECT_FALSE(backend::Archives::Get("/assetBundles/nothing"));
}

TEST_F(AssetsTest, PlannedViewsShowOneAfterTheOther) {
  Scene::Load("Game");
  stage.frame();
  auto& data = OstrandAuthorityServer::Singleton();
  data.addDef("user", {{"users", List{}}, {"personal", List{}}});
  Game::Me = data.get<User>(5);
  Game::Me->personal()->set("abi_seen", 2);
  Clock::App().utc = 1000;
  auto view = [](int id, const char* name, int end, const char* excluded = "[]") {
    return Map{{"id", id},        {"placement", "main"},     {"start_time", 10},
               {"end_time", end}, {"unique_name", name},     {"max_invokes", 2},
               {"req_ml", "[]"},  {"anti_req_ml", excluded}, {"prefab", "modal/modalOldVersion"}};
  };
  const char* always =
      R"([{"type": "cell", "rowSet": "personal", "column": "abi_seen", "operator": ">=", "target": 1}])";
  // At time 1000 only "new" and "newer" remain. "seen" has used up its 2 invocations, "old" ended
  // at 900, and "excluded" is ruled out because 2 >= 1 holds. An end of 0 means no end.
  table("asset_bundle_invocations", Map{{"1", view(1, "seen", 0)},
                                        {"2", view(2, "old", 900)},
                                        {"3", view(3, "new", 0)},
                                        {"4", view(4, "excluded", 0, always)},
                                        {"5", view(5, "newer", 2000)}});
  bool done = false;
  AssetBundleLoader::Invocations("main", [&] { done = true; });
  for (int open = 0; open < 2; ++open) {
    // One view is open at a time, and the callback waits until the last one is closed.
    ASSERT_EQ(MonoModal::OpenModals().size(), 1u);
    EXPECT_FALSE(done);
    MonoModal::OpenModals()[0]->close();
    stage.frame();
  }
  EXPECT_TRUE(done);
}

TEST_F(AssetsTest, ArchivesStayInTheDataFolder) {
  pages["/one"] = archive({{"panel", "Template", "{}"}});
  // The index promises 99 bytes where only the 5 of "short" follow, so the whole archive is
  // refused.
  pages["/bad"] = R"({"x": {"type": "Template", "at": 0, "length": 99}})"
                  "\nshort";
  auto load = [&](const std::string& page, int version) {
    bool done = false;
    auto loaded = Archive::Load(Config::Address(page), version, [&] { done = true; });
    until([&] { return done; });
    return loaded->error();
  };
  EXPECT_EQ(load("one", 1), "");
  EXPECT_EQ(load("one", 1), "");
  // The second load of version 1 came from the data folder. A new version number is what brings
  // the next request.
  EXPECT_EQ(asked["/one"], 1);
  EXPECT_EQ(load("one", 2), "");
  EXPECT_EQ(asked["/one"], 2);
  EXPECT_EQ(load("bad", 1), "No archive");
}

TEST_F(AssetsTest, ASlowArchiveEndsItsDownloadOnce) {
  table("settings", Map{{"1", Map{{"id", 1}, {"name", "assetbundle_timeout"}, {"value", 30}}}});
  TypeTable rows("asset_bundles", *Json::Read(R"({"1": {"id": 1, "name": "slow", "version": 1}})"));
  int ended = 0, told = 0;
  AssetBundleLoader::OnBundleDownloadCompleted->listen(nullptr, [&](auto&) { ++ended; });
  // Success would add 100 and failure adds 1, so the final 1 means exactly one failure and no late
  // success.
  AssetBundleLoader::LoadAssetBundle(rows.row(1), [&](bool loaded) { told += loaded ? 100 : 1; });
  // The limit of 30 counts in game time: nothing has ended at 29, and the next 2 seconds go past
  // it.
  stage.run(29);
  EXPECT_EQ(ended, 0);
  stage.run(2);
  slowOnesCome = true;
  // Gives the late answer real time to arrive after the timeout, so the frames that follow would
  // show a second ending.
  std::this_thread::sleep_for(std::chrono::milliseconds(300));
  stage.frame(2);
  EXPECT_EQ(ended, 1);
  EXPECT_EQ(told, 1);
  EXPECT_EQ(stage.log(), std::vector<std::string>{"Asset archive slow: loadTimeout"});
}

TEST_F(AssetsTest, PicturesAreFetchedOnceAndFailAlone) {
  table("settings", Map{{"1", Map{{"id", 1}, {"name", "concurrent_image_loads"}, {"value", 2}}}});
  for (const char* name : {"/0", "/1", "/2", "/3"}) pages[name] = picture();
  std::vector<Ref<Image>> images;
  std::string order;
  // 75 rows share five addresses, 15 rows each. Address 4 has no page, and the rows of address 1
  // add one dot each, hence the 15 awaited below.
  for (int i = 0; i < 75; ++i) {
    images.push_back(Node::Make("row").add<Image>());
    ImageHelpers::SetImage(*images.back(), Config::Address(std::to_string(i % 5)), true,
                           [&, i] { order += i % 5 == 1 ? "." : ""; });
  }
  destroy(images[5]->node());  // its picture comes too late
  stage.frame();
  until([&] { return images[3]->sprite() && images[2]->sprite() && images[0]->sprite(); });
  until([&] { return order.size() == 15 && !stage.log().empty(); });
  // Starts at 6 because row 5 is destroyed. Only the rows of address 4 stay without a picture.
  for (int i = 6; i < 75; ++i) EXPECT_EQ(bool(images[size_t(i)]->sprite()), i % 5 != 4) << i;
  EXPECT_EQ(images[0]->sprite(), images[70]->sprite());
  // One request serves all rows of an address, and this holds for the failing one too.
  for (auto& [path, times] : asked) EXPECT_EQ(times, 1) << path;
  EXPECT_LE(mostOpen, 2);

  pages["/4"] = picture();  // the next request tries again
  bool came = false;
  ImageHelpers::SetImage(*images[4], Config::Address("4"), false, [&] { came = true; });
  until([&] { return came; });
  EXPECT_TRUE(images[4]->sprite());
  // Row 9 wanted the same address, but its request ended with the failure, so the later success
  // does not fill it.
  EXPECT_FALSE(images[9]->sprite());
}

TEST_F(AssetsTest, PicturesThatNobodyAsksForAnyMoreGo) {
  std::string large = Texture::Pixels(2048, 1024, std::vector<uint8_t>(2048 * 1024 * 4))->toPng();
  // Weak pointers let the test watch the sprites without keeping them alive.
  std::vector<std::weak_ptr<Sprite>> shown;
  auto& image = Node::Make("row").add<Image>();
  // Asking for 0 again after 7 makes 1 the one unused for longest. Picture 8 then pushes out 1,
  // while 0 and 2 stay.
  for (int i : {0, 1, 2, 3, 4, 5, 6, 7, 0, 8}) {
    std::string url = Config::Address(std::to_string(i));
    // The file lies where the loader looks for this address, and the clock is set to its writing
    // time, so it counts as fresh and no request is needed.
    auto file = Files::Data() / "imageCache" / TextHelpers::MD5(url);
    Files::Write(file, large);
    Clock::App().utc = Files::WrittenAt(file);
    RemoteImageLoader::LoadImage(&image, url, {}, true);
    shown.push_back(image.sprite());
  }
  EXPECT_FALSE(shown[0].expired());
  EXPECT_TRUE(shown[1].expired());
  EXPECT_FALSE(shown[2].expired());
}

TEST_F(AssetsTest, PicturesAskedForBeforeTheSettingsCome) {
  pages["/early"] = picture();
  int came = 0;
  auto ask = [&] { RemoteImageLoader::Preload(Config::Address("early"), [&] { ++came; }); };
  // This request is made while the settings table is still missing. It must not get lost, and the
  // second one joins it: two callbacks, one request.
  ask();
  stage.frame();
  table("settings", Map{{"1", Map{{"id", 1}, {"name", "concurrent_image_loads"}, {"value", 2}}}});
  ask();
  until([&] { return came == 2; });
  EXPECT_EQ(asked["/early"], 1);
}

TEST_F(AssetsTest, ALatePictureReplacesNothingNewer) {
  table("settings", Map{{"1", Map{{"id", 1}, {"name", "concurrent_image_loads"}, {"value", 2}}}});
  for (const char* name : {"/old/slow", "/new"}) pages[name] = picture();
  Ref<Image> remote = Node::Make("row").add<Image>(), local = Node::Make("row").add<Image>();
  int late = 0;
  // Both images first ask for the picture that is held back, and then each gets a newer one, from
  // the resources or from the server.
  for (const auto& image : {remote, local})
    ImageHelpers::SetImage(*image, Config::Address("old/slow"), false, [&] { ++late; });
  ImageHelpers::SetImage(*local, "icons/currency/coin");
  auto coin = local->sprite();
  ImageHelpers::SetImage(*remote, Config::Address("new"));
  until([&] { return bool(remote->sprite()); });
  auto newer = remote->sprite();
  slowOnesCome = true;
  // Both callbacks still run when the old picture arrives, but neither sprite changes.
  until([&] { return late == 2; });
  EXPECT_EQ(remote->sprite(), newer);
  EXPECT_EQ(local->sprite(), coin);
}

TEST_F(AssetsTest, OnlyPicturesBecomeMaterials) {
  Scene::Load("Game");
  stage.frame();
  pages["/there"] = picture();
  pages["/text"] = "no picture";
  int came = 0;
  for (const char* name : {"lost", "text", "there"})
    Game::Singleton->LoadImage(Config::Address(name), [&](const std::shared_ptr<Material>& made) {
      ++came;
      EXPECT_EQ(made->texture->width(), 2);
    });
  // The missing page and the page that is no picture each leave a line in the log and never reach
  // the callback.
  until([&] { return came && stage.log().size() >= 2; });
  EXPECT_EQ(came, 1);
}

TEST_F(AssetsTest, TheDiskKeepsPicturesForAWhile) {
  table("settings", Map{{"1", Map{{"id", 1}, {"name", "concurrent_image_loads"}, {"value", 2}}}});
  std::string url = Config::Address("kept");
  auto file = Files::Data() / "imageCache" / TextHelpers::MD5(url);
  Files::Write(file, picture());
  bool came = false;
  // 604800 seconds are seven days. A file of exactly this age is already too old, so the loader
  // turns to the server, which has no such page, and the failure is logged.
  Clock::App().utc = Files::WrittenAt(file) + 604800;
  RemoteImageLoader::Preload(
      url, [&] { came = true; }, true);
  EXPECT_FALSE(came);  // too old
  until([&] { return !stage.log().empty(); });
  Clock::App().utc = Files::WrittenAt(file) + 604799;
  RemoteImageLoader::Preload(
      url, [&] { came = true; }, true);
  // One second younger, the file is still good and the callback runs within the call, without a
  // frame. The failed request before does not stand in the way.
  EXPECT_TRUE(came);
}
}  // namespace
