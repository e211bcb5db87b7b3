#pragma once
#include "engine/tween/Tween.h"
#include "main_screen/shell/Panel.h"

class MonoTray;

// The shop of the main screen: the offers of the day, and a shelf for each category.
class SharedPanelShop : public Panel {
  DESCRIBED(SharedPanelShop, Panel)
 public:
  // The navigator scrolls with toCategory().
  static Ref<SharedPanelShop> Make(int scrollToCategory = -1);

  void toCategory(int categoryId);
  void scrollToCategory(int categoryId);

  void onFocus() override;
  void create() override;

 private:
  Ref<MonoTray> _tray;
  Ref<Node> _container;  // what scrolls
  Tween _scrollAnim;
};
