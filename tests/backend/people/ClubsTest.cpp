#include <gtest/gtest.h>

#include "backend/World.h"
#include "backend/club_board/SharedBoard.h"
#include "backend/events/Standings.h"
#include "backend/gate/Gate.h"
#include "backend/people/Club.h"
#include "backend/people/Inbox.h"
#include "backend/store/Samples.h"
#include "base/Clock.h"
#include "base/Json.h"
#include "support/Client.h"

using namespace backend;

namespace {
// A club with a passcode and one member of each rank, and two who are none.
class ClubRights : public testing::Test {
 protected:
  ClubRights() {
    int devices = 0;
    for (Client* client : {&penFriend, &scribe, &keeper, &boss, &stranger, &guest})
      client->signIn("device" + std::to_string(++devices));
    Rows rows(world);
    Club club = Club::Found(world, rows, "Paper Boats", boss.user).value();
    club.admit(penFriend.user, 1);
    club.admit(scribe.user, 2);
    club.admit(keeper.user, 3);
    club.setJoinRule(Club::WithPasscode);
    id = std::to_string(club.id());
    passcode = club.personal().text("passcode");
    rows.save();
  }
  static int code(Client& who, const std::string& command, Map fields = {}) {
    return *who.send(command, std::move(fields))["code"].toInt();
  }
  static Map rank(const Client& who, int to) {
    return {{"userid", std::to_string(who.user)}, {"allianceRank", std::to_string(to)}};
  }
  static Map edit(const std::string& name, const std::string& news, const std::string& rule = "1") {
    return {{"name", name}, {"description", ""}, {"descriptionPrivate", news}, {"joinRules", rule}};
  }
  Map invite(const Client& who) { return {{"whoId", std::to_string(who.user)}}; }
  Map clubRow(std::string_view set, std::string_view key) {
    return Rows(world).row({"alliance", std::stoi(id)}, set, key).columns();
  }
  Value rankOf(const Client& who) { return clubRow("members", std::to_string(who.user))["rank"]; }

  DataFolder folder;
  World world{"http://127.0.0.1:8080"};
  Gate gate{world};
  Client penFriend{world.keys, Client::To(gate)}, scribe = penFriend, keeper = penFriend,
                                                  boss = penFriend, stranger = penFriend,
                                                  guest = penFriend;
  std::string id, passcode;
};
}  // namespace

TEST_F(ClubRights, NobodyActsAboveHisRank) {
  const std::tuple<Client*, const char*, Map> refused[] = {
      {&scribe, "AllianceKick", rank(penFriend, 0)},
      {&keeper, "AllianceKick", rank(boss, 0)},
      {&boss, "AllianceKick", rank(boss, 0)},
      {&boss, "AllianceKick", rank(stranger, 0)},
      {&stranger, "AllianceKick", rank(penFriend, 0)},
      {&scribe, "AllianceSetRank", rank(penFriend, 2)},
      {&keeper, "AllianceSetRank", rank(keeper, 4)},
      {&keeper, "AllianceSetRank", rank(boss, 3)},
      {&boss, "AllianceSetRank", rank(penFriend, 3)},
      {&boss, "AllianceSetRank", rank(stranger, 1)},
      {&scribe, "AllianceUpdateInfo", edit("Paper Boats", "Mine now")},
      {&keeper, "AllianceUpdateInfo", edit("Tin Boats", "")},
      {&keeper, "AllianceUpdateInfo", edit("Paper Boats", "", "0")},
      {&boss, "AllianceUpdateInfo", edit("Paper Boats", std::string(241, 'a'))},
      {&scribe, "AlliancePasscodeReset", {}},
      {&scribe, "AllianceAvatarSet", {{"allianceAvatarType", "2"}}},
      {&boss, "AllianceAvatarSet", {{"allianceAvatarType", "999"}}},
      {&stranger, "AllianceInvite", invite(guest)},
      {&stranger, "AllianceJoin", {{"allianceId", id}, {"passcode", ""}}},
      {&scribe, "AllianceJoin", {{"allianceId", "1"}, {"passcode", ""}}},
      {&stranger,
       "AllianceCreate",
       {{"name", "Too Poor"}, {"description", ""}, {"news", ""}, {"joinRules", "0"}}},
  };
  world.database.run("DELETE FROM rows WHERE id = ? AND rowSet = 'currencies'", {stranger.user});
  for (auto& [who, command, fields] : refused)
    EXPECT_EQ(code(*who, command, fields), -1) << command << " " << who->user;

  EXPECT_EQ(code(penFriend, "AllianceKickAuto",
                 {{"userIds", "[\"" + std::to_string(scribe.user) + "\"]"}}),
            1);
  EXPECT_EQ(rankOf(scribe), 2);
  EXPECT_EQ(code(keeper, "AllianceUpdateInfo", edit("Paper Boats", "Tea at five")), 1);
  EXPECT_EQ(Rows(world).row(player(keeper.user), "personal").whole("alliance_news_seen"),
            World::Now())
      << "they are no news to himself";
  EXPECT_EQ(code(boss, "AllianceUpdateInfo", edit("NIGHT OWLS", "Tea at five")), -2);
}

