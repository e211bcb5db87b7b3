// Other players: their cards, who is there, and finding them.
#include "backend/Commands.h"
#include "backend/Tournament.h"

namespace backend {
namespace {
bool showCard(Call& call, int64_t user) {
  if (!call.rows.row(player(user), "users").exists()) return false;
  for (auto set : {"users", "stats", "trophies", "letter_tiles", "currencies"}) {
    call.rows.showAll(player(user), set);
  }
  return true;
}

int getPlayerCard(Call& call) {
  int64_t user = call["userId"].toLong().value_or(0);
  if (call.whole("isFacebook")) {
    auto found = call.world.database.run("SELECT user FROM accounts WHERE platform = 'Facebook' AND foreignId = ?",
                                         {call["userId"]});
    user = found.empty() ? 0 : *found[0][0].toLong();
  }
  call.reply.set("userid", user);
  if (Map standing = Tournament::CardOf(call, user); !standing.empty()) call.reply.set("event", standing);
  return showCard(call, user) ? Done : Refused;
}

// The default row of a player or a club.
int fetchObject(Call& call) {
  std::string type = call.text("type");
  if (!call.world.objects.has(type)) return Refused;
  Row& row = call.rows.row({type, call.whole("id")}, type + "s");
  call.rows.show(row);
  return row.exists() ? Done : Refused;
}

int presence(Call& call) {
  Map data;
  for (const Value& id : call["list"].list()) {
    Row& user = call.rows.row(player(*id.toLong()), "users");
    if (user.exists()) data.set(*id.toText(), List{user.whole("last_request"), user.whole("current_round")});
  }
  call.reply.set("data", std::move(data));
  return Done;
}

// By any part of the name; an empty query finds who was here last.
int searchUsers(Call& call) {
  std::string pattern = "%";
  for (char c : call.text("query")) pattern += (c == '%' || c == '_' || c == '\\' ? "\\" : "") + std::string(1, c);
  auto found = call.world.database.run(
      "SELECT id FROM rows WHERE rowSet = 'users' AND id <> ? AND json_extract(columns, '$.name') LIKE ? ESCAPE '\\' "
      "ORDER BY json_extract(columns, '$.last_request') DESC LIMIT ?",
      {call.user, pattern + "%", call["results"]});
  List results;
  for (auto& row : found) {
    results.push_back(Map{{"userid", row[0]}});
    call.rows.show(call.rows.row(player(*row[0].toLong()), "users"));
  }
  call.reply.set("results", std::move(results));
  return Done;
}

const Commands players{
    {"GetPlayerCard", {line("userId", 200), flag("isFacebook")}, getPlayerCard},
    {"FetchObject", {whole("id", 1), line("type", 20)}, fetchObject},
    {"LobbyPresenseUpdate", {ids("list", 1000)}, presence},
    {"UserSearch", {line("query", 100), whole("results", 1, 100)}, searchUsers},
};
}  // namespace
}  // namespace backend
