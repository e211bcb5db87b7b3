#pragma once
#include <memory>
#include <string>
#include <vector>

#include "match/board/GameBoard.h"
#include "match/board/Tile.h"
#include "match/events/SocketQueue.h"
#include "match/players/Player.h"
#include "support/RealGame.h"

// A match of the app against a peer without a screen, brought to where player 1 casts: round
// 2, CAT lies in the middle, the caster holds DOGSRUN, of which the D lies on the board, and
// the opponent holds HELPING.
class SpellMatch : public RealGame {
 public:
  using Tape = std::vector<RoomEvent>;
  static constexpr int LaidD = 20;  // the cell

  // The app is the caster. A card is named by its effect; the app has two of each in stock.
  void host(const std::vector<std::string>& cards);
  // The app is the opponent, on another device; the peer sends what the caster sent
  // in an earlier match.
  void watch(const Tape& tape);
  void rejoin();  // the app is killed and comes back

  const Tape& tape() const { return _tape; }
  void peerSends(SocketQueue::EventCode code, RoomValue content);
  void peerPasses();  // once it is its turn
  void awaitMyTurn();
  void endMyTurn();  // without a word

  // By real touches.
  void drag(const Spell& card);
  void pick(const Tile& tile);
  void pick(const Spell& card);
  void pickCell(int id);

  static int TypeOf(const std::string& effect);
  static Player& caster() { return playerWith(1); }
  static Player& opponent() { return playerWith(2); }
  static Spell& card(size_t slot = 0);  // of the caster
  static Tile& tile(const Player& owner, char letter);
  static std::string rack(const Player& owner);  // its letters slot by slot, "." for an empty one
  static std::vector<int> values(const Player& owner);
  static GameBoard& board();

  void look(const std::string& name);  // a picture, when PICTURES is set
  static std::string state();          // all that both devices must agree on
  // Every tile and card lies where it belongs, right side up, and nothing else is left.
  void expectAtRest();

 private:
  void pickAt(Vector place);
  static Player& playerWith(int id);
  void connectPeer();
  void seatPeer();
  void dealToPeer(const std::string& letters);
  void seatApp();

  std::shared_ptr<RoomClient> _peer;
  Subscription _peerServiced;
  int _peerId = 2, _lastEventId = 0;
  std::string _device = "first";
  Tape _tape;
};
