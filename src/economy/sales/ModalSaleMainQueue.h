#pragma once
#include "core/dialogs/MonoModal.h"

// Not built yet.
class ModalSaleMainQueue : public MonoModal {
  DESCRIBED(ModalSaleMainQueue, MonoModal)
 public:
  static Ref<ModalSaleMainQueue> Make();
};