TEST_F(ClubRights, WhoeverRaisesAnotherIntoHisOwnFullRankChangesPlacesWithHim) {
  Map unasked = rank(keeper, 4);
  unasked.set("keepsRank", "1");
  EXPECT_EQ(code(boss, "AllianceSetRank", unasked), -1);
  EXPECT_EQ(code(boss, "AllianceSetRank", rank(keeper, 4)), 1);
  EXPECT_EQ(rankOf(keeper), 4);
  EXPECT_EQ(rankOf(boss), 3);
  EXPECT_EQ(code(keeper, "AllianceSetRank", rank(boss, 2)), 1);
  EXPECT_EQ(rankOf(boss), 2);
}

TEST_F(ClubRights, AClubBeginsWithWhatItsFounderWroteAndTellsWhoComes) {
  EXPECT_EQ(code(stranger, "AllianceCreate",
                 {{"name", "Ink Spots"},
                  {"description", "For all who blot"},
                  {"news", "Tea at five"},
                  {"joinRules", "0"}}),
            1);
  const int64_t founded = Rows(world).row(player(stranger.user), "users").whole("alliance");
  const Map named{{"allianceId", std::to_string(founded)}, {"passcode", ""}};
  EXPECT_EQ(code(guest, "AllianceJoin", named), 1);
  EXPECT_EQ(code(stranger, "AllianceAvatarSet", {{"allianceAvatarType", "2"}}), 1);
  Rows rows(world);
  const Club club = Club::Find(world, rows, founded).value();
  EXPECT_EQ(club.record()["description"], "For all who blot");
  EXPECT_EQ(club.record()["image"], "2");
  EXPECT_EQ(club.personal()["description_private"], "Tea at five");
  EXPECT_TRUE(club.hasLogged(Club::Entry::Founded, {{"user", stranger.user}}));
  EXPECT_TRUE(club.hasLogged(Club::Entry::Joined, {{"user", guest.user}}));
  EXPECT_GT(boss.send("AllianceQuickView", named)["rank"]["rank"].toInt(), 0);

  EXPECT_EQ(code(stranger, "AllianceUpdateInfo", edit("Ink Spots", "Tea at five", "2")), 1);
  const Map edited = Rows(world).row({"alliance", founded}, "alliances").columns();
  EXPECT_EQ(edited["description"], "");
  EXPECT_EQ(edited["join_rules"], int(Club::Closed));
}

// Or a device that was left running would offer yesterday's missions, and scraps that are spent.
TEST_F(ClubRights, EachArrivalBringsWhatAnotherDeviceMayHaveUsedUp) {
  const Map reply = stranger.send("AllianceSync");
  EXPECT_FALSE(toldRow(reply, stranger.user, "personal").isNone());
  for (const char* set : {"missions", "collections"})
    EXPECT_EQ(std::ranges::count(reply["rowSets"].list(),
                                 Value(List{"user", std::to_string(stranger.user), set})),
              1)
        << set;
}

TEST_F(ClubRights, EachArrivalBringsTheLettersThatAreUnread) {
  EXPECT_EQ(code(boss, "AllianceInvite", invite(guest)), 1);
  const std::string letter = Rows(world).row(player(guest.user), "personal").text("last_message");
  auto isTold = [&] {
    return !toldRow(guest.send("AllianceSync"), guest.user, "messages", letter).isNone();
  };
  EXPECT_TRUE(isTold());
  EXPECT_EQ(code(guest, "MessagesRead", {{"folderId", "-1"}}), 1);
  EXPECT_FALSE(isTold());
}

TEST_F(ClubRights, ThePasscodeIsToldToMembersAndToWhoKnowsIt) {
  auto tells = [&](Client& who, const std::string& command, Map fields) {
    return Json::Write(who.send(command, std::move(fields))).find(passcode) != std::string::npos;
  };
  EXPECT_EQ(stranger.send("AllianceSearch", {{"query", " boa"}})["results"].at(0)["members"], 4);
  EXPECT_FALSE(tells(stranger, "AllianceSearch", {{"query", "paper"}}));
  EXPECT_FALSE(tells(stranger, "AllianceQuickView", {{"allianceId", id}}));
  EXPECT_FALSE(tells(stranger, "AllianceSync", {}));
  EXPECT_TRUE(tells(stranger, "AllianceSearch", {{"query", passcode}}));
  EXPECT_TRUE(tells(penFriend, "GetMe", {}));
  EXPECT_EQ(code(boss, "AlliancePasscodeReset"), 1);
  EXPECT_EQ(code(stranger, "AllianceJoin", {{"allianceId", id}, {"passcode", passcode}}), -1);
}

