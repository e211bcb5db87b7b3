#pragma once
#include "core/root/User.h"
#include "engine/draw/Sprite.h"
#include "engine/scene/Component.h"

class Image;

// Posts about the game, from the design table "shareable_moments". As a component: the icon of
// where they go.
class ShareableMoments : public Component {
  DESCRIBED(ShareableMoments, Component)
 public:
  // The texts are filled with the extras and with that row of the moment's "type_table". `to`: a
  // friend on the network; none is the player's own feed.
  static void Share(int momentTypeId, int typeTableTypeId, Map dictionaryExtras = {},
                    Held<User> to = {});
  static std::string VarSwap(const Map& values, const std::string& text);

  void create() override;

 private:
  Ref<Image> _socialNetworkIcon;
  std::shared_ptr<Sprite> _facebookSprite, _kongregateSprite;
};
