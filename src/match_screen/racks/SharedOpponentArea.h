#pragma once
#include "match_screen/racks/RackArea.h"

class OpponentInspire;

// The opponent's tiles and cards at the top, and the lamp that burns while the opponent reads the
// word list.
class SharedOpponentArea : public RackArea {
  DESCRIBED(SharedOpponentArea, RackArea)
 public:
  static Ref<SharedOpponentArea> Make();
  void onInspireViewing(bool viewing);
  void inpsireIconTapped();

 private:
  void make();
  void deal(SharedTile& tile) override;
  void deal(SharedSpell& card) override;

  Ref<OpponentInspire> _oppInspire;
  Ref<Player> _opponent;
};
