/*
 * Speaks to the server as the game does. Both signIn and send go through post, which adds the
 * session's token and signs the form; the token that signIn finds in its reply serves the forms
 * after it. The rest sets up the data a test runs on, bans a user and finds a row in a reply.
 */
#include "support/Client.h"

#include "backend/World.h"
#include "backend/gate/Gate.h"
#include "base/Clock.h"
#include "base/Digest.h"
#include "base/Files.h"
#include "base/Global.h"
#include "base/Json.h"

Client::Post Client::To(backend::Gate& gate) {
  return [&gate](const std::string& path, const Map& fields) {
    return Json::ReadOrNone(path == "/index.php" ? gate.command({fields, ""})
                                                 : gate.signIn({fields, ""}));
  };
}

Map Client::signIn(const std::string& device, const std::string& proof) {
  Map identity{{"isLoggedIn", 1}, {"userId", device}, {"authKey", proof.empty() ? device : proof}};
  Map credentials{{"Apple", Map{{"isLoggedIn", 0}}}, {"DeviceID", std::move(identity)}};
  Map reply =
      post("/authPE.php", {{"c", ""}, {"payload", Digest::Base64(Json::Write(credentials))}});
  token = reply["auth"].text();
  // Without a userId in the reply, user becomes 0.
  user = reply["userId"].toLong().value_or(0);
  return reply;
}

Map Client::send(const std::string& command, Map fields) {
  fields.set("c", command);
  return post("/index.php", std::move(fields));
}

Map Client::post(const std::string& path, Map fields) {
  for (auto [name, value] : Map{{"auth", token}, {"v", "1.1"}, {"b", "3"}, {"_t", "1700000000"}})
    fields.set(name, value);
  // Comes last, because the signature covers the fields set above.
  fields.set("sig", _keys.signature(fields));
  return _post(path, fields).map();
}

static std::filesystem::path makeFolder() {
  // mkdtemp replaces the six X in place, so it needs a string that can be written to.
  std::string name = Files::Temp() / "pellorin-XXXXXX";
  return mkdtemp(name.data());
}

DataFolder::DataFolder() : path(makeFolder()) {
  GlobalState::ResetAll();
  // The same moment as _t in the forms that Client posts.
  Clock::App().utc = 1700000000;
  Files::UseData(path);
}

DataFolder::~DataFolder() {
  GlobalState::ResetAll();
  Files::Remove(path);
}

void ban(const backend::World& world, int64_t user, int64_t until) {
  backend::Database(world.database.file())
      .run(
          R"(UPDATE rows SET columns = json_set(columns, '$.banned_until', ?, '$.ban_reason', 'Insults')
             WHERE object = 'user' AND rowSet = 'personal' AND id = ?)",
          {until, user});
}

Value toldRow(const Map& reply, int64_t user, std::string_view set, std::string_view key) {
  Value columns;
  // The search does not stop at a match, so of several instructions for one row the last counts.
  for (const Value& instruction : reply["ins"].list()) {
    const Value& meta = instruction["meta"];
    if (meta["object_id"].toLong() == user && meta["row_set"] == set && meta["key"] == key)
      columns = instruction["data"];
  }
  return columns;
}
