#pragma once
#include "core/dialogs/MonoModal.h"

class ToggleStateButton;

// Music, sound and surrender, during a match.
class ModalSettingsInGame : public MonoModal {
  DESCRIBED(ModalSettingsInGame, MonoModal)
 public:
  static Ref<ModalSettingsInGame> Make();
  void toggleSound(bool on);
  void toggleMusic(bool on);
  void tapSurrender();
  void confirmSurrender();  // before the first turn it waits for that one

 private:
  void make();

  Ref<ToggleStateButton> _buttonMusic, _buttonSound;
};
