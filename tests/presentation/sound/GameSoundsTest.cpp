/*
 * Plays whole scenes of the game and checks that the right sounds came at the right moments. An
 * Ear starts the sound log when it is made and reads the recorded entries afterwards, pairing
 * touches and views with sounds by their time. The tests state the pairs and counts they want, and
 * the end of the Ear adds rules for the whole log: taps are answered, no sound is doubled, and
 * sounds come prepared where a context was named.
 */
#include <map>
#include <set>
#include <span>

#include "base/Json.h"
#include "core/root/Context.h"
#include "engine/scene/Resources.h"
#include "match/flow/MatchState.h"
#include "match/turns/LocalTurnManager.h"
#include "support/ClubRoom.h"
#include "support/Shopping.h"
#include "support/SoundLog.h"
#include "support/Table.h"

namespace {

// Listens to the game while a test plays it, and holds each sound against what was seen or touched
// then.
class Ear {
 public:
  // Listening begins here, so a test makes its Ear after the preparations that are not to be
  // judged.
  Ear() { SoundLog::Current.watch(); }
  // The general rules are checked when the test ends, over all that was logged. The Ear is
  // declared after the game and therefore goes before it.
  ~Ear() {
    expectEveryTapHeard();
    expectNoneTwice();
    if (!_prepared.empty()) expectAllPrepared();
  }

  // An event with the sound that belongs to it. For '+', "modalItemsReceived",
  // "sfxGiftboxThudNoise", 1 the sound has to start about one second after the view came.
  struct Beside {
    char sign;  // what was touched (>), came (+) or went (-)
    std::string_view event;
    std::string_view sound;  // how its name begins
    double after = 0;        // seconds: some views have to pop up first
  };
  void expect(std::initializer_list<Beside> all) const {
    for (const Beside& each : all) {
      auto isIt = [&](const Entry& entry) {
        return entry.sign == each.sign && entry.what.find(each.event) != std::string::npos;
      };
      // Only the first matching entry counts, and the event may stand anywhere in its text. Later
      // appearances of the same view are not held against the sound.
      const auto event = std::ranges::find_if(log(), isIt);
      if (event == log().end())
        ADD_FAILURE() << each.sign << ' ' << each.event << " did not happen";
      else
        EXPECT_TRUE(isHeard(each.sound, event->time + each.after))
            << each.event << ": " << each.sound;
    }
  }
  // Of what sounds from now on, the context has read all before its turn.
  void expectPreparedBy(const std::string& context) {
    const Value view = Json::Read(Resources::Read("contexts/" + context + ".json").value()).value();
    // Gathers the names from the "_sounds" lists of all components in the context's file.
    for (const Value& component : view["components"].list())
      for (const Value& sound : component["_sounds"].list()) _prepared.emplace(sound.text());
    // What was logged up to here stays outside the check: the entries from this index on are
    // looked at when the Ear ends.
    _settled = log().size();
  }
  static int count(std::string_view sound) {
    return int(
        std::ranges::count_if(log(), [&](const Entry& entry) { return isSound(entry, sound); }));
  }

 private:
  using Entry = SoundLog::Entry;
  static const std::vector<Entry>& log() { return SoundLog::Current.entries(); }
  static bool isSound(const Entry& entry, std::string_view sound) {
    // The sign '*' marks a sound. The name only has to begin alike, so "sfx" stands for a whole
    // group and an empty text for any sound.
    return entry.sign == '*' && entry.what.starts_with(sound);
  }

  // A view is noticed up to a frame after it was made, and a tap is heard in the second frame after
  // it.
  static bool isHeard(std::string_view sound, double when) {
    // Slightly more than four frames at 60 a second, which covers both delays and a little
    // rounding, in either direction.
    constexpr double tolerance = 0.07;
    return std::ranges::any_of(log(), [&](const Entry& entry) {
      return isSound(entry, sound) && std::abs(entry.time - when) < tolerance;
    });
  }
  static void expectEveryTapHeard() {
    for (const Entry& entry : log())
      if (entry.sign == '>' && entry.what != "the world") {
        // Any sound will do as an answer to a tap. Touches on "the world" may stay silent.
        EXPECT_TRUE(isHeard("", entry.time)) << entry.what << " at " << entry.time;
      }
  }
  void expectAllPrepared() const {
    // Only names with an "s" at the front are checked, which takes in the sfx and sting sounds.
    for (const Entry& entry : std::span(log()).subspan(_settled))
      if (isSound(entry, "s")) {
        EXPECT_TRUE(_prepared.contains(entry.what)) << entry.what << " is read when it is heard";
      }
  }
  static void expectNoneTwice() {
    std::map<std::string, double> last;
    for (const Entry& entry : log()) {
      if (entry.sign != '*') continue;
      const auto before = last.find(entry.what);
      // Each sound is compared with the one of the same name just before it. Repeats are fine, but
      // 0.02 seconds or less apart they would be one sound started twice.
      if (before != last.end()) {
        EXPECT_GT(entry.time - before->second, 0.02) << entry.what;
      }
      last[entry.what] = entry.time;
    }
  }

