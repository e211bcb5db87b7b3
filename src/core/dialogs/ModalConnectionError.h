#pragma once
#include "core/dialogs/MonoModal.h"

// Over everything: the server cannot be reached.
class ModalConnectionError : public MonoModal {
  DESCRIBED(ModalConnectionError, MonoModal)
 public:
  static Ref<ModalConnectionError> Make(std::function<void()> retry);
  void make(std::function<void()> retry);
  void tapRetry();  // tries again and closes

 private:
  std::function<void()> _retry;
};
