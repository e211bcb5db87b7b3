#pragma once
#include "core/dialogs/MonoModal.h"

class InputField;
class MonoTray;

// Finds clubs by a word of their name or by their passcode. At first it shows some that are open.
class ModalAllianceSearch : public MonoModal {
  DESCRIBED(ModalAllianceSearch, MonoModal)
 public:
  static Ref<ModalAllianceSearch> Make();
  void tapSearch();
  void tapCreate();

 private:
  void showResults(const List& results);

  Ref<MonoTray> _tray;
  Ref<InputField> _input;
};
