/*
 * Asks the server for boards and publishes the last one as boardInfo, while the club's row tells
 * which board is current. follow() has to run first, since it sets the club that
 * currentBoardActive() and the replies are checked against. Cleared boards are kept by id until
 * the player leaves the club; the current one is fetched anew each time.
 */
#include "club_board/board/ClubBoardLoader.h"

#include <utility>

#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/rows/OstrandRow.h"
#include "engine/names/Class.h"
#include "main_screen/events/EventSync.h"
#include "server/commands/Server.h"
#include "social/clubs/Alliance.h"

void ClubBoardLoader::describe(Class<ClubBoardLoader>&) {}

// The server notes in the player's "personal" row which board he saw last, of which club and in
// which event.
bool ClubBoardLoader::currentBoardActive() const {
  auto event = EventSync::Current(EventSync::ClubBoard);
  auto personal = Game::Me->personal();
  const int seen = personal->getInt("club_board_seen");
  const int week = event ? event->id() : 0;
  // Without an event, or when the player or the club's board belongs to another one, there is
  // nothing left to celebrate, so the board counts as active.
  if (!week || week != personal->getInt("club_event_seen") ||
      week != _club->getInt("current_board_event"))
    return true;
  // In the same club and event, 12 seen and 13 current gives false; a player who has seen none yet
  // gets true.
  return personal->getString("club_board_club") != _club->id() || seen == 0 ||
         seen == _club->getInt("current_board");
}

void ClubBoardLoader::loadActiveBoard(Action callback) {
  loadBoard(Game::Me->personal()->getInt("club_board_seen"), std::move(callback));
}

void ClubBoardLoader::loadBoard(int id, Action callback) {
  // For a kept board the callback runs before this method returns, otherwise only with the reply.
  if (id != _currentBoard && _boardMap.contains(id)) {
    boardInfo = _boardMap[id];
    return callback();
  }
  Server::ClubBoardSync(id, later(this, [this, club = _club, callback](const auto& request) {
                          // A reply that arrives after a change of club is dropped, but the
                          // callback still runs, so callers have to look at boardInfo themselves.
                          if (request->code() == 1 && club == _club) take(request->parsed());
                          callback();
                        }));
}

// A reply without a board leaves what was there.
void ClubBoardLoader::take(const Map& reply) {
  const int id = reply["board"].toInt().value_or(0);
  if (!id || !reply["tiles"].isList()) return;
  boardInfo = std::make_shared<ClubBoardInfo>(
      ClubBoardInfo{.id = id,
                    .boardType = reply["board_type"].toInt().value_or(0),
                    .cleared = reply["cleared"] == 1,
                    .tiles = reply["tiles"],
                    .stats = {{"board", reply["board_stats"]}, {"user", reply["user_stats"]}},
                    .rank = reply["rank"]});
  if (boardInfo->cleared) _boardMap[id] = boardInfo;  // any other may still change
  // Until the club's row names a board, the first one told becomes the current one, without
  // raising onCurrentBoardChanged.
  if (_currentBoard == 0) _currentBoard = id;
  if (id == _currentBoard) onCurrentBoardUpdated();
}

void ClubBoardLoader::follow() {
  if (Game::Me->alliance() != _club) leaveClub();
  _club = Game::Me->alliance();
  if (!_club) return;
  _clubUpdated =
      _club->getRowSet("alliances").onUpdate.add(this, [this](OstrandRow&) { clubUpdate(); });
  _reloading = Game::OnBeforeSceneReload->add(this, [this] { _clubUpdated.end(); });
  // The row may have changed while nothing was listening, so it is read once right away.
  clubUpdate();
}

void ClubBoardLoader::clubUpdate() {
  const int current = _club->getInt("current_board");
  // The new id is stored before the event is raised, so listeners already read it from
  // currentBoard().
  if (std::exchange(_currentBoard, current) != current) onCurrentBoardChanged();
}

void ClubBoardLoader::leaveClub() {
  _clubUpdated.end();
  _club = nullptr;
  _boardMap.clear();
  boardInfo = nullptr;
  _currentBoard = 0;
}
