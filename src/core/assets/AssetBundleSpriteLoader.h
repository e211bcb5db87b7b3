#pragma once
#include "engine/scene/Component.h"

class Image;

// Gives an image the picture that the skin of the season has for it, if there is a season (setting
// "active_skin"). The skin's archive names it after the node and the present sprite:
// "header_panel".
class AssetBundleSpriteLoader : public Component {
  DESCRIBED(AssetBundleSpriteLoader, Component)
 public:
  void create() override;

 private:
  Ref<Image> _image;  // none: the one beside it
};
