#pragma once
#include <map>

#include "base/Event.h"
#include "base/Value.h"
#include "data/Forward.h"
#include "data/rows/Held.h"
#include "engine/scene/Component.h"

// One board as the server has told it.
struct ClubBoardInfo {
  int id;
  int boardType;  // a row of "gameboards_club"
  bool cleared;
  Value tiles;  // of each: col, row, letter, user
  Map stats;    // "board" and "user", each a map or none
  Value rank;   // of the club at that time: "rank" and "score"
};

// Fetches boards, keeps those that are over, and follows which one is the club's current board.
class ClubBoardLoader : public Component {
  DESCRIBED(ClubBoardLoader, Component)
 public:
  std::shared_ptr<const ClubBoardInfo> boardInfo;  // the one loaded last
  Event<> onCurrentBoardChanged;
  Event<> onCurrentBoardUpdated;  // a reply about it has come

  int boardId() const { return boardInfo ? boardInfo->id : 0; }
  int currentBoard() const { return _currentBoard; }  // 0: not known yet
  // False: the one that the player saw last has been cleared since.
  bool currentBoardActive() const;

  // The callback also runs when the server refuses; boardInfo is then what it was.
  void loadBoard(int id, Action callback);
  void loadCurrentBoard(Action callback) { loadBoard(_currentBoard, std::move(callback)); }
  void loadActiveBoard(Action callback);  // the one that the player saw last

  bool follows(const Held<OstrandObject>& club) const { return club == _club; }
  void follow();  // the player's present club, until the scene is loaded anew
  void leaveClub();

 private:
  void take(const Map& reply);
  void clubUpdate();

  std::map<int, std::shared_ptr<const ClubBoardInfo>> _boardMap;
  int _currentBoard = 0;
  Held<OstrandObject> _club;
  Subscription _clubUpdated, _reloading;
};
