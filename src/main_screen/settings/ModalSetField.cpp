/*
 * Opens a dialog for one text and hands the result to a save action. Make() sets the options, then
 * the state, and only then the text, because input() picks the field by the state. textChanged()
 * keeps the count of characters left, and tapSave() checks the minimum before it saves and closes.
 */
#include "main_screen/settings/ModalSetField.h"

#include <algorithm>

#include "base/Utf8.h"
#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "core/dialogs/ModalMessage.h"
#include "data/binding/TieInDispatcher.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Text.h"

void ModalSetField::describe(Class<ModalSetField>& c) {
  c.field("_inputSingle", &ModalSetField::_inputSingle)
      .field("_inputMulti", &ModalSetField::_inputMulti);
  c.field("_characterLimitText", &ModalSetField::_characterLimitText);
  c.field("_characterLimitObject", &ModalSetField::_characterLimitObject);
  c.operation("textChanged", &ModalSetField::textChanged)
      .operation("tapSave", &ModalSetField::tapSave);
  // The order is that of EditType, since Make() picks the state by the number of the enum value.
  c.states<StateSingleLine, StateMultiLine>();
}

Ref<ModalSetField> ModalSetField::Make(const std::string& original, const std::string& title,
                                       SaveAction saveAction, EditType editType, int characterLimit,
                                       int characterMin, bool trim,
                                       CanvasManager::Layer canvasLayer) {
  auto dialog = FactoryHelpers::create<ModalSetField>("modal/modalSetField");
  dialog->_saveAction = std::move(saveAction);
  // A negative limit becomes 0, so that the field and the counter work with the same number.
  dialog->_characterLimit = std::max(0, characterLimit);
  dialog->_characterMin = characterMin;
  dialog->_trim = trim;
  dialog->_canvasLayer = canvasLayer;
  TransformExtensions::SetCanvasLayer(dialog->node(), canvasLayer);
  dialog->node().need<TieInDispatcher>().dispatch(
      std::make_shared<TieInDataSource>(Map{{"title", title}}));
  dialog->toStateByIndex(int(editType));
  dialog->_characterLimitObject->show(characterLimit > 0);
  dialog->input().setLimit(dialog->_characterLimit);
  dialog->input().setText(original);
  dialog->input().focus();
  // Called once by hand so that the counter is right for the original text before any typing.
  dialog->textChanged();
  return dialog;
}

// Both are in the template; the state says which one is shown.
InputField& ModalSetField::input() const {
  return state<StateSingleLine>() ? *_inputSingle : *_inputMulti;
}

void ModalSetField::textChanged() {
  // Counts characters and not bytes, and before trimming: with a limit of 32, "Zoë " leaves 28.
  _characterLimitText->setText(std::to_string(_characterLimit - int(Utf8::Length(input().text()))));
}

void ModalSetField::tapSave() {
  // A second tap during closing would save twice.
  if (closing()) return;
  const std::string text = _trim ? Utf8::Trim(input().text()) : input().text();
  input().blur();
  // The minimum is held against the text that would be saved. With trim and a minimum of 4, "  Al
  // " counts as 2 and is turned down; the dialog stays open with the text as typed.
  if (int(Utf8::Length(text)) < _characterMin) {
    auto message = ModalMessage::Sorry(
        localized(Localization::CHARACTER_MIN_MAX, {_characterMin, _characterLimit}));
    // Over this dialog.
    TransformExtensions::SetCanvasLayer(message->node(), _canvasLayer);
    return;
  }
  _saveAction(text);
  close();
}
