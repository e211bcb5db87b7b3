/*
 * Checks how commands travel to the game server and what their replies do, against the FakeServer
 * that belongs to the Stage. A command from Server is signed, sent at once or queued, perhaps in a
 * batch with others, and repeated when the line fails. Its reply may set the clock and change rows
 * before the callback runs, or stop the game instead. The tests prepare answers by command name,
 * run frames or seconds, and then compare the recorded forms, whose order is the order of sending.
 * Commands without a prepared answer succeed with code 1.
 */
#include "base/Digest.h"
#include "base/Json.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "server/commands/Server.h"
#include "server/reports/BigData.h"
#include "server/start/Config.h"
#include "server/transport/ServerTime.h"
#include "support/Stage.h"

namespace {
using Texts = std::vector<std::string>;

class TransportTest : public testing::Test {
 protected:
  TransportTest() {
    // The signature depends on both texts, so the expected values below hold for these two alone.
    Config::SignSuffix = "abcdef";
    Config::SignPrefix = "xyz";
    OstrandAuthorityServer::Singleton().auth = "tok";
    OstrandAuthorityServer::Singleton().addDef(
        "user", Map{{"users", List()}, {"currencies", List{"type"}}});
  }
  Texts forms() {
    Texts names;
    for (const auto& form : server.forms) names.push_back(form.command);
    return names;
  }
  // One instruction as a reply carries it in "ins": it writes the currency row of this type for
  // user 100, the user whose rows currencies() reads.
  static Value update(int type, int amount) {
    return Map{
        {"0", "update"},
        {"meta",
         Map{{"object", "user"}, {"object_id", 100}, {"row_set", "currencies"}, {"key", type}}},
        {"data", Map{{"type", type}, {"amount", amount}}}};
  }
  static OstrandRowSet& currencies() {
    return OstrandAuthorityServer::Singleton().get<User>(100)->getRowSet("currencies");
  }

