/*
 * Answers what the player holds of the current puzzle. Now joins the event with the collection its
 * subtype names, and the other methods read the player's rows on each call, so a kept
 * RunningPuzzle still gives current figures.
 */
#include "economy/puzzles/RunningPuzzle.h"

#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"

std::optional<RunningPuzzle> RunningPuzzle::Now() {
  auto event = EventSync::Current(EventSync::Puzzle);
  auto collection = event ? TypeSelect::Select("collections", event->subType()) : nullptr;
  return collection ? std::optional(RunningPuzzle{event, collection}) : std::nullopt;
}

std::string RunningPuzzle::PieceName(int index) {
  // The column gives the letter and the row the number: index 5 gives 5 % 3 = 2, "C", and 5 / 3 +
  // 1 = 2, so "C2".
  return char('A' + index % PuzzleColumns) + std::to_string(index / PuzzleColumns + 1);
}

int RunningPuzzle::id() const { return collection->id(); }
int RunningPuzzle::pieceCount() const { return collection->getInt("piece_count"); }
int RunningPuzzle::eventKey() const {
  return collection->getString("event_roll_over") == "Scrap" ? event->id() : 0;
}

Held<OstrandRow> RunningPuzzle::row(int index) const {
  return Game::Me->getRowSet("collection_pieces").get(id(), index, eventKey());
}

int RunningPuzzle::copies(int index) const {
  const auto piece = row(index);
  return piece ? piece->getInt("amount") : 0;
}

int RunningPuzzle::found() const {
  int count = 0;
  // Counts different pieces, not copies: three of A1 add 1. ready() relies on this.
  for (int index = 0; index < pieceCount(); ++index) count += copies(index) > 0;
  return count;
}

// The same puzzle may run again some day, and begins anew then.
bool RunningPuzzle::completed() const {
  auto record = Game::Me->getRowSet("collections").get(id());
  return record && record->getInt("last_completion_event") == event->id();
}

std::vector<Held<OstrandRow>> RunningPuzzle::extras() const {
  std::vector<Held<OstrandRow>> rows;
  // With 9 pieces the indices run 0, 3, 6, 1, 4, 7, 2, 5, 8, which is the order of the names A1,
  // A2, A3, B1 and so on.
  for (int column = 0; column < PuzzleColumns; ++column)
    for (int index = column; index < pieceCount(); index += PuzzleColumns)
      if (copies(index) > 1) rows.push_back(row(index));
  return rows;
}
