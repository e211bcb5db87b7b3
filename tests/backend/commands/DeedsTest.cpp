// What commands leave in the rows of the player who sends them.
#include <gtest/gtest.h>

#include "backend/Commands.h"
#include "backend/gate/Gate.h"
#include "support/Client.h"

using namespace backend;

// Runs a table of rules: for each, a new player gets the rows in before, sends one command and
// must end up with the rows in after. Referrals between two players follow separately, since they
// need both of them.
TEST(Deeds, LeaveInTheRowsWhatTheirRulesSay) {
  DataFolder folder;
  World world{"http://127.0.0.1:8080"};
  Gate gate{world};
  // One column of one row of the player, with the number to store or to expect there.
  struct Cell {
    const char *set, *key, *column;
    int64_t value;
  };
  constexpr int64_t day = 86400;
  // Taken once, so that the times in the table fit together. For refilling, a last sync 90 seconds
  // ago at one per 60 seconds gives 1 and leaves 30 seconds over, hence now - 30. After a whole
  // day the amount stops at the maximum of 3, and the time left over is dropped: the last sync
  // becomes now.
  const int64_t now = World::Now();
  // Cells that several cases share. As they carry their values, the same cell can prepare a row
  // and also check that it was left alone.
  const Cell mission{"missions", "9", "type", 9}, active{"missions", "9", "active", 1},
      cast{"stats", "spells", "c", 1};
  const Cell fifthDay{"personal", "", "days_in_a_row", 5};
  // The numbers in after are totals, not gains: dust goes from 5 to 7 for a sold card, and a row
  // of 5 days becomes 6 after a sync yesterday but 1 after one two days ago.
  const struct {
    const char *rule, *command;
    Map fields;
    // An empty before means a player just signed in. Cells missing from after are not checked, so
    // list whatever a rule must leave unchanged.
    std::vector<Cell> before, after;
  } cases[] = {
      {"what was reached yesterday is paid today",
       "MissionSync",
       {},
       {mission, active, cast, fifthDay, {"personal", "", "last_mission_sync", now - day}},
       {{"currencies", "6", "amount", 2},
        {"personal", "", "days_in_a_row", 6},
        {"stats", "streak_best", "c", 6}}},
      {"a missed day begins a new row of days",
       "MissionSync",
       {},
       {fifthDay, {"personal", "", "last_mission_sync", now - 2 * day}},
       {{"personal", "", "days_in_a_row", 1}}},
      {"new missions leave alone what has been claimed",
       "MissionsRefresh",
       {},
       {mission, active, {"missions", "9", "claimed", 1}},
       {active, {"missions", "9", "claimed", 1}}},
      {"a guest has a host",
       "ReferralSet",
       {{"who", "301"}},
       {},
       {{"personal", "", "referred_by", 301}}},
      {"only one",
       "ReferralSet",
       {{"who", "302"}},
       {{"personal", "", "attribution", 1}, {"personal", "", "referred_by", 301}},
       {{"personal", "", "referred_by", 301}}},
      {"advertisements are counted anew each day",
       "VideoAdWatched",
       {{"placementId", "10"}},
       {{"ad_placements", "10", "last_used", now - day}, {"ad_placements", "10", "used_today", 2}},
       {{"ad_placements", "10", "used_today", 1}}},
      {"offers are counted anew each day",
       "SalesOpen",
       {{"afterGame", "0"}},
       {{"personal", "", "sales_seen_today", 3}, {"personal", "", "sales_daily_reset", now}},
       {{"personal", "", "sales_seen_today", 1}}},
      {"a card is cast once, and counts for the goals",
       "SpellConsume",
       {{"spellType", "6"}},
       {{"spells", "6", "amount", 2}},
       {{"spells", "6", "amount", 1}, {"stats", "spells", "c", 1}}},
      {"a gift counts for the goals",
       "GiftingSendAmount",
       {{"giftingType", "2"}, {"recipient", "301"}, {"amount", "1"}, {"rowKey", "5"}},
       {{"letter_tiles", "5", "amount", 1}},
       {{"letter_tiles", "5", "amount", 0}, {"stats", "gifts_sent", "c", 1}}},
      {"a card that is sold becomes dust",
       "SpellSell",
       {{"spellType", "18"}},
       {{"spells", "18", "amount", 2}, {"currencies", "6", "amount", 5}},
       {{"spells", "18", "amount", 1}, {"currencies", "6", "amount", 7}}},
      {"a card that was looked at is no longer new",
       "LobbySpellSeen",
       {{"spellType", "6"}},
       {{"spells", "6", "unlocked", 1}},
       {{"spells", "6", "seen", 1}}},
      {"a favourite can be one no more",
       "SpellUnfavourite",
       {{"spellType", "6"}},
       {{"spells", "6", "unlocked", 1}, {"spells", "6", "favourite", 1}},
       {{"spells", "6", "favourite", 0}}},
      {"an achievement is celebrated once",
       "AchievementToasted",
       {{"typeId", "1"}},
       {},
       {{"achievements", "1", "toasted", 1}}},
      {"what has refilled in part goes on from there",
       "CurrencySync",
       {},
       {{"currencies", "5", "amount", 0},
        {"currencies", "5", "sync_max", 3},
        {"currencies", "5", "sync_frequency", 60},
        {"currencies", "5", "sync_last", now - 90}},
       {{"currencies", "5", "amount", 1}, {"currencies", "5", "sync_last", now - 30}}},
      {"what refills is never more than full",
       "CurrencySync",
       {},
       {{"currencies", "5", "amount", 1},
        {"currencies", "5", "sync_max", 3},
        {"currencies", "5", "sync_frequency", 60},
        {"currencies", "5", "sync_last", now - day}},
       {{"currencies", "5", "amount", 3}, {"currencies", "5", "sync_last", now}}},
  };
  for (const auto& [rule, command, fields, before, after] : cases) {
    Client ann{world.keys, Client::To(gate)};
    // The rule's text is also the name to sign in with. It has to be unique, or two cases would
    // share a player and the rows of one would show up in the other.
    ann.signIn(rule);
    // The row belongs to the Rows passed in, so one helper serves both for preparing and for
    // checking.
    auto cell = [&](Rows& rows, const Cell& at) -> Row& {
      return rows.row(player(ann.user), at.set, at.key);
    };
    Rows rows(world);
    for (const Cell& at : before) cell(rows, at).set(at.column, at.value);
    rows.save();
    // Done is expected even where nothing changes, as when a second host is named and the first
    // one stays.
    EXPECT_EQ(ann.send(command, fields)["code"], Done) << rule;
    // Read anew from the store; the Rows used for preparing were filled before the command ran.
    Rows left(world);
    for (const Cell& at : after)
      EXPECT_EQ(cell(left, at).whole(at.column), at.value) << rule << ": " << at.column;
  }

  Client ann{world.keys, Client::To(gate)};
  ann.signIn("ann");
  // The answer is not looked at, only the row: 0 is what a host who was never set reads as.
  ann.send("ReferralSet", {{"who", std::to_string(ann.user)}});
  EXPECT_EQ(Rows(world).row(player(ann.user), "personal").whole("referred_by"), 0)
      << "nobody invites himself";

  Client guest{world.keys, Client::To(gate)};
  guest.signIn("guest");
  guest.send("ReferralSet", {{"who", std::to_string(ann.user)}});
  // The message to the host is counted after both commands, so this does not tell which of them
  // sends it. Ann's attempt to invite herself must not have left one either, or there would be
  // two.
  guest.send("TutorialSeen", {{"tutorial", "mainTutorial"}});
  EXPECT_EQ(Rows(world).all(player(ann.user), "messages").size(), 1u) << "the host is thanked";
}
