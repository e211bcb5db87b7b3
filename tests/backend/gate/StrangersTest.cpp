// What somebody may do to people who do not know him, and how soon.
#include <gtest/gtest.h>

#include <deque>

#include "backend/Commands.h"
#include "backend/World.h"
#include "backend/gate/Gate.h"
#include "backend/people/Channel.h"
#include "backend/store/Samples.h"
#include "base/Clock.h"
#include "base/Json.h"
#include "support/Client.h"

using namespace backend;

namespace {
struct Ear : Socket {
  void send(std::string text) override {
    ++heard[std::string(Json::Read(text)->map()["c"].text())];
  }
  void close() override {}
  std::string address() const override { return home; }
  std::map<std::string, int> heard;
  std::string home;
};

class Strangers : public testing::Test {
 protected:
  Client& join(const std::string& address = "") {
    meet(address).signIn("device " + std::to_string(players.size() - 1));
    return players.back();
  }
  Client& meet(const std::string& address) {
    auto post = [this, address](const std::string& path, const Map& fields) {
      Form form{fields, ""};
      form.address = address;
      return Json::ReadOrNone(path == "/index.php" ? gate.command(form) : gate.signIn(form));
    };
    return players.emplace_back(world.keys, post);
  }
  bool write(Client& from, const Client& to) {
    const Map letter{{"userId", std::to_string(to.user)}, {"message", "Hello"}, {"replyTo", "-1"}};
    return from.send("MessageCompose", letter)["code"] == 1;
  }
  void connect(Ear& ear, Client& client) {
    const Value key = toldRow(client.send("ChatKeyReset"), client.user, "personal")["chat_key"];
    tell(ear, {{"c", "auth"}, {"userId", std::to_string(client.user)}, {"key", key}});
  }
  void tell(Ear& ear, const Map& message) { channel.received(ear, Json::Write(message)); }

  DataFolder folder;
  World world{"http://127.0.0.1:8080"};
  Gate gate{world};
  Channel channel{world};
  std::deque<Client> players;
};
}  // namespace

TEST_F(Strangers, FillNobodysInboxEvenTogether) {
  Client &mira = join(), &pip = join();
  Rows rows(world);
  for (auto [one, other] : {std::pair(mira.user, pip.user), {pip.user, mira.user}})
    rows.row(player(one), "friends", std::to_string(other)).set("state", "Friend");
  rows.save();
  int arrived = 0;
  for (int guest = 0; guest < 20; ++guest)
    for (int letter = 0; letter < 30; ++letter)
      arrived += write(players.size() < 22u + size_t(guest) ? join() : players.back(), mira);
  EXPECT_LE(arrived, 30);
  EXPECT_TRUE(write(pip, mira)) << "a friend";

  Client& postman = join();
  int reached = 0;
  for (int i = 0; i < 20; ++i) reached += write(postman, join());
  EXPECT_EQ(reached, 10);
  Clock::App().utc += 60;
  EXPECT_TRUE(write(postman, join()));
}

TEST_F(Strangers, CanAlwaysWriteToAComputerPlayer) {
  Client computer = join();
  computer.user = Samples::FirstInhabitant;
  for (int letter = 0; letter < 40; ++letter) EXPECT_TRUE(write(join(), computer)) << letter;
}

TEST_F(Strangers, BefriendComputerPlayersAtThePaceOfAPerson) {
  Client& mira = join();
  int friends = 0;
  for (int64_t id = Samples::FirstInhabitant; id <= Samples::LastInhabitant; ++id)
    friends += mira.send("FriendListAsk", {{"userId", std::to_string(id)}})["code"] == Done;
  EXPECT_EQ(friends, 20);
}

TEST_F(Strangers, AreHeardAsOftenAsAPersonSpeaksAndTaps) {
  Ear mira, pip;
  Client &host = join(), &guest = join();
  connect(mira, host);
  connect(pip, guest);
  for (int second = 0; second < 10; ++second, ++Clock::App().utc) {
    for (int i = 0; i < 15; ++i) {
      tell(pip, {{"c", "speak"}, {"room", "global.en"}, {"body", "Me again"}});
      tell(pip, {{"c", "p2p"}, {"cmd", "HI"}, {"to", std::to_string(host.user)}, {"seq", "1"}});
    }
  }
  EXPECT_LE(mira.heard["said"], 15);
  EXPECT_LE(mira.heard["p2p"], 25);
  Clock::App().utc += 60;
  mira.heard = {};
  for (int line = 0; line < 8; ++line)
    tell(pip, {{"c", "speak"}, {"room", "global.en"}, {"body", "A fast talker"}});
  EXPECT_EQ(mira.heard["said"], 8);
}

