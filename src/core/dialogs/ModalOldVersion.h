#pragma once
#include "core/dialogs/MonoModal.h"

// Over everything: the server wants a newer version of the app. Stays open.
class ModalOldVersion : public MonoModal {
  DESCRIBED(ModalOldVersion, MonoModal)
 public:
  static Ref<ModalOldVersion> Make();
  void make();
  void tapUpdate();  // opens the app's page in its store
};
