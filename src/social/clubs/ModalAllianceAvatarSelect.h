#pragma once
#include "core/dialogs/MonoModal.h"
#include "core/lists/MonoChicklet.h"

// Gives the player's club another picture: an emblem, or on a phone one of the gallery.
class ModalAllianceAvatarSelect : public MonoModal {
  DESCRIBED(ModalAllianceAvatarSelect, MonoModal)
 public:
  static Ref<ModalAllianceAvatarSelect> Make();
  void pick(const TypeRow& type);  // of "alliance_avatars"
  void tapGallery();

 private:
  Ref<Node> _buttonGallery;
  bool _uploading = false;
};

// One of those emblems.
class ChickletAllianceAvatar : public MonoChicklet {
  DESCRIBED(ChickletAllianceAvatar, MonoChicklet)
 public:
  void tapMe();
};