TEST_F(Strangers, OfOneAddressDoNotCoverAScreenAndShutNobodyOut) {
  Ear mira;
  const std::string host = std::to_string(join().user);
  connect(mira, players.front());
  auto greet = [&](Ear& guest, const std::string& whom) {
    tell(guest, {{"c", "p2p"}, {"cmd", "HI"}, {"to", whom}, {"seq", "1"}});
  };
  std::deque<Ear> crowd(10);
  for (Ear& guest : crowd) {
    guest.home = "192.0.2.7";
    connect(guest, join());
  }
  for (int second = 0; second < 60; ++second, ++Clock::App().utc) greet(crowd.front(), host);
  const int fromOne = mira.heard["p2p"];
  greet(crowd.back(), host);
  EXPECT_EQ(mira.heard["p2p"], fromOne + 1);
  auto greetAll = [&](int seconds) {
    for (; seconds; --seconds, ++Clock::App().utc)
      for (Ear& guest : crowd) greet(guest, host);
  };
  greetAll(5);
  Ear other;
  other.home = "192.0.2.8";
  connect(other, join());
  const int fromCrowd = mira.heard["p2p"];
  greet(other, host);
  EXPECT_EQ(mira.heard["p2p"], fromCrowd + 1);
  greetAll(55);
  EXPECT_LE(mira.heard["p2p"], 30);

  const int64_t computer = Samples::FirstInhabitant;
  for (int i = 0; i < 30; ++i) {
    Rows rows(world);
    rows.row(player(computer), "users").set("last_request", World::Now());
    rows.save();
    connect(crowd.emplace_back(), join());
    greet(crowd.back(), std::to_string(computer));
  }
  Clock::App().utc += 2;
  channel.waveBack();
  EXPECT_EQ(crowd.back().heard["p2p"], 1) << "computer players wave back to everybody";
}

TEST_F(Strangers, OfOneAddressTalkToTheWorldAsAWholeClassAndNoFaster) {
  Ear mira;
  connect(mira, join());
  std::deque<Ear> pupils(30);
  for (Ear& pupil : pupils) {
    pupil.home = "192.0.2.7";
    connect(pupil, join());
  }
  auto sayAll = [&] {
    mira.heard = {};
    for (Ear& pupil : pupils)
      tell(pupil, {{"c", "speak"}, {"room", "global.en"}, {"body", "Hello"}});
    return mira.heard["said"];
  };
  EXPECT_EQ(sayAll(), 30);
  Clock::App().utc += 30;
  EXPECT_EQ(sayAll(), 30) << "twice a minute";
  int said = 0;
  for (int second = 0; second < 60; ++second, ++Clock::App().utc) said += sayAll();
  EXPECT_LE(said, 120);
}

TEST(Patience, IsNotLostToAClockThatIsSetBack) {
  constexpr double now = 1700000000, dayBefore = now - 86400;
  Patience patience;
  for (double time : {now, dayBefore}) {
    for (int i = 0; i < 5; ++i) patience.allows("line", 3, 2, time);
    EXPECT_FALSE(patience.allows("line", 3, 2, time));
    EXPECT_TRUE(patience.allows("line", 3, 2, time + 2));
  }
}

// Else one member of a club could cover the screens of all others.
TEST_F(Strangers, AreNotTheOnlyOnesWhoToastNoFasterThanAPerson) {
  Ear mira, pip;
  connect(mira, join());
  connect(pip, join());
  Rows rows(world);
  for (const Client& member : players) rows.row(player(member.user), "users").set("alliance", 7);
  rows.save();
  const std::string mate = std::to_string(players[0].user);
  for (int second = 0; second < 10; ++second, ++Clock::App().utc)
    for (int i = 0; i < 15; ++i)
      tell(pip, {{"c", "p2p"}, {"cmd", "HI"}, {"to", mate}, {"seq", "1"}});
  EXPECT_GE(mira.heard["p2p"], 20);
  EXPECT_LE(mira.heard["p2p"], 25);
}

TEST_F(Strangers, ComeFromOneAddressAsAWholeSchoolAndNoFaster) {
  int joined = 0;
  for (int pupil = 0; pupil < 150; ++pupil) joined += join("192.0.2.7").user != 0;
  EXPECT_EQ(joined, 100);
  EXPECT_EQ(players.back().signIn("device 149")["code"], TooManyPlayers);
  EXPECT_TRUE(join("192.0.2.8").user);
  EXPECT_EQ(players[0].signIn("device 0")["code"], 1) << "who has been here before";
  Clock::App().utc += 20;
  EXPECT_TRUE(join("192.0.2.7").user);
}

TEST_F(Strangers, CannotUseUpTheLettersOfWhoeverElseCannotSignIn) {
  const Map letter{{"title", "Help"},
                   {"type", ""},
                   {"message", "I cannot get in"},
                   {"replyEmail", "a@b.example"},
                   {"name", "Somebody"},
                   {"platform", ""},
                   {"device", ""},
                   {"version", ""}};
  int written = 0;
  for (int i = 0; i < 30; ++i)
    written += meet("192.0.2.7").send("SendSupportEmail", letter)["code"] == 1;
  EXPECT_EQ(written, 20);
  EXPECT_EQ(meet("192.0.2.8").send("SendSupportEmail", letter)["code"], 1);
}