TEST_F(ClubRights, ASearchOffersOpenClubsWithRoomTheLargestFirst) {
  auto found = [&](const std::string& query) {
    const Map reply = stranger.send("AllianceSearch", {{"query", query}});
    std::vector<std::string> clubs;
    for (const Value& club : reply["results"].list()) clubs.push_back(*club["id"].toText());
    return clubs;
  };
  using Clubs = std::vector<std::string>;
  world.database.run("UPDATE clubs SET size = 50 WHERE id = 2");
  world.database.run("UPDATE clubs SET size = 49 WHERE id = 3");
  EXPECT_EQ(found(""), (Clubs{"3", "1", "4", "5", "6"}));
  for (char& letter : passcode) letter = char(std::tolower(letter));
  EXPECT_EQ(found(passcode), Clubs{id});
  EXPECT_EQ(code(boss, "AllianceUpdateInfo", edit("Tin Boats", "")), 1);
  EXPECT_EQ(found("tin"), Clubs{id});
  EXPECT_EQ(found("paper"), Clubs());
}

TEST_F(ClubRights, MembersStandThereAsTheyAreNowAndOnlyPeopleWhoStayAwayAreIdle) {
  EXPECT_EQ(code(stranger, "AllianceJoin", {{"allianceId", "1"}, {"passcode", ""}}), 1);
  EXPECT_EQ(code(guest, "AllianceJoin", {{"allianceId", "1"}, {"passcode", ""}}), 1);
  Clock::App().utc += 366 * 86400;
  Rows rows(world);
  rows.row(player(stranger.user), "users").set("name", "Mira").set("last_request", World::Now());
  rows.save();
  const std::string idle =
      "[305, " + std::to_string(stranger.user) + ", " + std::to_string(guest.user) + "]";
  EXPECT_EQ(code(stranger, "AllianceKickAuto", {{"userIds", idle}}), 1);
  Rows after(world);
  auto member = [&](int64_t user) -> Row& {
    return after.row({"alliance", 1}, "members", std::to_string(user));
  };
  EXPECT_EQ(member(stranger.user).text("name"), "Mira");
  EXPECT_TRUE(member(305).exists());
  EXPECT_FALSE(member(guest.user).exists());
}

// The first one who comes home asks for all that the rules of the ranks would have.
TEST_F(ClubRights, ALongHolidayCostsNobodyHisClub) {
  List all;
  for (Client* member : {&boss, &keeper, &scribe, &penFriend}) {
    member->send("GetMe");
    all.push_back(member->user);
  }
  Clock::App().utc += 50 * 86400;
  EXPECT_EQ(code(scribe, "AllianceKickAuto", {{"userIds", Json::Write(all)}}), 1);
  for (auto rule : {"AllianceIdleDemote", "AllianceFillMinRanks", "AllianceTimedAutoPromote"})
    EXPECT_EQ(code(scribe, rule), 1);
  for (const Client* member : {&keeper, &scribe, &penFriend}) EXPECT_GT(rankOf(*member).toInt(), 0);
  EXPECT_EQ(rankOf(boss), 4);
}

TEST_F(ClubRights, WhoStaysAwayForMonthsStepsDownToTheNextRankThatHasRoom) {
  constexpr int scribes = 2, sealkeepers = 3, mostSealkeepers = 5;
  Clock::App().utc += 61 * 86400;
  Rows rows(world);
  Club club = *Club::Find(world, rows, std::stoi(id));
  for (int more = 1; more < mostSealkeepers; ++more) club.admit(371 + more, sealkeepers);
  rows.row(player(keeper.user), "users").set("last_request", World::Now() - 13 * 86400);
  rows.save();
  EXPECT_EQ(code(penFriend, "AllianceIdleDemote"), 1);
  EXPECT_EQ(rankOf(boss), scribes);
  EXPECT_EQ(rankOf(keeper), sealkeepers);
}

