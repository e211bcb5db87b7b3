#include "server/commands/Server.h"

#include <algorithm>

#include "match/board/GameBoardCell.h"
#include "match/board/Tile.h"

Server::GameTurnReport::GameTurnReport(const TurnValidation::WordCollection& words,
                                       Callback callback) {
  using Special = GameBoardCell::Special;
  Map points;
  for (const auto& word : words) points.set(word.text(), word.points());
  const auto& primary = words.primaryWord();
  auto tilesOn = [&](Special special) {
    return std::ranges::count_if(primary.tiles(), [=](Tile* tile) {
      return tile->cell() && tile->cell()->special() == special;
    });
  };
  send("GameTurnReport",
       {{"words", points},
        {"primary_word", primary.text()},
        {"primary_word_points", primary.points()},
        {"total_points", words.points()},
        {"dl", tilesOn(Special::DoubleLetter)},
        {"dw", tilesOn(Special::DoubleWord)},
        {"tl", tilesOn(Special::TripleLetter)},
        {"tw", tilesOn(Special::TripleWord)}},
       std::move(callback));
}

Server::ClubTileDiscard::ClubTileDiscard(int clubTileId, Callback callback) {
  const std::string clubTileIds = "[" + std::to_string(clubTileId) + "]";
  send("ClubTileDiscard", {{"clubTileIds", clubTileIds}}, std::move(callback));
}

// From a hand that is too large: the server takes no more than are too many.
Server::ClubTileDiscard::ClubTileDiscard(const std::string& clubTileIds, Callback callback) {
  send("ClubTileDiscard", {{"clubTileIds", clubTileIds}, {"surplus", 1}}, std::move(callback));
}