  // Stays empty unless a test names a context, and then nothing is checked for preparation.
  std::set<std::string> _prepared;
  size_t _settled = 0;
};

TEST(GameSounds, OfAnArrival) {
  RealGame game;
  game.start();
  game.give("personal", "", {{"mainTutorial", 1}, {"tos_accepted", 1}});
  game.give("stats", "wins", {{"c", 6}});
  const Ear ear;
  game.touch("guest");
  game.touch("modalSaleMainQueue/close");
  game.touch("modalFreebie/buttons/claim");
  game.await("sharedAchievementToast(Clone)");
  ear.expect({{'>', "guest", "sfxTap"},
              {'+', "sharedPanelPlay", "sfxSwoosh"},
              {'>', "modalFreebie/buttons/claim", "sfxTap"},
              {'+', "sharedAchievementToast", "sfxAchievementUnlocked"}});
}

TEST(GameSounds, OfAPurchaseAndOfARefusedOne) {
  constexpr int hintForCoins = 21;
  Shopping game;
  game.give("currencies", "1", {{"amount", 1000}});
  const Ear ear;
  game.openShop();
  // The refusal is meant for the next purchase alone: the first attempt ends in a message, and the
  // same purchase goes through the second time.
  game.backend.next("ShopBuy", RealServer::Trouble::Refusal);
  game.buy(hintForCoins);
  game.message();
  game.buy(hintForCoins);
  game.touch("modalItemsReceived/StateDone/claim");
  // Leaves time for the credits to arrive before the sounds are counted. Both counts are 1 over
  // the two attempts, so the refused one must not have played them.
  game.run(2);
  ear.expect({{'>', "buttonShop", "sfxSwoosh"},
              {'>', "item21/buy", "sfxTap"},
              {'+', "modalMessage", "sfxToastSound"},
              {'+', "modalItemsReceived", "sfxGiftboxThudNoise", 1}});
  EXPECT_EQ(ear.count("sfxItemRecievedSlam"), 1);
  EXPECT_EQ(ear.count("sfxInspireCredits"), 1);  // it lands in its counter
}

TEST(GameSounds, OfAClubWord) {
  RealGame game;
  ClubRoom club(game);
  club.seasoned();
  club.hold("GARDEN");
  club.open();
  const Ear ear;
  club.lay("GARDEN", 8, 10);
  game.touch("StateClub/bottom/submit");
  game.await("sharedClubWordToast");
  game.run(0.1f);
  ear.expect({{'>', "bottom/submit", "sfxTap"},
              {'+', "sharedClubSubmitReward", "sfxClubWordPlay"},
              {'+', "sharedClubWordToast", "sfxToastSound"}});
  // Six letters in GARDEN, so each tile is picked up once and put down once.
  EXPECT_EQ(ear.count("sfxTilePickup"), 6);
  EXPECT_EQ(ear.count("sfxTilePlayThud"), 6);
}

TEST(GameSounds, OfAMatch) {
  RealGame game;
  Table table(game);
  game.start();
  game.backend.believeResults();
  Ear ear;
  table.begin();
  // Called after the match has begun, so sounds from the way into it need not be in the list of
  // this context.
  ear.expectPreparedBy("contextPlay");
  table.hold("LANTERS");
  table.drag(Table::At(table.inSlot(0)), Table::At(table.cell(0, 0)));
  game.touch("submitArea/submit");
  // The single tile in the corner is refused with one buzz. It is counted here, before the later
  // submissions could add to it.
  const int refusals = ear.count("sfxClubTileBuzzer");
  game.touch("shuffleArea/shuffle");
  game.run(0.6f);
  table.lay("ANT", 3, 4);
  table.submit();
  game.await("sharedPreTurn");
  table.awaitMyTurn();
  const auto turn = Context::Get<LocalTurnManager>();
  while (turn->timeLeft() > 8) game.pass(1);  // at once it would be an absence, which costs no time
  game.await("sharedOutOfTime");
  // Taken before the next turn starts, so that only the bells of this run-out are counted.
  const int bells = ear.count("sfxOutofTimeDing");
  table.awaitMyTurn();
  table.layBestMove();
  // The surrender is set before the last move is submitted, so the match ends with both its own
  // sting and that of the win.
  Context::Get<MatchState>()->skipToPostGame(MatchState::PostGameReason::OpponentSurrendered);
  table.submit();
  game.await("sharedPostGame/me");
  EXPECT_EQ(refusals, 1);
  EXPECT_GT(bells, 8);
  ear.expect({{'>', "submitArea/submit", "sfx"},
              {'>', "shuffleArea/shuffle", "sfxTileShuffle"},
              {'+', "sharedTileToScore", "sfxRuneAllocation", 0.45},
              {'+', "sharedPreTurn", "stingSwitchingTurns"},
              {'+', "sharedOutOfTime", "stingOutOfTime", 0.5},
              {'+', "sharedOpponentSurrendered", "stingOpponentSurrender"},
              {'+', "sharedPostGame", "stingWin"}});
}

}  // namespace
