#pragma once
#include <array>
#include <string_view>

#include "base/Ref.h"

class Node;
class SharedMinigameDie;

// One die at its place in the grid, which stays the same however the board is turned.
class MinigameDie : public Object {
 public:
  using Sides = std::array<std::string_view, 6>;

  // Makes its view and throws it in.
  MinigameDie(Node& dieHolder, int row, int col, const Sides& sides);
  void setLetterRandom();

  Ref<SharedMinigameDie> sharedDie() const { return _sharedDice; }
  std::string_view letter() const { return _letter; }
  int row() const { return _row; }
  int col() const { return _col; }

 private:
  std::string_view getRandomLetter() const;

  Ref<SharedMinigameDie> _sharedDice;
  Sides _sides;
  std::string_view _letter;
  int _row, _col;
};