TEST_F(ClubRights, AComputerPlayerComesWhenHeIsFreeAndIsNoError) {
  auto clubOf = [&](const Client& who) {
    return Rows(world).row(player(who.user), "users").text("alliance");
  };
  int came = 0;
  for (Client computer = guest;
       int64_t user : {Samples::FirstInhabitant, Samples::LastInhabitant}) {
    computer.user = user;
    const std::string before = clubOf(computer);
    EXPECT_EQ(code(boss, "AllianceInvite", invite(computer)), 1);
    EXPECT_EQ(clubOf(computer), before == "0" ? id : before);
    came += before == "0";
  }
  EXPECT_EQ(came, 1);
}

// Whoever has led one for a week can put out all others, and then go.
TEST_F(ClubRights, TheFirstClubsNeverEndNorFallSilent) {
  EXPECT_EQ(code(stranger, "AllianceJoin", {{"allianceId", "6"}, {"passcode", ""}}), 1);
  Clock::App().utc += 8 * 86400;
  EXPECT_EQ(code(stranger, "AllianceTimedAutoPromote"), 1);
  EXPECT_EQ(code(stranger, "AllianceFillMinRanks"), 1);
  Rows before(world);
  int others = 0, gone = 0, stay = 0;
  for (const Row* member : before.all({"alliance", 6}, "members")) {
    if (member->whole("userid") == stranger.user) continue;
    ++others;
    const int answer = code(stranger, "AllianceKick", {{"userid", member->text("userid")}});
    gone += answer == 1;
    stay += answer == -2;
  }
  EXPECT_EQ(gone, others - 1);
  EXPECT_EQ(stay, 1);
  EXPECT_EQ(code(stranger, "AllianceLeave"), 1);
  Clock::App().utc += 7 * 86400;
  SharedBoard::MoveInhabitants(world);
  const LiveEvent week = *LiveEvent::Current(world.tables, LiveEvent::ClubBoard, World::Now());
  EXPECT_GT(Standings(world, week).scoreOf(6), 0);
}

TEST_F(ClubRights, AnInvitationOpensTheDoorOnceAndOnlyWhileThereIsRoom) {
  stranger.send("FriendListBlock", {{"userId", std::to_string(scribe.user)}});
  EXPECT_EQ(code(scribe, "AllianceInvite", invite(stranger)), -1);
  for (Client* who : {&guest, &guest, &stranger})
    EXPECT_EQ(code(keeper, "AllianceInvite", invite(*who)), 1);
  auto letter = [&](Client& who) {
    return Map{{"messageId", Rows(world).row(player(who.user), "personal").text("last_message")}};
  };
  const Map first = letter(guest);
  EXPECT_EQ(first, letter(stranger));  // no second letter for the second tap
  EXPECT_EQ(code(guest, "AllianceInviteAccept", first), 1);
  EXPECT_EQ(code(boss, "AllianceKick", rank(guest, 0)), 1);
  EXPECT_EQ(Rows(world)
                .row(player(guest.user), "messages", letter(guest)["messageId"].text())
                .text("body"),
            "6")
      << "he is told";
  EXPECT_EQ(code(guest, "AllianceInviteAccept", first), -1);

  world.database.run("UPDATE clubs SET size = 50 WHERE id = ?", {id});
  for (auto [rule, answer] : {std::pair{Club::Closed, -1}, {Club::Open, -7}}) {
    Rows rows(world);
    Club::Find(world, rows, std::stoi(id))->setJoinRule(rule);
    rows.save();
    EXPECT_EQ(code(stranger, "AllianceInviteAccept", letter(stranger)), answer);
  }
  EXPECT_EQ(code(keeper, "AllianceLeave"), 1);
  EXPECT_EQ(code(stranger, "AllianceInviteAccept", letter(stranger)), -1) << "the host has gone";
}

TEST_F(ClubRights, AnInboxFullOfStrangersTakesInvitationsOnlyOfFriends) {
  Rows rows(world);
  for (int i = 0; i < 30; ++i) Inbox::Deliver(rows, guest.user, 3).set("sender", 5000 + i);
  rows.row(player(guest.user), "friends", std::to_string(boss.user)).set("state", "Friend");
  rows.row(player(boss.user), "friends", std::to_string(guest.user)).set("state", "Friend");
  rows.save();
  EXPECT_EQ(code(keeper, "AllianceInvite", invite(guest)), -1);
  EXPECT_EQ(code(boss, "AllianceInvite", invite(guest)), 1);
}

