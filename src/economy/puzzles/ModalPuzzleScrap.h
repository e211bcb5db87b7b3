#pragma once
#include "core/dialogs/MonoModal.h"

// Not built yet.
class ModalPuzzleScrap {
 public:
  enum class PendingScrapState { None, Has, ZeroOnly };
  static PendingScrapState PendingScrap() { return PendingScrapState::None; }
  static Ref<MonoModal> Make() { return nullptr; }
};
