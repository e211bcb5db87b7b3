#pragma once
#include "main_screen/shell/Panel.h"

class Text;

// The player's collection of spells, by rarity.
class SharedPanelSpells : public Panel {
  DESCRIBED(SharedPanelSpells, Panel)
 public:
  static Ref<SharedPanelSpells> Make();
  void make();

  void tapFavoriteInfo();

  void onFocus() override;
  void start() override { placeOnScreen(); }

 private:
  Ref<Node> _tray;  // has all the items below it
  Ref<Text> _r1Name, _r2Name, _r3Name;
};
