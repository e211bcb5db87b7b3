#pragma once
#include "core/dialogs/MonoModal.h"

class Spell;

// For a card of which the player has none in stock: buy one,
// or pay to have another card in its place.
class ModalSpellInventory : public MonoModal {
  DESCRIBED(ModalSpellInventory, MonoModal)
 public:
  // onResolved runs once the server has answered a purchase, whatever it said.
  static Ref<ModalSpellInventory> Make(Spell& spell, Action onResolved);
  void make(Spell& spell, Action onResolved);
  void tapBuy();
  void tapReplace();

 private:
  Ref<Spell> _spell;
  Action _onResolved;
  Held<OstrandML> _cost, _replaceCost;
  Ref<Node> _replaceArea;
};
