#pragma once
#include <functional>
#include <string>

#include "core/canvas/CanvasManager.h"
#include "core/dialogs/MonoModal.h"

class InputField;
class Text;

// Lets the player write one text.
class ModalSetField : public MonoModal {
  DESCRIBED(ModalSetField, MonoModal)
 public:
  enum class EditType { SingleLine, MultiLine };
  using SaveAction = std::function<void(const std::string& text)>;
  class StateSingleLine : public MonoState {};
  class StateMultiLine : public MonoState {};

  // A limit or minimum of 0 or less is none. With `trim`, blanks around the text neither count nor
  // are saved.
  static Ref<ModalSetField> Make(const std::string& original, const std::string& title,
                                 SaveAction saveAction, EditType editType, int characterLimit,
                                 int characterMin, bool trim, CanvasManager::Layer canvasLayer);

  void textChanged();
  void tapSave();

 private:
  InputField& input() const;

  Ref<InputField> _inputSingle, _inputMulti;
  Ref<Text> _characterLimitText;
  Ref<Node> _characterLimitObject;
  SaveAction _saveAction;
  int _characterLimit = 0, _characterMin = 0;
  bool _trim = false;
  CanvasManager::Layer _canvasLayer = CanvasManager::Layer::Modal;
};
