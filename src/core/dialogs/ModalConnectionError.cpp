#include "core/dialogs/ModalConnectionError.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "engine/names/Class.h"

void ModalConnectionError::describe(Class<ModalConnectionError>& c) {
  c.operation("tapRetry", &ModalConnectionError::tapRetry);
}

Ref<ModalConnectionError> ModalConnectionError::Make(std::function<void()> retry) {
  auto dialog = FactoryHelpers::create<ModalConnectionError>("modal/modalConnectionError");
  dialog->make(std::move(retry));
  return dialog;
}

void ModalConnectionError::make(std::function<void()> retry) {
  _retry = retry;
  insist([retry] { Make(retry); });
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::TopMost);
}

void ModalConnectionError::tapRetry() {
  if (closing()) return;
  stopInsisting();
  if (_retry) _retry();
  close();
}
