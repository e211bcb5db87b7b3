#pragma once
#include <deque>
#include <map>
#include <string>
#include <vector>

#include "engine/scene/Component.h"

class Player;

// This device's bag of letters. What is drawn here reaches both devices in a room event.
class LetterBagManager : public Component {
  DESCRIBED(LetterBagManager, Component)
 public:
  struct LetterData {
    char16_t letter;
    int value;
    bool isVowel;
  };

  // Whether such a tile can come out of a bag.
  static bool Holds(int letter, int value);

  void fillBag();
  LetterData pick(const Player& forPlayer, bool forceVowel);  // an empty bag is filled anew
  void remove(char16_t letter);                               // one copy, if there is any
  void rigBag(int playerId, const std::string& letters);      // that player's next draws

  void create() override { fillBag(); }

 private:
  std::vector<LetterData> _bag;
  std::map<int, std::deque<LetterData>> _rigs;
};
