// Friends and blocked players. Two players who have to do with each other both have a row about the
// other in "friends".
#include "backend/Commands.h"
#include "backend/people/Network.h"
#include "backend/store/Samples.h"

namespace backend {
namespace {
// The states of such a row: Asked by the other player, whose own row is Pending until the answer;
// Blocked is the other player, whose own row says Blockee.
constexpr const char *Friend = "Friend", *None = "";
constexpr const char *Asked = "Asked", *Pending = "Pending";
constexpr const char *Blocked = "Blocked", *Blockee = "Blockee";

Row& mine(Call& call) { return call.mine("friends", std::to_string(call.whole("userId"))); }
Row& theirs(Call& call) {
  return call.rows.row(player(call.whole("userId")), "friends", std::to_string(call.user));
}

int become(Call& call, std::string_view my, std::string_view their) {
  auto write = [&](Row& row, std::string_view state) {
    if (state == None)
      call.rows.remove(row);
    else
      row.set("state", state);
  };
  write(mine(call), my);
  write(theirs(call), their);
  return Done;
}

bool isSomebodyElse(Call& call) {
  return call.whole("userId") != call.user &&
         call.rows.row(player(call.whole("userId")), "users").exists();
}

// All of them, with the names, pictures and presence that a list of friends shows.
int sync(Call& call) {
  call.rows.showAll(player(call.user), "friends");
  for (Row* row : call.rows.all(player(call.user), "friends")) {
    call.rows.show(call.rows.row(player(row->whole("userid")), "users"));
  }
  List fromTheNetwork;
  for (int64_t user : Network::FriendsOf(call.world, call.user)) {
    call.rows.show(call.rows.row(player(user), "users"));
    fromTheNetwork.push_back(user);
  }
  call.reply.set("fb_friends", std::move(fromTheNetwork));
  return Done;
}

int ask(Call& call) {
  std::string state = mine(call).text("state");
  if (!isSomebodyElse(call) || (state != None && state != Asked)) return Refused;
  if (state != Asked && !call.keepsPace("friend request", 20, 30)) return Refused;
  const bool agreed = state == Asked || Samples::IsInhabitant(call.whole("userId"));
  return agreed ? become(call, Friend, Friend) : become(call, Pending, Asked);
}

int block(Call& call) {
  if (!isSomebodyElse(call) || !call.keepsPace("block", 100, 60)) return Refused;
  return become(call, Blocked, theirs(call).text("state") == Blocked ? Blocked : Blockee);
}

int unblock(Call& call) {
  if (mine(call).text("state") != Blocked) return Refused;
  const bool both = theirs(call).text("state") == Blocked;
  return both ? become(call, Blockee, Blocked) : become(call, None, None);
}

int answer(Call& call) {
  enum Answer { Accept = 1, Decline, Block };
  if (mine(call).text("state") != Asked) return Refused;
  if (call.whole("acceptValue") == Block) return block(call);
  const std::string_view state = call.whole("acceptValue") == Accept ? Friend : None;
  return become(call, state, state);
}

int end(Call& call, std::string_view state) {
  return mine(call).text("state") == state ? become(call, None, None) : Refused;
}

// A player's card offers this for a request in either direction.
int cancelRequest(Call& call) {
  return end(call, mine(call).text("state") == Asked ? Asked : Pending);
}

constexpr Field other = whole("userId", 1);

const Commands friends{
    {"FriendListSync", {}, sync},
    {"FriendListAsk", {other}, ask},
    {"FriendListReply", {other, whole("acceptValue", 1, 3)}, answer},
    {"FriendListCancelRequest", {other}, cancelRequest},
    {"FriendListUnfriend", {other}, [](Call& call) { return end(call, Friend); }},
    {"FriendListBlock", {other}, block},
    {"FriendListUnblock", {other}, unblock},
};
}  // namespace
}  // namespace backend
