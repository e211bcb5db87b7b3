#pragma once
#include "core/dialogs/MonoModal.h"

// Not built yet.
class ModalGiftQuickPick : public MonoModal {
 public:
  static void Make(const std::string& /*userId*/, int /*puzzleIndex*/) {}
};
