// Two devices play random matches against each other through the real backend. Their lines break
// for up to two minutes, the apps are killed now and then, and so is the server. After every turn,
// and whenever the room is quiet, they have to hold the very same match; in the end the server's
// books say what it came to, and only who was away for too long has lost by that.
//
// DUEL=1-1000 plays the matches of these seeds.
#include <cmath>

#include "base/Files.h"
#include "base/Log.h"
#include "match/duel/Seat.h"
#include "support/RealGame.h"
#include "support/Seeds.h"

namespace {
class Referee {
 public:
  explicit Referee(int seed) : _seed(seed), _random(uint64_t(seed)) {}

  // What went wrong, or "".
  std::string play() {
    constexpr double longestMatch = 2500;
    while (_fault.empty() && !(_seats[0].hasEnded && _seats[1].hasEnded)) {
      if (now() > RealGame::Noon + longestMatch)
        return "The match hangs: " +
               Json::Write(List{_seats[0].report["phase"], _seats[1].report["phase"]});
      step();
    }
    until("the reports", [&] { return !inMatch(_seats[0]) && !inMatch(_seats[1]); });
    if (_fault.empty()) checkBooks();
    return _fault;
  }

  // One line breaks for up to so many seconds between the meeting and the first turn. However that
  // ends, they play against each other, or each against somebody else.
  std::string beginDespiteACut(double longest) {
    auto bothAre = [&](const char* phase) { return _seats[0].is(phase) && _seats[1].is(phase); };
    _areTogether = false;  // until it is known
    until("the meeting", [&] { return bothAre("in a room"); });
    until("the cut", [&, at = now() + _random.real(0, 8)] { return now() > at; });
    const double unnoticed = std::min(longest, 8.0);
    _seats[_random.whole(0, 2)].link.cut(_random.real(0, unnoticed), _random.real(0, unnoticed),
                                         _random.real(0, longest));
    until("the first turn", [&] { return bothAre("playing"); });
    auto plays = [&](int one, int other) {
      return _seats[one].report["against"] == _seats[other].report["user"];
    };
    if (plays(0, 1) != plays(1, 0)) _fault += "One plays against nobody\n";
    return _fault;
  }

  // Two who are on the main screen, alone on the server. The second presses Play so much later.
  std::string meetByPlay(double secondsApart) {
    _amongFriends = true;  // on a good network
    Seat &ann = _seats[0], &bob = _seats[1];
    until("the start", [&] { return ann.is("started") && bob.is("started"); });
    for (Seat& seat : _seats) {
      _game.backend.change([&](backend::Rows& rows) {
        rows.row(backend::player(user(seat)), "personal").set("mainTutorial", 1);
      });
      wish(seat, {{"enter", "contextMain"}});
    }
    const Map play{{"touch", "sharedPanelPlay/play"}};
    wish(ann, play);
    until("the second", [&, begin = now() + secondsApart] { return now() >= begin; });
    wish(bob, play);
    until("the match", [&] { return ann.is("playing") && bob.is("playing"); });
    if (ann.report["against"] != bob.report["user"] || bob.report["against"] != ann.report["user"])
      _fault += "They have missed each other\n";
    return _fault;
  }

  // Two friends on a good network: a challenge played to its end, and a rematch that is given up
  // too early to count.
  std::string challengeAndRematch() {
    _amongFriends = true;
    Seat &ann = _seats[0], &bob = _seats[1];
    auto bothAre = [&](const char* phase) {
      until(phase, [&] { return ann.is(phase) && bob.is(phase); });
    };
    auto rowOf = [&](Seat& seat, const char* set, const char* key) {
      return _game.backend.row(seat.report["user"].toLong().value_or(0), set, key);
    };
    bothAre("started");
    for (Seat& seat : _seats) wish(seat, {{"enter", "contextMain"}});
    until("the channel", [&, end = now() + 5] { return now() > end; });
    wish(ann, {{"challenge", bob.report["user"]}});
    wish(bob, {{"touch", "StateIncoming/accept"}});
    bothAre("playing");
    bothAre("over");
    for (Seat& seat : _seats) wish(seat, {{"see", "sharedTierProgress"}});
    for (Seat& seat : _seats) wish(seat, {{"touch", "sharedTierProgress/buttons/rematch"}});

    _handsOff = true;
    _endedTurns.clear();
    bothAre("playing");
    for (const char* path :
         {"sharedScoreboard/settings", "buttons/surrender", "modalConfirm/buttons/okay"})
      wish(ann, {{"touch", path}});
    for (Seat& seat : _seats) wish(seat, {{"see", "contextMain"}});
    for (Seat& seat : _seats) {
      if (rowOf(seat, "stats", "plays")["c"] != 1) _fault += "Not exactly one match has counted\n";
      if (rowOf(seat, "personal", "")["in_room"] != "0") _fault += "A player is still in a match\n";
    }
    return _fault;
  }

