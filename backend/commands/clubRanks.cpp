// The ranks of a club: what members do to each other, and what happens by the rules of
// "alliance_ranks" alone. Clients only say when it is time to look at those rules.
#include <algorithm>

#include "backend/Commands.h"
#include "backend/people/Club.h"
#include "backend/people/Inbox.h"
#include "backend/store/Samples.h"

namespace backend {
namespace {
int64_t holdersOf(const Club& club, int64_t rank) {
  return std::ranges::count(club.members(), rank,
                            [](const Row* member) { return member->whole("rank"); });
}

bool rankHasRoom(Call& call, const Club& club, int64_t rank) {
  const int64_t most = call.world.tables.row("alliance_ranks", rank).whole("max_count");
  return most == -1 || holdersOf(club, rank) < most;
}

void putOut(Call& call, Club& club, int64_t user, Club::Entry entry) {
  constexpr int64_t farewell = 6;  // of "message_templates"
  Inbox::Deliver(call.rows, user, farewell, {{"club", club.record()["name"]}});
  club.log(entry, {{"user", user}, {"by", call.user}});
  club.dismiss(user);
}

void giveRank(Call& call, Club& club, int64_t user, int64_t rank, Club::Entry entry) {
  club.setRank(user, rank);
  club.log(entry, {{"user", user}, {"by", call.user}, {"rank", rank}});
}

// --- By a member ---

// The clubs that have been there from the start never end nor fall silent: one computer player
// stays.
bool mustStay(const Club& club, int64_t user) {
  return Samples::HasMade(club.id()) && Samples::IsInhabitant(user) &&
         std::ranges::count_if(club.members(), [](const Row* member) {
           return Samples::IsInhabitant(member->whole("userid"));
         }) == 1;
}

int kickMember(Call& call, Club& club) {
  constexpr int Stays = -2;
  const int64_t user = call.whole("userid"), rank = club.member(user).whole("rank");
  if (user == call.user || !rank || rank > club.rankOf(call.user).whole("can_demote_at"))
    return Refused;
  if (mustStay(club, user)) return Stays;
  putOut(call, club, user, Club::Entry::Kicked);
  return Done;
}

// Who promotes somebody into his own rank when that is full changes places with him.
int setMemberRank(Call& call, Club& club) {
  const int64_t user = call.whole("userid"), from = club.member(user).whole("rank"),
                to = call.whole("allianceRank");
  const TableRow mine = club.rankOf(call.user);
  const bool promotes = to == from + 1 && from < mine.whole("can_promote_to");
  const bool demotes = to == from - 1 && from <= mine.whole("can_demote_at");
  if (user == call.user || !from || !(promotes || demotes)) return Refused;
  if (!rankHasRoom(call, club, to)) {
    // It may have filled since his app looked, and then nobody has asked him to step down.
    const bool keepsRank = call.form["keepsRank"].text() == "1";
    if (!promotes || mine.whole("id") != to || keepsRank) return Refused;
    club.setRank(call.user, from);
  }
  giveRank(call, club, user, to, promotes ? Club::Entry::Promoted : Club::Entry::Demoted);
  return Done;
}

// --- By the rules ---

int kickIdle(Call& call, Club& club) {
  for (const Row* member : club.members()) {
    const int64_t user = member->whole("userid"), patience = club.rankOf(user).whole("idle_kick");
    const bool named = std::ranges::count(call["userIds"].list(), user, &Value::toLong) > 0;
    if (named && patience > 0 && member->whole("last_active") + patience < call.now)
      putOut(call, club, user, Club::Entry::KickedIdle);
  }
  return Done;
}

bool tooIdleFor(Call& call, const Row& member, const TableRow& rank) {
  const int64_t patience = rank.whole("idle_demote");
  return patience >= 0 && call.now - member.whole("last_active") > patience;
}

int demoteIdle(Call& call, Club& club) {
  for (const Row* member : club.members()) {
    const int64_t user = member->whole("userid");
    int64_t lower = member->whole("rank") - 1;
    if (lower < 1 || !tooIdleFor(call, *member, club.rankOf(user))) continue;
    while (lower > 1 && !rankHasRoom(call, club, lower)) --lower;
    giveRank(call, club, user, lower, Club::Entry::DemotedIdle);
  }
  return Done;
}

// With a player rather than a computer one, and with those who would not lose the rank again at
// once; among them the highest, then the one who was here last.
int fillRanks(Call& call, Club& club) {
  for (const auto& entry : call.world.tables.rows("alliance_ranks")) {
    const TableRow& rank = entry.row;
    const int64_t id = rank.whole("id");
    for (int64_t lacking = rank.whole("min_count") - holdersOf(club, id); lacking > 0; --lacking) {
      auto below = club.members();
      std::erase_if(below, [id](const Row* member) { return member->whole("rank") >= id; });
      if (below.empty()) break;
      const Row* best = std::ranges::max(below, {}, [&](const Row* member) {
        return std::tuple(!Samples::IsInhabitant(member->whole("userid")),
                          !tooIdleFor(call, *member, rank), member->whole("rank"),
                          member->whole("last_active"));
      });
      giveRank(call, club, best->whole("userid"), id, Club::Entry::PromotedAuto);
    }
  }
  return Done;
}

int promoteByTime(Call& call, Club& club) {
  for (const Row* member : club.members()) {
    const int64_t user = member->whole("userid"), higher = member->whole("rank") + 1;
    const int64_t wait = club.rankOf(user).whole("auto_promote");
    if (wait > 0 && member->whole("rank_time") + wait < call.now && rankHasRoom(call, club, higher))
      giveRank(call, club, user, higher, Club::Entry::PromotedAuto);
  }
  return Done;
}

template <int (*work)(Call&, Club&)>
int asMember(Call& call) {
  auto club = Club::Of(call);
  const int code = club ? work(call, *club) : Refused;
  if (code == Done) club->showToMember();
  return code;
}

const Commands clubRanks{
    {"AllianceKick", {whole("userid", 1)}, asMember<kickMember>},
    {"AllianceSetRank", {whole("userid", 1), whole("allianceRank", 1)}, asMember<setMemberRank>},
    {"AllianceKickAuto", {json("userIds", 5000)}, asMember<kickIdle>},
    {"AllianceIdleDemote", {}, asMember<demoteIdle>},
    {"AllianceFillMinRanks", {}, asMember<fillRanks>},
    {"AllianceTimedAutoPromote", {}, asMember<promoteByTime>},
};
}  // namespace
}  // namespace backend
