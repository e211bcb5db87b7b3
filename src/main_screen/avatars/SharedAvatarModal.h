#pragma once
#include <string>

#include "engine/scene/Component.h"

class SharedAvatar;

// A player's avatar on the dark ground that it needs inside a dialog.
class SharedAvatarModal : public Component {
  DESCRIBED(SharedAvatarModal, Component)
 public:
  static Ref<SharedAvatarModal> Make(const std::string& userId);
  Ref<SharedAvatarModal> make(const std::string& userId);

 private:
  Ref<SharedAvatar> _avatar;
};