TEST_F(ClubRights, AClubEndsWithItsLastMemberAndFreesItsName) {
  EXPECT_EQ(code(scribe, "ClubBoardSync", {{"boardId", "0"}}), 1);
  world.database.run("INSERT INTO chat (room, line) VALUES (?, '{}')", {"club." + id});
  const LiveEvent week = *LiveEvent::Current(world.tables, LiveEvent::ClubBoard, World::Now());
  EventJoin{week.id, std::stoi(id), 80}.save(world);
  for (Client* member : {&boss, &keeper, &scribe, &penFriend})
    EXPECT_EQ(code(*member, "AllianceLeave"), 1);
  EXPECT_EQ(code(stranger, "AllianceQuickView", {{"allianceId", id}}), -1);
  EXPECT_EQ(stranger.send("AllianceSearch", {{"query", "paper"}})["results"].size(), 0u);
  for (std::string left : {"clubBoards WHERE club = ", "chat WHERE room = 'club.' || "})
    EXPECT_TRUE(world.database.run("SELECT 1 FROM " + left + id).empty()) << left;
  EXPECT_EQ(Standings(world, week).scoreOf(std::stoi(id)), 0);
  Rows rows(world);
  EXPECT_GT(Club::Found(world, rows, "Paper Boats", guest.user).value().id(), std::stoi(id));
}

TEST_F(ClubRights, AClubThatHasEndedIsNotListedInItsLastWeek) {
  const int64_t event = LiveEvent::Current(world.tables, LiveEvent::ClubBoard, World::Now())->id;
  EventJoin{event, std::stoi(id), 8000000}.save(world);
  auto listed = [&] {
    const Map reply = stranger.send("EventLeaders", {{"eventId", std::to_string(event)},
                                                     {"offset", "0"},
                                                     {"amount", "100"},
                                                     {"friendsOnly", "0"}});
    return std::ranges::count_if(reply["scores"].list(),
                                 [&](const Value& club) { return club["objectid"] == id; });
  };
  Clock::App().utc += 8 * 86400;
  EXPECT_EQ(listed(), 1);
  for (Client* member : {&boss, &keeper, &scribe, &penFriend})
    EXPECT_EQ(code(*member, "AllianceLeave"), 1);
  EXPECT_EQ(listed(), 0);
}

TEST_F(ClubRights, TheWeeksPlaceBringsOneTrophyAndSharesAndTimeAPromotion) {
  const int64_t event = LiveEvent::Current(world.tables, LiveEvent::ClubBoard, World::Now())->id;
  EventJoin{event, 1, 9000000}.save(world);
  EventJoin{event, std::stoi(id), 8000000}.save(world);
  EXPECT_EQ(code(scribe, "ClubBoardSync", {{"boardId", "0"}}), 1);
  Rows rows(world);
  for (auto [player, words] :
       {std::pair(&keeper, 2), std::pair(&guest, 2), std::pair(&penFriend, 1)})
    rows.row({"alliance", std::stoi(id)}, "event_stats", std::to_string(player->user))
        .set("word_count", words);
  rows.save();
  EXPECT_EQ(code(scribe, "AllianceTimedAutoPromote"), 1);
  EXPECT_EQ(rankOf(penFriend), 1) << "not yet";
  Clock::App().utc = double(LiveEvent::Find(world.tables, event)->end - 3600);
  EXPECT_EQ(code(guest, "AllianceJoin", {{"allianceId", id}, {"passcode", passcode}}), 1);
  Clock::App().utc += 8 * 86400;
  EXPECT_EQ(code(scribe, "ClubBoardSync", {{"boardId", "0"}}), 1);
  EXPECT_NE(clubRow("event_stats", std::to_string(keeper.user))["word_count"], 2) << "a new week";
  for (auto command : {"AllianceTimedAutoPromote", "AllianceSync"})
    EXPECT_EQ(code(scribe, command), 1);
  auto shares = [&](const Client& who) {
    Rows inbox(world);
    return std::ranges::count(inbox.all(player(who.user), "messages"), "7",
                              [](Row* row) { return row->text("body"); });
  };
  EXPECT_EQ(shares(keeper), 1);
  EXPECT_EQ(shares(scribe), 0) << "he has laid no word";
  EXPECT_EQ(shares(penFriend), 0) << "he has laid a single one";
  EXPECT_EQ(shares(guest), 0) << "he has come on the last evening";
  EXPECT_EQ(clubRow("trophies", "2")["amount"], 1);
  EXPECT_EQ(clubRow("club_rewards", "2")["count"], 1);
  EXPECT_EQ(rankOf(penFriend), 2);
}