 private:
  static constexpr float Step = 0.25f;
  static constexpr double Patience = 60;  // after which an absence loses the match

  int64_t user(const Seat& seat) const { return seat.report["user"].toLong().value_or(0); }
  bool inMatch(const Seat& seat) {  // no room has so short a name as what stands for none
    return _game.backend.row(user(seat), "personal")["in_room"].text().size() > 2;
  }

  bool meetAsFriends() const { return _seed % 3 == 0; }  // in a room of their own

  void checkBooks() {
    // Friends get nothing for a match that ends before its last round.
    const size_t lastRound = 8;
    const bool counts = !meetAsFriends() || _seats[0].endedTurns.size() >= lastRound ||
                        _seats[1].endedTurns.size() >= lastRound;
    int64_t wins[2], points[2];
    for (int i : {0, 1}) {
      auto count = [&](const char* what) {
        return _game.backend.row(user(_seats[i]), "stats", what)["c"].toLong().value_or(0);
      };
      if (count("plays") != counts)
        _fault += "The match counts " + std::to_string(count("plays")) + " times\n";
      wins[i] = count("wins");
      points[i] = count("total_points");
    }
    if (wins[0] + wins[1] > 1) _fault += "Both have won\n";
    for (int i : {0, 1})
      if (std::string_view said = _seats[i].verdict;
          counts && (said == "You Win!") != (wins[i] == 1))
        _fault += "Player " + std::to_string(i + 1) + " reads \"" + std::string(said) +
                  "\" and has " + std::to_string(wins[i]) + " wins\n";
    const bool isWhole = _seats[0].endedTurns.size() == 10 && _seats[1].endedTurns.size() == 10;
    const bool mayBeShort =
        std::max(_seats[0].longestAbsence, _seats[1].longestAbsence) > Patience - 15;
    if (!isWhole && !mayBeShort) _fault += "The match has ended early\n";
    if (isWhole && points[0] != points[1] && wins[points[1] > points[0]] != 1)
      _fault += "The better one has not won\n";
  }

  static double now() { return Clock::App().utc; }

  void until(const std::string& what, const std::function<bool()>& done) {
    for (const double end = now() + 900; _fault.empty() && !done(); step())
      if (now() > end) _fault = "Waited in vain for " + what + "\n";
  }

  void wish(Seat& seat, const Map& what) {
    if (!_fault.empty()) return;
    seat.wish = what;
    until(Json::Write(what), [&] { return seat.wish.isNone(); });
    if (!_fault.empty()) _fault += std::string(seat.report["obstacle"].text());
  }

  void step() {
    _game.frame(1, Step);
    for (Seat& seat : _seats) {
      if (!_amongFriends) makeTrouble(seat);
      seat.link.serve();
    }
    killServer();
    _game.backend.step();

    bool quiet = std::ranges::all_of(
        _seats, [](Seat& seat) { return seat.is("playing") && seat.link.quietFor() > 1; });
    bool show = quiet && !std::exchange(_shown, true);
    if (!quiet) _shown = false;
    for (Seat& seat : _seats)
      if (seat.launchAt <= now()) seat.wire->tell(ordersFor(seat, show));
    for (Seat& seat : _seats)
      if (!seat.launchAt) hear(seat);
    if (show) compareRunningTurn();
  }

  Map ordersFor(Seat& seat, bool show) {
    Map orders{{"until", now()}, {"seconds", Step}, {"mail", seat.link.due()}, {"show", show}};
    bool isFirst = &seat == &_seats[0];
    if (std::exchange(seat.launchAt, 0)) {
      Files::Path folder = _game.backend.folder();
      orders.set("launch", Map{{"seed", _random.whole(1, INT32_MAX)},
                               {"server", (folder / "server.json").string()},
                               {"folder", (folder / (isFirst ? "first" : "second")).string()}});
    }
    orders.set("wish", seat.wish);
    orders.set("handsOff", _handsOff);
    if (_amongFriends) return orders;

    // The second comes when the first has opened a room. They meet by their league or, in every
    // third match, by name.
    _opened |= _seats[0].is("in a room");
    _started |= _seats[0].is("started") && _seats[1].is("started");
    bool isFresh = !seat.link.slowest;
    if (isFirst ? _started : _opened)
      orders.set("play", isFresh && meetAsFriends() ? "a room for two" : "");
    return orders;
  }

