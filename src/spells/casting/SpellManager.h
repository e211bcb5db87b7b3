#pragma once
#include <deque>
#include <optional>
#include <vector>

#include "base/Global.h"
#include "data/Forward.h"
#include "engine/scene/Component.h"

class Player;

// Chooses the spells that the players begin with, and counts the casts of this match.
class SpellManager : public Component {
  DESCRIBED(SpellManager, Component)
 public:
  bool spellsAllowed = true;
  int castedCount = 0;  // of both players

  std::vector<int> selectStartingSpells(const Player& player);  // up to three types
  // A row of the player's own spells, of a type that the player was not dealt in this
  // match; none without one.
  Held<OstrandRow> swapOption(const Player& player) const;
  bool hasSwapOption(const Player& player) const { return bool(swapOption(player)); }

  // For tutorials.
  static void ForceSelection(int typeId);  // the next human begins with it
  static void ForceAISpell(int typeId);    // the next computer begins with these and no others
  void disableSpells() { spellsAllowed = false; }
  void tutorialGrantSpell(int typeId);  // on this device only
  bool tutorialSpellCasted(int amount) const { return castedCount >= amount; }
  void tutorialSpellDrag(int slotId);

 private:
  static inline Global<std::deque<int>> ForcedSelections;
  static inline Global<std::optional<std::vector<int>>> _ForcedAISpells;
};
