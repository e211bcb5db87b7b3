#pragma once
#include "backend/club_board/Crossword.h"
#include "support/Neighbour.h"

class ClubBoard;
class ClubTile;

// The player as a member of a club, on the real backend: plays on its board by touches, and lets
// others play.
class ClubRoom {
 public:
  using Tiles = backend::Crossword::Tiles;

  // Starts the app; Ines has founded the club and the player has joined it.
  explicit ClubRoom(RealGame& game);
  // Of one who is in a club already; there is no Ines.
  static ClubRoom OfThePlayer(RealGame& game) { return ClubRoom(game, ""); }

  Neighbour& member(size_t index = 0);  // Ines, and as many others as are asked for
  void seasoned();                      // the player needs no guidance
  void open();                          // the club panel, until the board is at rest
  void settle();                        // until no answer, tile or reward is on its way

  ClubBoard& board() const;
  ClubTile& inHand(char letter) const;  // in a slot
  std::string hand() const;             // by slots; "." is an empty one
  Vector pixelOf(int col, int row) const;
  Vector pixelOf(std::string_view path) const;  // of something in the world

  void hold(std::string_view letters);  // in addition
  void drag(Vector from, Vector to);
  void dragTile(char letter, Vector to);
  // "." passes a cell over.
  void lay(std::string_view letters, int col, int row, bool down = false);
  void put(const Tiles& tiles);  // without touches, so anywhere; what the hand lacks is given

  static Tiles Word(std::string_view letters, int col, int row, bool down = false);
  void grant(int64_t user, const Tiles& tiles);
  // The reply; tells the player when it was accepted.
  Map submit(Neighbour& who, const Tiles& tiles);
  Map play(Neighbour& who, const Tiles& tiles);  // is granted the tiles first
  Tiles anyWord(const Tiles& locked);            // that can be laid beside these
  void fillBoard();                              // Ines plays until it is cleared

  Tiles onServer();                // of the current board
  int handOnServer(int64_t user);  // how many letters he holds
  Tiles inApp() const;

 private:
  ClubRoom(RealGame& game, std::string clubId) : _game(game), _clubId(std::move(clubId)) {}

  RealGame& _game;
  std::string _clubId;
  std::deque<Neighbour> _members;
};