  void makeTrouble(Seat& seat) {
    if (!seat.is("playing")) return;
    if (!seat.link.slowest) seat.link.slowest = _random.real(0.01, 0.6);
    if (now() < seat.safeUntil || _random.real(0, 70) > Step) return;

    // Mostly a moment, sometimes a long tunnel.
    const double offline = 0.1 * std::pow(1200, _random.real(0, 1));
    auto within = [&](double seconds) {
      return _random.whole(0, 2) ? _random.real(0, seconds) : 0;
    };
    const double serverLearns = within(30), deviceLearns = within(8);
    if (_random.whole(0, 3) == 0) {
      seat.link.cut(0, serverLearns, 0);
      seat.launchAt = now() + 1 + offline;
    } else {
      seat.link.cut(deviceLearns, serverLearns, offline);
    }
    seat.longestAbsence = std::max(seat.longestAbsence, offline + deviceLearns);
    // One that hardly ever gets through has lost by the rules.
    seat.safeUntil = now() + offline + 35;
    Log::Debug(std::string(seat.launchAt ? "Killed" : "Cut off") + " device " +
               std::to_string(&seat - _seats + 1));
  }

  void killServer() {
    if (_amongFriends || !inMatch(_seats[0]) || !inMatch(_seats[1]) || _random.real(0, 250) > Step)
      return;
    Log::Debug("Killed the server");
    _game.backend.restart();
  }

  void hear(Seat& seat) {
    seat.report = seat.wire->hear();
    if (seat.report.isNone()) _fault = "A device has crashed";
    seat.hasEnded |= seat.is("over");
    seat.link.take(seat.report["mail"].list());
    if (seat.report["granted"] == true) seat.wish = {};
    if (seat.report["verdict"].isText()) seat.verdict = seat.report["verdict"].text();
    for (const Value& error : seat.report["errors"].list())
      _fault += "Logged: " + std::string(error.text()) + "\n";
    // A device that has come back tells the turns that it replays once more.
    for (auto [turn, view] : seat.report["ended"].map()) {
      seat.endedTurns.emplace(turn);
      if (!_endedTurns.has(turn)) _endedTurns.set(turn, view);
      compare("After turn " + std::string(turn), _endedTurns[turn], view);
    }
  }

  void compareRunningTurn() {
    if (_seats[0].link.quietFor() < 1 || _seats[1].link.quietFor() < 1)
      return;  // somebody has just moved
    for (auto [turn, view] : _seats[0].report["running"].map())
      if (const Value* other = _seats[1].report["running"].map().find(turn))
        compare("During turn " + std::string(turn), view, *other);
  }

  void compare(const std::string& when, const Value& one, const Value& other) {
    if (one == other || !_areTogether) return;
    _fault += when + " the devices differ:\n";
    for (auto [mark, these, those] : {std::tuple{"< ", &one, &other}, {"> ", &other, &one}})
      for (const Value& line : these->list())
        if (!std::ranges::count(those->list(), line))
          _fault += mark + std::string(line.text()) + "\n";
  }

  const int _seed;
  RealGame _game;  // only its server and its clock
  Random _random;
  Seat _seats[2]{Seat(_random), Seat(_random)};
  bool _started = false, _opened = false, _shown = false;
  bool _amongFriends = false, _handsOff = false;
  bool _areTogether = true;  // in the same match
  Map _endedTurns;
  std::string _fault;
};

class DuelOfSeed : public testing::TestWithParam<int> {};
}  // namespace

TEST_P(DuelOfSeed, LeavesBothDevicesWithTheSameMatch) {
  std::string fault = Referee(GetParam()).play();
  EXPECT_TRUE(fault.empty()) << fault;
}
INSTANTIATE_TEST_SUITE_P(Duel, DuelOfSeed, seedsOf("DUEL", 3), testing::PrintToStringParamName());

TEST(Duel, OfFriendsWhoChallengeEachOtherAndPlayAgain) {
  EXPECT_EQ(Referee(1).challengeAndRematch(), "");
}

TEST(Duel, OfTwoWhoPressPlayWithinFifteenSeconds) {
  for (double apart : {0.0, 4.0, 14.5}) EXPECT_EQ(Referee(1).meetByPlay(apart), "") << apart;
}

TEST(Duel, BeginsAlsoWhenALineBreaksInTheOpening) {
  for (int seed : {2, 9}) EXPECT_EQ(Referee(seed).beginDespiteACut(1), "");
  for (int seed : {1, 10, 17}) EXPECT_EQ(Referee(seed).beginDespiteACut(20), "");
}
