#pragma once
#include "core/dialogs/MonoModal.h"

class Button;
class MLDisplay;
class MonoTray;
class ServerRequest;

// Pieces that are left of earlier puzzles, and what they bring.
class ModalPuzzleScrap : public MonoModal {
  DESCRIBED(ModalPuzzleScrap, MonoModal)
 public:
  enum class PendingScrapState { None, Has, ZeroOnly };  // the last: rows are left, but no pieces

  static PendingScrapState PendingScrap();
  static Ref<ModalPuzzleScrap> Make();
  void tapClaim();

 private:
  void make();
  void giveUnclaimed(const ServerRequest& reply);

  Ref<MLDisplay> _payout;
  Ref<MonoTray> _tray;
  Ref<Button> _claimButton;
};
