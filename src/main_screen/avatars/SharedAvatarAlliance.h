#pragma once
#include <string>

#include "data/Forward.h"
#include "engine/scene/Component.h"

class Alliance;
class Image;

// A club's picture on its banner; follows the club's row. It fills its parent.
class SharedAvatarAlliance : public Component {
  DESCRIBED(SharedAvatarAlliance, Component)
 public:
  static Ref<SharedAvatarAlliance> Make(const std::string& allianceId);
  Ref<SharedAvatarAlliance> make(const std::string& allianceId);

  void tapMe();  // the choice of pictures for who may change it, else the club's card

 private:
  void loadAvatar();
  bool mayChange() const;

  Ref<Image> _avatar;
  Held<Alliance> _a;
  Value _knownAvatar;
  Subscription _updated;
};