TEST_F(ClubRights, The25BestClubsOfAWeekWinATrophy) {
  using Case = std::tuple<int, int, const char*>;
  for (auto [better, score, place] : {Case{0, 10, "1"},
                                      {0, 0, ""},
                                      {2, 10, "3"},
                                      {9, 10, "4"},
                                      {10, 10, "5"},
                                      {24, 10, "5"},
                                      {25, 10, ""}}) {
    const LiveEvent week = *LiveEvent::Current(world.tables, LiveEvent::ClubBoard, World::Now());
    for (int rival = 0; rival < better; ++rival) EventJoin{week.id, 100 + rival, 2000}.save(world);
    EventJoin{week.id, std::stoi(id), score}.save(world);
    world.database.run("DELETE FROM rows WHERE object = 'alliance' AND rowSet = 'trophies'");
    Clock::App().utc = double(week.end + 1);
    EXPECT_EQ(code(scribe, "AllianceSync"), 1);
    Rows rows(world);
    const auto won = rows.all({"alliance", std::stoi(id)}, "trophies");
    EXPECT_EQ(won.empty() ? "" : won[0]->text("type"), place) << better;
  }
  Rows rows(world);
  EXPECT_EQ(std::ranges::count(rows.all({"alliance", std::stoi(id)}, "activity_log"),
                               int(Club::Entry::EventPlace),
                               [](const Row* line) { return line->whole("body"); }),
            5);
}

TEST_F(ClubRights, TheAllTimeListNamesThe25BestClubs) {
  Rows rows(world);
  int64_t last = 0;
  for (int i = 0; i < 30; ++i)
    last = Club::Found(world, rows, "Quills " + std::to_string(i), 5000 + i).value().id();
  rows.row({"alliance", last}, "trophies", "1").set("amount", 1000);
  rows.save();
  const Map reply = stranger.send("ClubLeaders");
  EXPECT_EQ(reply["leaders"].size(), 25u);
  EXPECT_EQ(reply["leaders"].at(0)["objectid"].toText(), std::to_string(last));
}

TEST_F(ClubRights, NobodyIsPaidForWhatComputerPlayersWin) {
  for (auto [pointsOfComputers, prize] : {std::pair(8999990, "4"), std::pair(10, "1")}) {
    const LiveEvent week = *LiveEvent::Current(world.tables, LiveEvent::ClubBoard, World::Now());
    SharedBoard::MoveInhabitants(world);
    stranger.send("AllianceJoin", {{"allianceId", "1"}, {"passcode", ""}});
    EventJoin{week.id, 1, 9000000}.save(world);
    Rows rows(world);
    auto played = [&](int64_t user) -> Row& {
      return rows.row({"alliance", 1}, "event_stats", std::to_string(user));
    };
    played(Samples::FirstInhabitant).set("score", pointsOfComputers);
    played(stranger.user).set("word_count", 2);
    rows.save();
    Clock::App().utc = double(week.end + 1);
    EXPECT_EQ(code(stranger, "AllianceSync"), 1);
    Rows inbox(world);
    const auto letters = inbox.all(player(stranger.user), "messages");
    ASSERT_FALSE(letters.empty());
    EXPECT_EQ(letters.back()->text("attachment"),
              world.tables.row("club_rewards", std::stoi(prize))["payout"].text());
    EXPECT_NE(letters.back()->text("vars").find("first place"), std::string::npos);
  }
}

TEST_F(ClubRights, AWordCountsOnlyOnTheBoardThatItsPlayerHasSeen) {
  const int64_t board = *scribe.send("ClubBoardSync", {{"boardId", "0"}})["board"].toLong();
  auto layCats = [&](int64_t seen) {
    Rows rows(world);
    rows.row(player(scribe.user), "personal").set("club_board_seen", seen);
    List tiles;
    for (int letter : {3, 1, 20, 19}) {
      rows.row(player(scribe.user), "letter_tiles", std::to_string(letter)).set("amount", 1);
      tiles.push_back(
          Map{{"state", "new"}, {"id", letter}, {"col", 10 + int(tiles.size())}, {"row", 10}});
    }
    rows.save();
    return scribe.send("ClubWordSubmit", {{"tiles", Json::Write(tiles)}});
  };
  auto coins = [&] {
    return Rows(world).row(player(scribe.user), "currencies", "1").whole("amount");
  };
  EXPECT_EQ(layCats(board + 1)["code"], -1);
  const int64_t before = coins();
  const Map reply = layCats(board);
  EXPECT_EQ(coins() - before, reply["points"]);
  EXPECT_EQ(reply["word"], "CATS");
  EXPECT_EQ(reply["points"], 5 * *reply["pointsOrigional"].toInt()) << "his first one here";
  EXPECT_EQ(reply["firstPlay"], 1);
  EXPECT_EQ(layCats(board)["code"], -1) << "its place is taken";
  EXPECT_EQ(Rows(world).row(player(scribe.user), "stats", "club_words")["c"], 1);
  EXPECT_EQ(reply["rank"]["score"], reply["points"]);
  const Map week = scribe.send("EventSync");
  EXPECT_EQ(week["joins"].at(week["joins"].size() - 1)["score"], reply["points"]);
  const Map share = clubRow("event_stats", std::to_string(scribe.user));
  EXPECT_EQ(share["score"], reply["points"]);
  EXPECT_EQ(share["word_count"], 1);
  EXPECT_EQ(clubRow("stats", "words_played")["c"], 1);
}

