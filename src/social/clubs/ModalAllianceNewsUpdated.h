#pragma once
#include "core/dialogs/MonoModal.h"

// Shows the news of the player's club, and who wrote them when.
class ModalAllianceNewsUpdated : public MonoModal {
  DESCRIBED(ModalAllianceNewsUpdated, MonoModal)
 public:
  static Ref<ModalAllianceNewsUpdated> Make();
  void make();
  void tapConfim() { close(); }
};
