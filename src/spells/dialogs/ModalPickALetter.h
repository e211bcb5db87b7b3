#pragma once
#include "core/dialogs/MonoModal.h"

class MonoTray;

// Offers every letter of the alphabet.
class ModalPickALetter : public MonoModal {
  DESCRIBED(ModalPickALetter, MonoModal)
 public:
  static constexpr int NoPick = -1;

  // The callback runs when the dialog closes, with the id of a row of "letter_tiles" or NoPick.
  static Ref<ModalPickALetter> Make(std::function<void(int)> callback);
  void picked(const TypeRow& row);
  void close() override;

 private:
  Ref<MonoTray> _grid;
  std::function<void(int)> _callback;
  int _pick = NoPick;
};
