/*
 * Checks what outlasts a restart of the app: design tables, rows kept on the device, and rows
 * whose file cannot be written or is damaged; also how the language of a start is chosen and
 * changed. A Stage stands for one run of the app and takes canned replies, frames and expected
 * errors. The restart tests hold it in an optional so that restart() can replace it while carrying
 * the data folder over, and after that tables or rows must be loaded again before they are read.
 * The language tests keep a single Stage and register their tables directly.
 */
#include "base/Files.h"
#include "base/Json.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityDevice.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/authorities/OstrandWrite.h"
#include "data/tables/TypeDataLoader.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/LocalizationLoader.h"
#include "engine/system/Device.h"
#include "support/FakeServer.h"
#include "support/Stage.h"

namespace {
// Ends the app and begins it anew: it finds only what the data folder holds.
void restart(std::optional<Stage>& stage) {
  // Everything is read into memory before the old stage ends, under names relative to the data
  // folder, so the result does not depend on what a stage does to that folder when it ends or
  // begins.
  std::map<std::string, std::string> files;
  for (const auto& each : std::filesystem::recursive_directory_iterator(Files::Data()))
    if (each.is_regular_file())
      files[std::filesystem::relative(each, Files::Data()).string()] = *Files::Read(each.path());
  stage.reset();
  stage.emplace();
  // Written back before any loader runs, so that the next load() or begin() finds the files.
  for (const auto& [name, text] : files) Files::Write(Files::Data() / name, text);
}
int price(int id) { return TypeSelect::Select("shop", id)->getInt("price"); }
std::string file() { return Files::Read(Files::Data() / "typeData.json").value_or(""); }

class TypeDataTest : public testing::Test {
 public:
  TypeDataTest() {
    stage.emplace();
    load(*Json::Read(first));
  }
  // One start of the tables: the reply is set first, then the loader gets five frames and must
  // call back exactly once. An empty Value serves for a start that is offline.
  void load(Value answer) {
    stage->server().answer("TypesGetCachable", std::move(answer));
    int done = 0;
    TypeDataLoader loader([&] { ++done; });
    stage->frame(5);
    EXPECT_EQ(done, 1);
  }
  void startAgain(Value answer) {
    restart(stage);
    load(std::move(answer));
  }
  // "old" comes with data but without a hash, and the price 2.5 has a fraction that getInt() could
  // lose; later tests rely on both.
  static constexpr const char* first =
      R"({"code": 1, "hashes": {"shop": "s1", "tips": "t1"}, "ins": [
      {"0": "ObjDef", "object": "user", "rowSets": {"users": [], "scores": ["a", "b"]}},
      {"0": "TypeSet", "table": "shop", "data": {"2": {"id": 2, "price": 5}, "1": {"id": 1, "price": 2.5}}},
      {"0": "TypeSet", "table": "tips", "data": {"1": {"text": "Long words score more"}}},
      {"0": "TypeSet", "table": "old", "data": {"1": {}}}]})";
  std::optional<Stage> stage;
};

TEST_F(TypeDataTest, TheSecondStartTakesOnlyWhatChanged) {
  EXPECT_FALSE(stage->server().sent("TypesGetCachable").has("shop_hash"));
  EXPECT_TRUE(TypeSelect::Exists("old"));

  // Only the hash of "shop" differs, so only that table is sent. "tips" keeps t1 and must come
  // from the file, as must the definition of "scores", because this reply has no ObjDef.
  startAgain(*Json::Read(R"({"code": 1, "hashes": {"shop": "s2", "tips": "t1"}, "ins": [
      {"0": "TypeSet", "table": "shop", "data": {"2": {"price": 6}}}]})"));
  // The request carries s1, the hash stored by the first start; s2 arrives only with the reply.
  EXPECT_EQ(stage->server().sent("TypesGetCachable")["shop_hash"], "s1");
  EXPECT_EQ(stage->server().sent("TypesGetCachable")["tips_hash"], "t1");
  EXPECT_FALSE(TypeSelect::Exists("old"));  // the server no longer named it
  EXPECT_EQ(price(2), 6);
  EXPECT_EQ(TypeSelect::Select("tips", 1)->getString("text"), "Long words score more");
  EXPECT_EQ(OstrandAuthorityServer::Singleton().getKeys("user", "scores").size(), 2u);

  // Without a connection the file alone must do. A price of 6 rather than 5 shows that the second
  // reply had been stored.
  restart(stage);
  Device::Online = false;
  load({});
  EXPECT_EQ(price(2), 6);
}

