#include "match/board/LetterBagManager.h"

#include <algorithm>

#include "core/helpers/RandomHelpers.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "match/board/Letters.h"
#include "match/players/Player.h"

namespace {

Held<TypeTable> letterRows() {
  return TypeSelect::Select("letter_tiles")->where("language", "=", 1);
}

LetterBagManager::LetterData letterData(const TypeRow& row) {
  return {Letters::First(row.getString("letter")), row.getInt("value"), row.getInt("vowel") == 1};
}

}  // namespace

void LetterBagManager::describe(Class<LetterBagManager>& c) {
  c.operation("rigBag", &LetterBagManager::rigBag);
}

// The room gives every tile that is dealt the value of its letter, perhaps by a newer table than
// ours. So this only keeps off what no table would hold.
bool LetterBagManager::Holds(int letter, int value) {
  int highest = 0;
  for (const TypeRow& row : letterRows()) highest = std::max(highest, row.getInt("value"));
  return Letters::Fits(letter) && value >= 0 && value <= 2 * highest;
}

void LetterBagManager::fillBag() {
  for (const TypeRow& row : letterRows())
    _bag.insert(_bag.end(), size_t(std::max(row.getInt("weight"), 0)), letterData(row));
  RandomHelpers::Shuffle(_bag);
}

LetterBagManager::LetterData LetterBagManager::pick(const Player& forPlayer, bool forceVowel) {
  if (auto& rig = _rigs[forPlayer.playerId()]; !rig.empty()) {
    LetterData rigged = rig.front();
    rig.pop_front();
    return rigged;
  }
  if (_bag.empty()) fillBag();
  if (_bag.empty()) throw std::runtime_error("The table letter_tiles has no letters for the bag");
  auto vowel = forceVowel ? std::ranges::find(_bag, true, &LetterData::isVowel) : _bag.end();
  auto chosen = vowel == _bag.end() ? _bag.begin() : vowel;
  LetterData drawn = *chosen;
  _bag.erase(chosen);
  return drawn;
}

// Tiles of both players leave this device's bag, so that rare letters stay rare.
void LetterBagManager::remove(char16_t letter) {
  auto found = std::ranges::find(_bag, letter, &LetterData::letter);
  if (found != _bag.end()) _bag.erase(found);
}

void LetterBagManager::rigBag(int playerId, const std::string& letters) {
  Held<TypeTable> rows = letterRows();
  for (char16_t letter : Letters::Of(letters))
    if (Held<TypeRow> row = rows->where("letter", "=", Letters::Text(letter))->first())
      _rigs[playerId].push_back(letterData(*row));
}
