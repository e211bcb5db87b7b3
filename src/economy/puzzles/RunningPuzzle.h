#pragma once
#include <optional>
#include <string>
#include <vector>

#include "main_screen/events/EventSync.h"

// The collection that the running puzzle event is about, and what the player holds of it.
struct RunningPuzzle {
  static constexpr int PuzzleColumns = 3, PuzzleRows = 3;

  static std::optional<RunningPuzzle> Now();
  // "A1" to "C3"; in the order of the names, pieces go column by column.
  static std::string PieceName(int index);

  int id() const;
  int pieceCount() const;
  // That its pieces are kept under: 0 for those that stay from event to event.
  int eventKey() const;
  Held<OstrandRow> row(int index) const;  // none for a piece that the player never had
  int copies(int index) const;
  int found() const;
  bool completed() const;  // in this event
  bool ready() const { return !completed() && found() >= pieceCount(); }
  // Rows of pieces held more than once, column by column.
  std::vector<Held<OstrandRow>> extras() const;

  Held<EventSync::Event> event;
  Held<TypeRow> collection;
};