TEST_F(TypeDataTest, ReadingChangesNothingInTheFile) {
  std::string before = file();
  startAgain(Map{{"code", 1}});
  TypeSelect::Select("shop", 1)->getInt("price");
  TypeSelect::Select("shop", 1)->getString("price");
  // Written with the hashes of the first reply, so that any difference in the file could come only
  // from the tables. Reading 2.5 as a number and as a text must not have altered it.
  TypeDataLoader::WriteFile({{"shop", "s1"}, {"tips", "t1"}});
  EXPECT_EQ(file(), before);
  EXPECT_NE(before.find("2.5"), before.npos);
}

TEST_F(TypeDataTest, AnUnusableReplyLosesNothing) {
  std::string before = file();
  // The first reply has neither hashes nor tables, the second has a list where the hashes should
  // be a map. The second round starts from the file that the first one left.
  for (Value reply : {Value(Map{{"code", 1}}), Value(Map{{"hashes", List()}})}) {
    startAgain(reply);
    EXPECT_EQ(file(), before);
    EXPECT_EQ(price(2), 5);
  }
}

TEST_F(TypeDataTest, ADamagedFileIsLoadedAgain) {
  // Sixty characters end in the middle of the JSON. The cut is made before restart(), which
  // carries the damaged file over.
  Files::Write(Files::Data() / "typeData.json", file().substr(0, 60));
  restart(stage);
  stage->expectError("The file of design tables is damaged");
  load(*Json::Read(first));
  // No hash may be sent for tables that could not be read, or the server would leave them out as
  // unchanged.
  EXPECT_FALSE(stage->server().sent("TypesGetCachable").has("shop_hash"));
  EXPECT_EQ(price(2), 5);
  EXPECT_TRUE(Json::Read(file()));

  stage->expectError("Type Data Has Already Been Loaded.  This should only ever be called once!");
  // A second loader in the same run reports an error but still calls back at once, without a
  // frame, so whoever waits for it goes on.
  bool done = false;
  TypeDataLoader again([&] { done = true; });
  EXPECT_TRUE(done);
}

TEST(DeviceRowsTest, AreKeptInFiles) {
  std::optional<Stage> stage(std::in_place);
  // Defines the row sets, signs in and returns the user. It is called anew after each restart.
  auto begin = [] {
    auto& device = OstrandAuthorityDevice::Singleton();
    device.addDef("user", Json::Read(R"({"users": [], "notes": ["id"]})")->map());
    device.authenticate({}, [](const Map& reply) { EXPECT_EQ(reply["userId"], "A1"); });
    return device.me();
  };
  auto notes = [] { return Files::Data() / OstrandWrite::FileName("user", "A1", "notes"); };
  auto me = begin();
  me->getRowSet("notes").create({{"text", "hello"}}, 1);
  me->getRowSet("notes").get(1)->update({{"text", "bye"}});
  // Changes are gathered before they are written: nothing is there after 119, but the file exists
  // after 121. Creating and updating the row count as one save, hence the sequence 1.
  stage->run(119);
  EXPECT_FALSE(Files::Exists(notes()));
  stage->run(2);
  EXPECT_TRUE(Files::Exists(notes()));
  EXPECT_EQ(me->getInt("cloud_save_sequence"), 1);

  me->getRowSet("notes").get(1)->set("text", "now");
  // Pausing writes at once, without the wait tested above.
  Ostrand::Paused();
  restart(stage);
  EXPECT_EQ(begin()->getRowSet("notes").get(1)->getString("text"), "now");

  OstrandRowSet* kept = &OstrandAuthorityDevice::Singleton().me()->getRowSet("notes");
  kept->create({{"text", "soon gone"}}, 2);
  // This first pause brings row 2 into the file, so the deletion has to take it out of there and
  // not just from memory.
  Ostrand::Paused();
  kept->delete_(*kept->get(2));
  Ostrand::Paused();
  restart(stage);
  EXPECT_FALSE(begin()->getRowSet("notes").get(2));

  // What could not be written is written the next time.
  auto text = [] { return OstrandAuthorityDevice::Singleton().me()->getRowSet("notes").get(1); };
  std::filesystem::remove(notes());
  // A folder that is not empty now has the file's name, so writing must fail. After it is removed,
  // a second pause without a new change has to write "later".
  std::filesystem::create_directories(notes() / "in the way");
  text()->set("text", "later");
  stage->expectError("Cannot write");
  Ostrand::Paused();
  std::filesystem::remove_all(notes());
  Ostrand::Paused();
  EXPECT_NE(Files::Read(notes()).value_or("").find("later"), std::string::npos);

  const std::string sound = *Files::Read(notes());
  for (size_t place : {sound.size() - 5, sound.find("later")}) {  // the second is JSON all the same
    std::string damaged = sound;
    // Flipping the lowest bit turns the l of "later" into m. "mater" still parses, so the damage
    // can be noticed only by more than reading the JSON.
    damaged[place] ^= 1;
    Files::Write(notes(), damaged);
    restart(stage);
    stage->expectError("Damaged rows are kept as");
    EXPECT_EQ(begin()->getRowSet("notes").count(), 0u);
    EXPECT_EQ(Files::Read(notes().string() + ".damaged"), damaged);
  }

  for (const char* name : {"../x", "a\\b", ""})
    EXPECT_THROW(OstrandWrite::FileName("user", "A1", name), std::runtime_error);
}

