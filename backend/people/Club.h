#pragma once
#include <optional>
#include <string>
#include <vector>

#include "backend/store/Rows.h"
#include "backend/store/Tables.h"

namespace backend {
struct Call;
struct LiveEvent;

// One club, as a command works with it. Who is a member stands twice, in the club's "members" and
// in the player's "alliance": admit() and dismiss() keep both alike. No right is checked here.
class Club {
 public:
  enum JoinRule { Open, WithPasscode, Closed };
  // Rows of "activity_log".
  enum class Entry {
    Founded = 1,
    Joined,
    Left,
    Kicked,
    KickedIdle,
    Promoted,
    PromotedAuto,
    Demoted,
    DemotedIdle,
    Renamed,
    Description,
    News,
    JoinRules,
    Passcode,
    Avatar,
    BoardCleared,
    EventPlace,
    Puzzle
  };

  static std::optional<Club> Of(Call& call);  // of the signed-in player
  static std::optional<Club> Find(World& world, Rows& rows, int64_t id);
  // With the founder in the highest rank; none when the name is taken.
  static std::optional<Club> Found(World& world, Rows& rows, const std::string& name,
                                   int64_t founder);
  // Those with a word in the name that begins so; without a query the open ones that have room, the
  // largest first.
  static std::vector<int64_t> Search(World& world, std::string_view query);
  static int64_t WithThePasscode(World& world, std::string_view passcode);  // 0: none

  int64_t id() const { return _id; }
  Owner owner() const { return {"alliance", _id}; }
  Row& record() const { return _rows.row(owner(), "alliances"); }  // what everybody may see
  Row& personal() const { return _rows.row(owner(), "personal"); }
  Row& member(int64_t user) const { return _rows.row(owner(), "members", std::to_string(user)); }
  std::vector<Row*> members() const;  // with their names and activity as they are now
  int64_t size() const;
  bool full() const;
  TableRow rankOf(int64_t user) const;  // a row of "alliance_ranks"; empty for a stranger

  void admit(int64_t user, int64_t rank = 1);
  void dismiss(int64_t user);  // the club ends with its last member
  void setRank(int64_t user, int64_t rank);
  [[nodiscard]] bool rename(const std::string& name);  // false when it is taken
  void setJoinRule(int64_t rule);
  void renewPasscode();
  void log(Entry entry, const Map& vars);
  bool hasLogged(Entry entry, const Map& vars) const;  // lately

  void showCard();      // to anybody
  void showToMember();  // all of it
  void settleEvents();  // gives the trophies and prizes of the club events that have ended since

 private:
  Club(World& world, Rows& rows, int64_t id) : _world(world), _rows(rows), _id(id) {}
  void sendShares(const Value& place, const Value& payout, const LiveEvent& event);
  int64_t pointsOfComputers() const;  // this week
  bool hasSettledPlayer() const;      // above the lowest rank, and no computer
  void letPlayersLead();

  World& _world;
  Rows& _rows;
  int64_t _id;
};
}  // namespace backend