TEST_F(ClubRights, ABoardsAwardsGoToTheBestWordTheLongestOneAndWhoHasMostPoints) {
  const Value board = scribe.send("ClubBoardSync", {{"boardId", "0"}})["board"];
  const std::tuple<Client*, int, const char*> words[] = {{&scribe, 40, "QUIZ"},
                                                         {&keeper, 30, "HARBOURS"},
                                                         {&scribe, 10, "BOAT"},
                                                         {&keeper, 25, "TIDES"}};
  for (auto [who, points, word] : words)
    world.database.run("INSERT INTO clubWords VALUES (?, ?, ?, ?, ?, '[]')",
                       {id, board, who->user, points, word});
  const Map reply = scribe.send("ClubBoardSync", {{"boardId", "0"}});
  const Value& awards = reply["board_stats"];
  EXPECT_EQ(awards["total_points"], 105);
  EXPECT_EQ(awards["best_play"], "QUIZ");
  EXPECT_EQ(awards["best_play_user"], scribe.user);
  EXPECT_EQ(awards["longest_word"], "HARBOURS");
  EXPECT_EQ(awards["longest_word_user"], keeper.user);
  EXPECT_EQ(awards["most_points_user"], keeper.user);
  EXPECT_EQ(awards["most_points"], 55);
  EXPECT_EQ(awards["most_points_word_count"], 2);
  EXPECT_EQ(reply["user_stats"]["points"], 50);
}

// The week is over, and nobody has looked at the club since.
TEST_F(ClubRights, WhoGoesAfterTheWeekStillGetsHisShare) {
  const int64_t event = LiveEvent::Current(world.tables, LiveEvent::ClubBoard, World::Now())->id;
  EventJoin{event, std::stoi(id), 8000000}.save(world);
  EXPECT_EQ(code(scribe, "ClubBoardSync", {{"boardId", "0"}}), 1);
  Rows rows(world);
  for (Client* player : {&penFriend, &scribe, &keeper})
    rows.row({"alliance", std::stoi(id)}, "event_stats", std::to_string(player->user))
        .set("word_count", 2);
  rows.save();
  Clock::App().utc += 8 * 86400;
  EXPECT_EQ(code(scribe, "AllianceLeave"), 1);
  EXPECT_EQ(code(boss, "AllianceKick", rank(penFriend, 0)), 1);
  for (Client* player : {&penFriend, &scribe, &keeper}) {
    Rows inbox(world);
    EXPECT_EQ(std::ranges::count(inbox.all(backend::player(player->user), "messages"), "7",
                                 [](Row* row) { return row->text("body"); }),
              1);
  }
}

TEST_F(ClubRights, WhoComesBackInTheSameWeekHasHisPointsAndHisShare) {
  const int64_t event = LiveEvent::Current(world.tables, LiveEvent::ClubBoard, World::Now())->id;
  EventJoin{event, std::stoi(id), 8000000}.save(world);
  EXPECT_EQ(code(boss, "ClubBoardSync", {{"boardId", "0"}}), 1);
  Rows rows(world);
  for (Client* member : {&scribe, &keeper})
    rows.row({"alliance", std::stoi(id)}, "event_stats", std::to_string(member->user))
        .set("score", 50)
        .set("word_count", 2);
  rows.save();
  for (Client* member : {&scribe, &keeper}) EXPECT_EQ(code(*member, "AllianceLeave"), 1);
  EXPECT_EQ(code(scribe, "AllianceJoin", {{"allianceId", id}, {"passcode", passcode}}), 1);
  EXPECT_EQ(clubRow("event_stats", std::to_string(scribe.user))["score"], 50);

  Clock::App().utc += 7 * 86400;
  EXPECT_EQ(code(boss, "AllianceSync"), 1);
  EventJoin{LiveEvent::Find(world.tables, event)->nextId(), std::stoi(id), 50}.save(world);
  Clock::App().utc += 7 * 86400;
  EXPECT_EQ(code(boss, "AllianceSync"), 1) << "a week of puzzles, without a word";
  for (auto [who, shares] : {std::pair(&scribe, 1), std::pair(&keeper, 0)}) {
    Rows inbox(world);
    EXPECT_EQ(std::ranges::count(inbox.all(player(who->user), "messages"), "7",
                                 [](Row* row) { return row->text("body"); }),
              shares);
  }
}

