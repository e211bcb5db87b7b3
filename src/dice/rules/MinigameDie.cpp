/*
 * Sets a die's view at its grid place and gives it one of its six sides by chance.
 */
#include "dice/rules/MinigameDie.h"

#include "base/Random.h"
#include "dice/views/SharedMinigameDie.h"

// Indices 0 to 3 give -3.375, -1.125, 1.125 and 3.375, so the grid is centred on the holder.
static float placeOf(int index) { return float(index) * 2.25f - 3.375f; }

MinigameDie::MinigameDie(Node& dieHolder, int row, int col, const Sides& sides)
    : _sharedDice(SharedMinigameDie::Make(*this, dieHolder)), _sides(sides), _row(row), _col(col) {
  _sharedDice->setLocalPosition({placeOf(row), placeOf(col)});
  setLetterRandom();
  _sharedDice->animateIn();
}

std::string_view MinigameDie::getRandomLetter() const {
  return _sides[size_t(Random::App().whole(0, 6))];
}

void MinigameDie::setLetterRandom() {
  _letter = getRandomLetter();
  _sharedDice->setLetter(std::string(_letter));
}
