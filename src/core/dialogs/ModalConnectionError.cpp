/*
 * Asks the player to retry failed requests and gathers them in one open dialog. It comes back when
 * it is removed by anything but tapRetry().
 */
#include "core/dialogs/ModalConnectionError.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"

void ModalConnectionError::describe(Class<ModalConnectionError>& c) {
  c.operation("tapRetry", &ModalConnectionError::tapRetry);
}

Ref<ModalConnectionError> ModalConnectionError::Make(std::function<void()> retry) {
  // Several requests fail at a time. One dialog asks for them all.
  for (ModalConnectionError* open : Scene::All<ModalConnectionError>())
    if (retry && open->_retry && !open->closing()) {
      // Callbacks nest: after A, B and C have failed, one tap runs A, B, C in that order. make()
      // also passes the joined callback to insist(), so a reopened dialog still knows them all.
      open->make([first = open->_retry, retry] {
        first();
        retry();
      });
      return open;
    }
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
  // Without this, the close() below would bring the dialog back.
  stopInsisting();
  // _retry is emptied before the call: a request that fails at once then opens a new dialog and
  // does not join this one, which is about to close.
  if (auto retry = std::exchange(_retry, {})) retry();
  close();
}