  Stage stage;
  FakeServer& server = stage.server();
};

// What is signed is each name followed by its value, in sorted order and without separators. The
// last check relies on this: a_ 1, a1 2, ab x, aB 3, b 5 join to a_1a12abxaB3b5, and the single
// field a_1a12ab with the value xaB3b5 gives the same text. If sorting or joining changes, the two
// signatures part.
TEST_F(TransportTest, SignsTheFormsAsTheServerDoes) {
  Map fields{{"spellType", "7"}, {"c", "SpellBuy"}, {"auth", "tok"},
             {"v", "1.1"},       {"b", "3"},        {"_t", "1700000000"}};
  EXPECT_EQ(ServerRequest::MakeSig(fields), "a98e3b1a");
  // A form that already has its signature must sign to the same value, so "sig" itself is left
  // out. That lets a repeated form be signed anew in place.
  fields.set("sig", "a98e3b1a");
  EXPECT_EQ(ServerRequest::MakeSig(fields), "a98e3b1a");
  EXPECT_EQ(ServerRequest::MakeSig(
                {{"batches", R"([{"spellType":"7","c":"SpellBuy"},{"c":"CurrencySync"}])"},
                 {"c", "Batch"},
                 {"auth", "tok"},
                 {"v", "1.1"},
                 {"b", "3"},
                 {"_t", "1700000000"}}),
            "23fd7e0f");
  // "_" before digits before letters, of which case counts last.
  EXPECT_EQ(
      ServerRequest::MakeSig({{"aB", "3"}, {"a1", "2"}, {"a_", "1"}, {"ab", "x"}, {"b", "5"}}),
      ServerRequest::MakeSig({{"a_1a12ab", "xaB3b5"}}));
}

// CurrencySync goes out at once and the others queue behind it, but TutorialStep travels beside
// the queue. When the queue moves on, the two neighbouring spell commands share a batch, while
// SalePackageClaim and ClubInfo go alone. Each command in a batch still gets its own code and
// callback.
TEST_F(TransportTest, CommandsThatWaitTravelTogether) {
  server.answer("SpellSell", Map{{"code", -104}});
  Texts answered;
  auto note = [&](const Held<ServerRequest>& request) {
    answered.push_back(request->method() + std::to_string(request->code()));
  };
  server.answer("SpellBuy", Map{{"code", -4}});
  // Braces, because with round brackets this would declare a variable called note.
  Server::CurrencySync{note};
  Server::SpellBuy(7, note);
  Server::SpellSell(8, note);
  Server::SalePackageClaim(1, note);
  Server::ClubInfo{note};
  Server::TutorialStep("mainTutorial", 3, -1, note);
  EXPECT_EQ(forms(), (Texts{"CurrencySync", "TutorialStep"}))
      << "One at a time, except what cannot wait";
  stage.frame(5);
  EXPECT_EQ(forms(),
            (Texts{"CurrencySync", "TutorialStep", "Batch", "SalePackageClaim", "ClubInfo"}));
  EXPECT_EQ(answered, (Texts{"CurrencySync1", "TutorialStep1", "SpellBuy-4", "SpellSell-104",
                             "SalePackageClaim1", "ClubInfo1"}));
  // Inside a batch a command keeps its own fields and its name; session, version, time and
  // signature belong to the form around it.
  EXPECT_EQ(server.forms[2].fields["batches"].text(),
            R"([{"spellType":"7","c":"SpellBuy"},{"spellType":"8","c":"SpellSell"}])");

  EXPECT_TRUE(std::ranges::any_of(stage.log(), [](const std::string& line) {
    return line.starts_with("The server does not know SpellSell");
  }));

  server.forms.clear();
  // With this switch on, even commands that went alone above are held back and batched, so nothing
  // leaves before the next frames.
  Config::BatchServerRequests = true;
  Server::CurrencySync();
  Server::ClubInfo();
  EXPECT_TRUE(forms().empty());
  stage.frame(3);
  EXPECT_EQ(forms(), Texts{"Batch"});
}

// Or turns would last longer here than for the opponent.
TEST_F(TransportTest, AnAnswerThatWasLongOnItsWaySetsNoClockBack) {
  // The clock stands near 1010 after the ten seconds. A reply that says 1002 but was 8 seconds on
  // its way may mean up to 1010, so the clock is left as it is. With 0.1 seconds of travel the
  // clock is plainly ahead and goes back to 1002.
  ServerTime::set(1000);
  stage.run(10);
  ServerTime::set(1002, 8);
  EXPECT_GE(ServerTime::Now(), 1009);
  ServerTime::set(1002, 0.1);
  EXPECT_EQ(ServerTime::Now(), 1002);
}

// SpellSell shares a batch with SpellBuy and is put off by its code. It goes out again in a batch
// of its own, ahead of SalePackageClaim, which keeps the order in which the player acted. Its
// callback runs once, not for the postponement.
TEST_F(TransportTest, WhatTheServerPutsOffGoesOutAgainBeforeAnythingElse) {
  constexpr int later = -106;
  server.answer("SpellSell", Map{{"code", later}});
  Texts answered;
  auto note = [&](const Held<ServerRequest>& request) { answered.push_back(request->method()); };
  Server::CurrencySync{note};
  Server::SpellBuy(7, note);
  Server::SpellSell(8, note);
  Server::SalePackageClaim(1, note);
  stage.frame(5);
  EXPECT_EQ(forms(), (Texts{"CurrencySync", "Batch", "Batch", "SalePackageClaim"}));
  EXPECT_EQ(server.forms[2].fields["batches"].text(), R"([{"spellType":"8","c":"SpellSell"}])");
  EXPECT_EQ(answered, (Texts{"CurrencySync", "SpellBuy", "SpellSell", "SalePackageClaim"}));
}

// The session is fixed when the command is given, not when it leaves the queue. SpellBuy(7) is
// still waiting when the session changes and yet goes with "tok". The two purchases travel apart,
// as one form carries one session.
TEST_F(TransportTest, ACommandGoesOutForThePlayerWhoGaveIt) {
  Server::CurrencySync();
  Server::SpellBuy(7);
  OstrandAuthorityServer::Singleton().auth = "another";
  Server::SpellBuy(8);
  stage.frame(4);
  std::map<std::string, std::string> sessions;
  // CurrencySync has no spellType and so stands under the empty name.
  for (const auto& form : server.forms)
    sessions[std::string(form.fields["spellType"].text())] = form.fields["auth"].text();
  EXPECT_EQ(sessions,
            (std::map<std::string, std::string>{{"", "tok"}, {"7", "tok"}, {"8", "another"}}));
}

TEST_F(TransportTest, RepeatsWhatFailsUntilThePlayerDecides) {
  int answers = 0;
  std::function<void()> retry;
  ServerRequest::OnSocketError->listen(nullptr,
                                       [&](std::function<void()> again) { retry = again; });
  // Four attempts of the first series and one after the first retry use up the five failures, so
  // the second retry gets through.
  server.failures = 5;
  BigData::Log("first", {});
  stage.frame();
  BigData::Log("second", {});
  Server::CurrencySync([&](const auto&) { ++answers; });

  // Returns the number of attempts since the start of the test, not those within the given
  // seconds.
  auto attemptsAfter = [&](float seconds) {
    stage.run(seconds);
    return int(server.forms.size());
  };
  // The sums of the seconds matter: two attempts by 0.1, still two at 0.9, the third by 1.1, none
  // more at 4.9, the fourth by 5.2. After that the player is asked, and a whole minute brings no
  // further attempt.
  EXPECT_EQ(attemptsAfter(0.1f), 2);
  EXPECT_EQ(attemptsAfter(0.8f), 2);
  EXPECT_EQ(attemptsAfter(0.2f), 3);
  EXPECT_EQ(attemptsAfter(3.8f), 3);
  EXPECT_EQ(attemptsAfter(0.3f), 4);
  ASSERT_TRUE(retry);
  EXPECT_EQ(attemptsAfter(60), 4);
  const Map first = server.forms.front().fields, last = server.forms.back().fields;
  // A repeated form gets the current time, here 5 seconds later, and therefore a new signature.
  EXPECT_EQ(last["_t"].toInt(), first["_t"].toInt().value() + 5);
  EXPECT_EQ(last["sig"].text(), ServerRequest::MakeSig(last));
  // The records travel in the form as a JSON list in Base64.
  auto records = [](const Map& fields) {
    return Json::Read(*Digest::FromBase64(fields["_bd"].text()))->size();
  };
  EXPECT_EQ(records(first), 1u);
  EXPECT_EQ(records(last), 2u) << "Records that the lost attempt took along come again";

  // Empties retry before calling it, so the next assertion can hold only if the player is asked
  // again. This time a single failure is enough for that.
  std::exchange(retry, {})();
  stage.frame(2);
  ASSERT_TRUE(retry);
  EXPECT_EQ(answers, 0);
  retry();
  stage.frame(4);
  EXPECT_EQ(answers, 1);
}

// Without a reply the command counts as failed between 14.9 and 15.2 seconds. The server speaks
// again before that, so the second attempt is answered.
TEST_F(TransportTest, SilenceIsAFailure) {
  server.silent = true;
  Server::CurrencySync();
  stage.run(14.9f);
  EXPECT_EQ(server.forms.size(), 1u);
  server.silent = false;
  stage.run(0.3f);
  EXPECT_EQ(server.forms.size(), 2u);
}

// The callback reads the row that its own reply wrote, which works only if rows are changed first.
// The unknown instruction is reported and skipped, and the one after it still applies. The time
// does not fit into 32 bits with a sign, so the clock needs a wider type.
TEST_F(TransportTest, RepliesSetTheClockThenTheRowsThenCallBack) {
  currencies().create(Map{{"type", 9}, {"amount", 1}}, 9);
  server.answer("CurrencySync", Map{{"code", 1},
                                    {"time", "4000000000"},
                                    {"rowSets", List{Value(List{"user", 100, "currencies"})}},
                                    {"ins", List{Map{{"0", "Odd"}}, update(7, 250)}}});
  stage.expectError("Instruction unknown Odd");
  int seen = 0;
  Server::CurrencySync([&](const auto&) { seen = currencies().get(7)->getInt("amount"); });
  stage.frame(2);
  EXPECT_EQ(seen, 250);
  EXPECT_FALSE(currencies().get(9)) << "A listed row set holds exactly what the reply wrote";
  EXPECT_EQ(ServerTime::Now(), 4000000000);
}

TEST_F(TransportTest, AScreenCanHoldBackWhatRepliesChange) {
  int amount = 0, callbacks = 0;
  server.answer("CurrencySync", [&](const Map&) {
    return Map{{"code", 1}, {"ins", List{update(7, ++amount)}}};
  });
  auto send = [&] {
    Server::CurrencySync([&](const auto&) { ++callbacks; });
    stage.frame(2);
  };
  // Two holds at once, and changes wait until both are over. The second is given 10 seconds, after
  // which it ends without being released.
  auto first = ServerRequest::ProcessResponsesPause(0),
       second = ServerRequest::ProcessResponsesPause(10);
  send();
  send();
  // Callbacks are not held back, only the changes to rows. A callback during a pause may therefore
  // not find what its reply wrote.
  EXPECT_EQ(callbacks, 2);
  int seen = 0;
  // Takes its place among the waiting replies: it sees the amount 2 of the second, although the
  // third has set 3 by the time the test looks.
  ServerRequest::AfterProcessing([&] { seen = currencies().get(7)->getInt("amount"); });
  send();
  first();
  // Releasing the same hold twice counts once; otherwise this would end the other hold too.
  first();
  EXPECT_FALSE(currencies().get(7));
  stage.run(10);
  EXPECT_EQ(currencies().get(7)->getInt("amount"), 3) << "Ends by itself";
  EXPECT_EQ(seen, 2);
  // A release that comes after the hold has run out changes nothing.
  second();
  EXPECT_FALSE(ServerRequest::ProcessResponsesPaused());
}

TEST_F(TransportTest, IsBusyWithoutAGapUntilTheQueueIsEmpty) {
  std::string counts;
  ServerRequest::OnActiveRequestCountChanged->listen(
      nullptr, [&](int now) { counts += std::to_string(now); });
  ServerBase::GetMe();
  ServerBase::GetMe();
  stage.frame(6);
  // One command, two commands, one left, none. A 0 between the two would make the game look idle
  // while work still waits.
  EXPECT_EQ(counts, "1210");
}

TEST_F(TransportTest, SomeRepliesStopTheGame) {
  int callbacks = 0, old = 0, active = 0;
  std::string banned;
  auto count = [&](const auto&) { ++callbacks; };
  ServerRequest::OnOldVersion->listen(nullptr, [&] { ++old; });
  ServerRequest::OnUserBanned->listen(nullptr, [&](const std::string& reason, int64_t until) {
    banned = reason + " " + std::to_string(until);
  });
  ServerRequest::OnActiveRequestCountChanged->listen(nullptr, [&](int now) { active = now; });
  server.answer("TutorialStep", Map{{"user_banned", -1}, {"ban_reason", "Spam"}, {"code", 1}});
  // The field's presence is what counts, as its value is false and the game still stops. The time
  // in the same reply is not taken over, nor is the callback run.
  server.answer("ClubInfo", Map{{"old_version", false}, {"time", 500}, {"code", 1}});
  Server::TutorialStep("a", 1, -1, count);
  stage.frame(2);
  EXPECT_EQ(banned, "Spam -1");
  Server::ClubInfo{count};
  Server::CurrencySync{count};
  stage.frame(5);
  EXPECT_EQ(old, 1);
  EXPECT_EQ(callbacks, 0);
  EXPECT_EQ(active, 0);
  EXPECT_LT(ServerTime::Now(), 500);
  EXPECT_EQ(forms(), (Texts{"TutorialStep", "ClubInfo"})) << "The queue stays shut";
}

// A ban keeps the refused commands and those behind them instead of failing them. Asking again
// sends a single command, ClubInfo; its refusal is the third notice. Waiting commands do not count
// as active.
TEST_F(TransportTest, WhatABannedPlayerAsksForWaitsUntilTheServerLetsHimIn) {
  const Map ban{{"user_banned", 100000}, {"ban_reason", "Spam"}};
  int notices = 0, active = 0;
  ServerRequest::OnUserBanned->listen(nullptr, [&](const auto&, int64_t) { ++notices; });
  ServerRequest::OnActiveRequestCountChanged->listen(nullptr, [&](int now) { active = now; });
  Texts answered;
  auto note = [&](const Held<ServerRequest>& request) { answered.push_back(request->method()); };
  for (auto command : {"ClubInfo", "TutorialStep"}) server.answer(command, ban);
  Server::ClubInfo{note};
  Server::TutorialStep("a", 1, -1, note);  // beside the queue
  Server::CurrencySync{note};
  stage.frame(5);
  ServerRequest::AskWhetherStillBanned();
  stage.frame(5);
  EXPECT_EQ(forms(), (Texts{"ClubInfo", "TutorialStep", "ClubInfo"})) << "One asks for all";
  EXPECT_EQ(notices, 3);
  EXPECT_EQ(active, 0);

  for (auto command : {"ClubInfo", "TutorialStep"}) server.answer(command, Map{{"code", 1}});
  // Two failures are followed by a third attempt about a second later, so the 2 seconds below
  // suffice.
  server.failures = 2;  // the line is away for a moment
  ServerRequest::AskWhetherStillBanned();
  stage.run(2);
  // Sorted, so the test does not depend on the order in which the released commands are answered.
  std::ranges::sort(answered);
  EXPECT_EQ(answered, (Texts{"ClubInfo", "CurrencySync", "TutorialStep"}));
  EXPECT_EQ(active, 0);
}

TEST_F(TransportTest, ABrokenReplyOrCallbackStopsNothing) {
  stage.expectError("Error parsing server response");
  stage.expectError("EXCEPTION: Oh");
  // An array instead of an object, no text at all, and an object that breaks off. The callback
  // runs for each with code 0, then throws, and the next round shows that commands still go out.
  for (const char* text : {"[]", "", "{\"code\": 1"}) {
    server.answer("ClubInfo", text);
    int code = -1;
    Server::ClubInfo([&](const Held<ServerRequest>& request) {
      code = request->code();
      throw std::runtime_error("Oh");
    });
    stage.frame(4);
    EXPECT_EQ(code, 0);
    EXPECT_EQ(server.sent("ErrorLog")["command"].text(), "Error parsing server response");
  }
  // Now the error report gets a broken reply as well. If that caused another report, the number of
  // forms would keep growing through the second ten frames.
  server.answer("ErrorLog", "[]");
  Server::ClubInfo();
  stage.frame(10);
  size_t forms = server.forms.size();
  stage.frame(10);
  EXPECT_EQ(server.forms.size(), forms) << "A report that fails causes no other";
}

TEST_F(TransportTest, FieldsTravelAsTexts) {
  Server::GameAfter(120, 90, 0.5f, 2, 1, 301, {"CAT", "Ü\"B"}, true, "room");
  Server::FacebookGiftSent({"4", "5"});
  Server::AllianceKickAuto({"4", "5"});
  Server::CurrencyTopUp(std::map<int, int>{{3, 100}});
  Server::ClubTileDiscard(7);
  Server::SpellOffered({4, 9});
  // The extra fields may add to the command's own but not replace them: logOnly arrives as "0" in
  // spite of the "1" given here, while "more" is passed on.
  Server::IAPProcess("{}", 4, -1, nullptr, {{"logOnly", "1"}, {"more", "x"}});
  Server::TypesGetCachable({{"settings", "abc"}, {"spells", ""}});
  Server::ReferralAttribution({});
  Server::AvatarUpload("PNG");
  Server::EventLeadersByType(2, nullptr, 0, 30, true, false);
  stage.frame(8);
  // Lists have no common form: some commands join the parts with commas, others send JSON, with or
  // without quotes round the numbers. ClubTileDiscard makes a list of its single id.
  const std::tuple<const char*, const char*, Value> cases[] = {
      {"GameAfter", "win", "0.5"},
      {"GameAfter", "playedWords", R"(["CAT","Ü\"B"])"},
      {"GameAfter", "isChallenge", "1"},
      {"FacebookGiftSent", "who", "4,5"},
      {"AllianceKickAuto", "userIds", R"(["4","5"])"},
      {"CurrencyTopUp", "map", R"({"3":"100"})"},
      {"ClubTileDiscard", "clubTileIds", "[7]"},
      {"SpellOffered", "spells", "[4,9]"},
      {"IAPProcess", "logOnly", "0"},
      {"IAPProcess", "more", "x"},
      {"TypesGetCachable", "settings_hash", "abc"},
      {"TypesGetCachable", "spells_hash", ""},
      {"ReferralAttribution", "userid", {}},
      {"EventLeaders", "byType", "1"},
  };
  for (const auto& [command, field, value] : cases)
    EXPECT_EQ(server.sent(command)[field], value) << command << field;
  // The upload was asked for near the end but is the second form, so it does not wait in the
  // queue.
  EXPECT_EQ(server.forms[1].files, (RequestMaker::Files{{"avatar", "PNG"}}));
}
}  // namespace
