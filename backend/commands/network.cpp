// The social network: its people, and the gifts that they send each other.
#include "backend/people/Network.h"

#include "backend/Commands.h"
#include "backend/gate/Keys.h"
#include "backend/store/Ledger.h"
#include "backend/store/Samples.h"
#include "base/Files.h"
#include "base/Json.h"

namespace backend {
static const Value& sampleNetwork() {
  static const Value network = Json::ReadOrNone(
      Files::Read(Files::App() / "resources" / "services" / "network.json").value_or(""));
  return network;
}

bool Network::Knows(World& world, int64_t user) {
  const auto found =
      world.database.run("SELECT 1 FROM accounts WHERE platform = 'Facebook' AND user = ?", {user});
  return !found.empty();
}

int64_t Network::PlayerOf(World& world, std::string_view person) {
  const List& people = sampleNetwork()["friends"].list();
  for (size_t i = 0; i < people.size(); ++i) {
    if (people[i]["id"].text() == person) return Samples::FirstInhabitant + int64_t(i);
  }
  auto found =
      world.database.run("SELECT user FROM accounts WHERE platform = 'Facebook' AND identity = ?",
                         {Secret::Hash(person)});
  return found.empty() ? 0 : *found[0][0].toLong();
}

std::optional<std::string> Network::PersonOf(int64_t inhabitant) {
  const List& people = sampleNetwork()["friends"].list();
  const int64_t place = inhabitant - Samples::FirstInhabitant;
  if (place < 0 || place >= std::ssize(people)) return {};
  return people[size_t(place)]["id"].toText();
}

std::vector<int64_t> Network::FriendsOf(World& world, int64_t user) {
  std::vector<int64_t> players;
  if (!Knows(world, user)) return players;
  for (const Value& person : sampleNetwork()["friends"].list())
    players.push_back(PlayerOf(world, person["id"].text()));
  return players;
}

std::optional<std::string> Network::SenderOfGift(std::string_view request) {
  for (const Value& sent : sampleNetwork()["requests"].list()) {
    if (sent["id"].text() == request && sent["data"].text() == R"({"type":"gift"})")
      return sent["from"]["id"].toText();
  }
  return {};
}

namespace {
constexpr int64_t BetweenGifts = 86400;

int acceptNetworkGift(Call& call) {
  constexpr int TooMany = -5;
  Database& database = call.world.database;
  const auto sender = Network::SenderOfGift(call.text("requestId"));
  if (!sender || !Network::Knows(call.world, call.user) ||
      call.world.tables.setting("fb_gifts") == 0)
    return Refused;
  for (const List& gift :
       database.run("SELECT request, time FROM giftsAccepted WHERE user = ? AND sender = ?",
                    {call.user, *sender})) {
    if (gift[0] == call["requestId"]) return Refused;
    if (*gift[1].toLong() > call.now - BetweenGifts) return TooMany;
  }
  database.run("INSERT INTO giftsAccepted VALUES (?, ?, ?, ?)",
               {call.user, *sender, call["requestId"], call.now});
  Ledger ledger(call);
  const int64_t reward = ledger.draw("facebook_gifts", "weight");
  ledger.grant(call.world.tables.row("facebook_gifts", reward)["payout"]);
  call.reply.set("reward_id", reward);
  return Done;
}

int noteGiftsSent(Call& call) {
  call.world.database.run("DELETE FROM giftsSent WHERE user = ? AND time <= ?",
                          {call.user, call.now - BetweenGifts});
  for (const Value& person : call["who"].list()) {
    if (!Network::PlayerOf(call.world, *person.toText())) continue;
    call.world.database.run("INSERT OR REPLACE INTO giftsSent VALUES (?, ?, ?)",
                            {call.user, person, call.now});
  }
  return Done;
}

int listGiftsSent(Call& call) {
  List who;
  for (const List& gift :
       call.world.database.run("SELECT recipient FROM giftsSent WHERE user = ? AND time > ?",
                               {call.user, call.now - BetweenGifts}))
    who.push_back(gift[0]);
  call.reply.set("who", std::move(who));
  return Done;
}

const Commands networkGifts{
    {"FacebookGiftAccept", {line("requestId", 100)}, acceptNetworkGift},
    {"FacebookGiftSent", {ids("who", 50)}, noteGiftsSent},
    {"FacebookGiftExclude", {}, listGiftsSent},
};
}  // namespace
}  // namespace backend
