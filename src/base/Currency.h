#pragma once

// Rows of the design table "currencies" that the code knows by their ids.
struct Currency {
  static constexpr int Coins = 1, PuzzlePieces = 3, ClubTiles = 4, Hints = 5, Trophies = 7,
                       TournamentPoints = 9, VipPoints = 13;
  // Spells that are still to be dealt: of any rarity, then of each of the three.
  static constexpr int Spells[] = {8, 10, 11, 12};
};
