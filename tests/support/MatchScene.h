#pragma once
#include "core/root/Context.h"
#include "match/events/SocketQueue.h"
#include "match/flow/MatchState.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/RoundManager.h"
#include "support/RealGame.h"

// The whole app in a match on the real backend. The rival is a second player without a screen: it
// speaks to the room service like a device, but says whatever the test wants.
class MatchScene : public testing::Test {
 protected:
  using Code = SocketQueue::EventCode;
  using Bytes = RoomValue::Bytes;
  using Ints = RoomValue::Ints;
  using Mixed = RoomValue::List;

  template <class T>
  static T& get() {
    return *Context::Get<T>();
  }
  static Player& me() { return get<LocalPlayerManager>().lowerPlayer(); }
  static Player& them() { return get<LocalPlayerManager>().upperPlayer(); }
  static Player& mover() { return get<MatchState>().currentTurn()->player(); }
  static int now();
  static std::string everything();  // that both devices must agree on

  void playAlone();  // searches until the computer takes over; the first turn runs
  void playRival();  // the rival finds this device by league and is player 2; the first turn runs
  // The rival has opened a room and is its master. Returns as soon as both are in it.
  void visitRival();
  // And comes back into the match.
  void restartApp(double secondsLater, const std::string& device = "first");
  void until(const std::function<bool()>& done, float seconds = 100,
             std::source_location caller = std::source_location::current());  // in long frames
  void awaitTurn(int round, int turn);
  void runOutClock(float beyond = 0);
  void sleep(double seconds);  // the app; the rival and the room do not

  Ints bestMove(Player& player);  // tile, column and row for each tile
  void layTiles(const Ints& move);
  int playBestMove();  // the points that it was worth

  void rivalSends(Code code, RoomValue content, int claimedSender = 0);
  void rivalRaises(uint8_t code, const RoomValue& data);
  Bytes rivalPlacements(const Ints& move);
  void dealToRival();
  void rivalPlays();  // its best move in the running turn, and the refill
  void rivalLeaves();
  Client rivalsClient();       // for commands
  int heard(Code code) const;  // by the rival, of this device
  bool logged(std::string_view part) const;

  RealGame game;
  bool rivalStays = true;  // comes back when its line is cut

 private:
  void connectRival();
  void serveRival();
  void enterPlay();

  std::shared_ptr<RoomClient> _rival;
  std::string _room;
  std::pair<std::string, std::string> _rivalsSession;  // user and secret
  int _rivalNumber = 2, _nextId = 1;
  std::vector<RoomEvent> _heard;
  Subscription _served;
};