class LanguageTest : public testing::Test {
 public:
  LanguageTest() {
    auto& server = OstrandAuthorityServer::Singleton();
    server.addDef("user", {{"users", List()}});
    Game::Me = server.get<User>(1);
    // Language 4 with active 2 is a case of its own: a start takes it from the device, yet
    // ValidLanguage() refuses it. 1 is offered and 0 is not.
    add("languages",
        R"({"1": {"code": "en", "active": 1}, "2": {"code": "fr", "active": 1}, "3": {"code": "de", "active": 0},
                         "4": {"code": "pt", "active": 2}})");
    setting("localization", 1);
    // Answers like the server, with an update that puts the chosen language into the player's row.
    stage.server().answer("LangSet", [](const Map& fields) {
      return Map{
          {"code", 1},
          {"ins",
           List{Map{{"0", "update"},
                    {"meta",
                     Map{{"object", "user"}, {"object_id", 1}, {"row_set", "users"}, {"key", ""}}},
                    {"data", Map{{"lang", fields["lang"]}}}}}}};
    });
  }
  static void add(const char* name, const char* rows) {
    TypeSelect::Register(std::make_shared<TypeTable>(name, *Json::Read(rows)));
  }
  static void setting(const char* name, int value) {
    if (!TypeSelect::Exists("settings")) add("settings", "{}");
    TypeSelect::Append("settings", Map{{name, Map{{"name", name}, {"value", value}}}});
  }
  // The language after a start, and whether the server was told.
  std::string start(const char* saved, const char* device) {
    Game::Me->getRowSet("users").create({{"lang", saved}});
    Device::ChosenLanguage = device;
    // Forgets earlier requests, so that " told" speaks of this start alone.
    stage.server().forms.clear();
    int done = 0;
    LocalizationLoader load([&] { ++done; });
    stage.frame(5);
    EXPECT_EQ(done, 1);
    return LocalizationLoader::MyLanguageCode() + (stage.server().forms.empty() ? "" : " told");
  }
  Stage stage;
};

TEST_F(LanguageTest, IsChosenAtTheStart) {
  // A saved language that is offered wins over the device's, and the server need not hear of it.
  // Otherwise the device's language is taken, or English when the table lacks it, and the server
  // is told.
  EXPECT_EQ(start("fr", "English"), "fr");
  EXPECT_EQ(start("", "French"), "fr told");
  EXPECT_EQ(start("de", "Portuguese"), "pt told");  // German is not offered
  EXPECT_EQ(start("", "Greek"), "en told");
  // With the setting at 0 neither the device's language nor the server plays a part.
  setting("localization", 0);
  EXPECT_EQ(start("", "French"), "en");
}

TEST_F(LanguageTest, ChangesAndStays) {
  start("en", "English");
  std::vector<int> heard;
  auto subscription =
      LocalizationLoader::OnLanguageChanged->add([&](int id) { heard.push_back(id); });
  int done = 0;
  LocalizationLoader::ChangeLanguage(3, [&] { ++done; });
  // A refused change calls back at once, before any frame, and the listener never hears of it:
  // only 2 is in the list below.
  EXPECT_EQ(done, 1);  // not offered
  LocalizationLoader::ChangeLanguage(2, [&] { ++done; });
  stage.frame(5);
  EXPECT_EQ(done, 2);
  EXPECT_EQ(heard, std::vector{2});
  EXPECT_EQ(LocalizationLoader::MyLanguageCode(), "fr");
  EXPECT_FALSE(LocalizationLoader::ValidLanguage(4));
  EXPECT_FALSE(LocalizationLoader::ValidLanguage(9));
}
}  // namespace
