/*
 * Gives its input field the focus at the start and again after another dialog has closed.
 */
#include "core/dialogs/TakesTyping.h"

#include "core/dialogs/MonoModal.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/ui/InputField.h"

void TakesTyping::describe(Class<TakesTyping>&) {}

void TakesTyping::start() {
  auto& field = node().need<InputField>();
  if (!field.focused()) field.focus();  // else what its dialog has selected would be lost
  MonoModal::OnModalClose->listen(
      this, [this](MonoModal&) { nextFrame(later(this, [this] { focusAgain(); })); });
}

void TakesTyping::focusAgain() {
  const auto& open = MonoModal::OpenModals();
  // Several dialogs may hold such a field; only the one in the newest open dialog takes the focus.
  if (!open.empty() && open.back() == node().above<MonoModal>()) node().need<InputField>().focus();
}
