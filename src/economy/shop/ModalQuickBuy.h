#pragma once
#include "core/dialogs/MonoModal.h"

class MonoTray;
class SharedItemSwapper;
class Text;

// A small shop of one category, with the items that would make a cost affordable.
class ModalQuickBuy : public MonoModal {
  DESCRIBED(ModalQuickBuy, MonoModal)
 public:
  static Ref<ModalQuickBuy> Make(int category, Held<OstrandML> toResolve);
  void make(int category, Held<OstrandML> toResolve);

  void buyComplete() { close(); }
  void tapDailySale();

 private:
  // Become counters: of what is missing, and of what pays for it.
  Ref<SharedItemSwapper> _cd1, _cd2;
  Ref<Text> _qbText, _titleText;
  Ref<MonoTray> _grid;
  Ref<Node> _saleButton;
};
