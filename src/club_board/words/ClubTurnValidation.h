#pragma once
#include <optional>
#include <string>
#include <vector>

#include "base/Event.h"
#include "base/Value.h"
#include "data/rows/Held.h"
#include "engine/scene/Component.h"

class ClubBoardCell;
class ClubTile;
class ServerRequest;

// Judges the tiles that the player has laid on the club's board, tells what they would earn, and
// submits them. The server judges them again, and its points count.
class ClubTurnValidation : public Component {
  DESCRIBED(ClubTurnValidation, Component)
 public:
  enum class TilePlacementProblem { None, NonePlaced, Straight, ConnectExisting, ConnectEachOther };
  enum class Orientation { Horizontal, Vertical };
  using Tiles = std::vector<ClubTile*>;

  // A run of tiles in reading order: from the left or from the top.
  struct ClubWord {
    Tiles tiles;
    int length() const { return int(tiles.size()); }
    std::string text() const;
    int points() const;
  };

  // What the laid tiles spell; the main word comes first.
  struct WordCollection {
    std::vector<ClubWord> valid, invalid;
    ClubWord primaryWord;
    void addWord(ClubWord word);
    bool containInvalid() const { return !invalid.empty(); }
    int points() const;   // without bonuses
    int longest() const;  // of the valid ones
  };

  Event<> beforeSubmitted;
  Event<> onSubmitted;                         // the server has answered, whatever it said
  bool accepted() const { return _accepted; }  // the word that was submitted last
  // After each move of tiles and each such answer, until the screen ends.
  void whenPlayChanges(const Action& action);

  Tiles getPlacedTiles() const;
  TilePlacementProblem validTilePlacement() const;
  WordCollection placedWords() const;
  ClubWord expandFromCell(const ClubBoardCell& cell, Orientation orientation) const;
  Tiles expandedTiles() const;  // of all valid words
  static std::vector<std::string> findAllWords(const std::string& letters);

  bool validPlayOnBoard() const { return !objection(); }
  int points() const;  // with bonuses; 0 unless the play is valid

  // None: the player has been told why.
  std::optional<WordCollection> checkPlacementAndValidate() const;
  void submit();
  void syncBoard();

  void start() override;

 private:
  std::optional<std::string> objection() const;
  bool firstPlayOnBoard() const;
  void afterSubmit(const Held<ServerRequest>& request);
  static std::string whyRefused();
  Vector lockPlacedTiles();
  void celebrate(const Held<ServerRequest>& request, Vector centre);
  static void tellMembers(const Map& reply);

  Action _pause;  // lets replies change rows again
  bool _accepted = false;
};
