#pragma once
#include "core/dialogs/MonoModal.h"

// Not built yet.
class ModalPuzzle {
 public:
  static Ref<MonoModal> Make() { return nullptr; }
};
