#pragma once
#include <functional>

#include "core/dialogs/MonoModal.h"

// Not built yet.
class ModalFacebookGifts {
 public:
  static bool GiftsEnabled() { return false; }
  static void HasPendingGift(std::function<void(bool)> answer) { answer(false); }
  static Ref<MonoModal> Make(bool /*sending*/, std::function<void()> /*onComplete*/) { return nullptr; }
};