// Computer players are never idle, and would keep a rank for ever.
TEST_F(ClubRights, TheFoundersRankGoesToAPlayerWhoIsLeft) {
  Rows rows(world);
  Club club = Club::Find(world, rows, std::stoi(id)).value();
  for (int64_t computer : {372, 373}) club.admit(computer, 3);
  rows.save();
  EXPECT_EQ(code(keeper, "AllianceLeave"), 1);
  EXPECT_EQ(code(boss, "AllianceLeave"), 1);
  Rows after(world);
  EXPECT_TRUE(
      Club::Find(world, after, club.id())->hasLogged(Club::Entry::Left, {{"user", boss.user}}));
  EXPECT_EQ(code(penFriend, "AllianceFillMinRanks"), 1);
  EXPECT_EQ(rankOf(penFriend), 4) << "he is here";
}

TEST_F(ClubRights, AComputerPlayerLeadsOnlyUntilAPlayerHasSettledIn) {
  Rows rows(world);
  Club club = Club::Found(world, rows, "Dusty Pages", 372).value();
  rows.save();
  auto rankAfterAWeek = [&] {
    Clock::App().utc += 7 * 86400 + 1;
    for (auto command : {"AllianceTimedAutoPromote", "AllianceSync", "AllianceFillMinRanks"})
      EXPECT_EQ(code(stranger, command), 1);
    return Rows(world).row(club.owner(), "members", std::to_string(stranger.user)).whole("rank");
  };
  const std::string address = std::to_string(club.id());
  EXPECT_EQ(code(stranger, "AllianceJoin", {{"allianceId", address}, {"passcode", ""}}), 1);
  EXPECT_EQ(code(stranger, "AllianceFillMinRanks"), 1);
  EXPECT_EQ(Rows(world).row(club.owner(), "members", "372").whole("rank"), 4);
  EXPECT_EQ(rankAfterAWeek(), 4);
  EXPECT_EQ(Rows(world).row(club.owner(), "members", "372").whole("rank"), 3);
}

// Also where people have settled in, who may never come back.
TEST_F(ClubRights, ComputerPlayersCompeteAllWeekEvenWhileTheServerIsOff) {
  Rows rows(world);
  for (int64_t club = 1; club <= 6; ++club) Club::Find(world, rows, club)->admit(1000 + club, 4);
  rows.save();
  const LiveEvent week = *LiveEvent::Find(
      world.tables, LiveEvent::Current(world.tables, LiveEvent::ClubBoard, World::Now())->nextId());
  auto scoresAt = [&](int64_t time) {
    Clock::App().utc = double(time);
    SharedBoard::MoveInhabitants(world);
    std::vector<int64_t> scores;
    for (int64_t club = 1; club <= 6; ++club)
      scores.push_back(EventJoin::Enter(world, week.id, club).score);
    return scores;
  };
  // Where many people play, the others are quiet.
  for (int64_t club = 100; club < 200; ++club) EventJoin{week.id, club, 1}.save(world);
  const auto opening = scoresAt(week.start);
  auto middle = opening;
  for (int day = 1; day < 4; ++day) {
    const auto before = std::exchange(middle, scoresAt(week.start + day * 86400));
    EXPECT_NE(before, middle) << "nothing has happened on day " << day;
  }
  EXPECT_EQ(scoresAt(World::Now()), middle) << "nobody plays only because somebody looks";
  const auto end = scoresAt(week.end + 86400);
  for (size_t club = 0; club < end.size(); ++club) {
    EXPECT_LT(0, opening[club]) << club;
    EXPECT_LE(opening[club], middle[club]) << club;
    EXPECT_LT(opening[club], end[club]) << club;
    EXPECT_LT(end[club], 1500) << "people could not keep up with club " << club;
  }
  EXPECT_NE(middle, end);
}

// Or whoever invites enough of them would win.
TEST_F(ClubRights, InvitedComputerPlayersLayNoMoreWordsThanThePeopleOfTheClub) {
  Rows rows(world);
  for (int64_t computer = 372; computer < 400; ++computer)
    Club::Find(world, rows, std::stoi(id))->admit(computer);
  rows.save();
  Clock::App().utc += 7 * 86400;
  auto words = [&] {
    SharedBoard::MoveInhabitants(world);
    return world.database.run("SELECT count(*) FROM clubWords WHERE club = ?", {id})[0][0];
  };
  EXPECT_EQ(words(), 0);
  Rows week(world);
  week.row({"alliance", std::stoi(id)}, "event_stats", std::to_string(boss.user))
      .set("word_count", 2);
  week.save();
  Clock::App().utc += 4 * 86400;
  EXPECT_LE(words().toLong(), 2);
}
