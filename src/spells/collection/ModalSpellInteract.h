#pragma once
#include "core/dialogs/MonoModal.h"

class Button;
class ServerRequest;

// One spell up close, to buy and to sell. Its card is the one of the list, handed over as "puCard".
class ModalSpellInteract : public MonoModal {
  DESCRIBED(ModalSpellInteract, MonoModal)
 public:
  static Ref<ModalSpellInteract> Make(int spellTypeId);
  void tapBuy();
  void tapSell();
  void close() override;

 private:
  void make(int spellTypeId);
  void takeArt();
  void takeInput(bool takes);
  void answered(const Held<ServerRequest>& reply, bool bought);
  void afterTrade(bool bought);

  int _typeId = 0;
  Held<OstrandRow> _row;
  Held<OstrandML> _cost, _payout;
  Ref<Node> _art, _artHolder, _tradeArea, _dustReceiver;
  Ref<Button> _buttonBuy, _buttonSell;
};
