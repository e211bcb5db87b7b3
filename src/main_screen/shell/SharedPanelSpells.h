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
  void start() override;

 private:
  void moveGlint();

  Ref<Node> _tray;   // has all the items below it
  Ref<Node> _glint;  // a light that sweeps over one card after another
  size_t _glints = 0;
  Ref<Text> _r1Name, _r2Name, _r3Name;
};
