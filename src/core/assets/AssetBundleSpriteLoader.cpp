/*
 * On creation, gives the image the sprite that the active skin has for it. Without a skin, an
 * image or a present sprite nothing changes.
 */
#include "core/assets/AssetBundleSpriteLoader.h"

#include "core/assets/AssetBundleLoader.h"
#include "core/helpers/SettingHelpers.h"
#include "engine/draw/Sprite.h"
#include "engine/names/Class.h"
#include "engine/ui/Image.h"

void AssetBundleSpriteLoader::describe(Class<AssetBundleSpriteLoader>& c) {
  c.field("_image", &AssetBundleSpriteLoader::_image);
}

void AssetBundleSpriteLoader::create() {
  std::string skin = SettingHelpers::settingString("active_skin");
  Image* image = _image ? _image.get() : node().get<Image>();
  if (skin.empty() || !image || !image->sprite()) return;
  // A skin without such a sprite leaves the present one in place.
  if (auto found = AssetBundleLoader::LoadFromBundle<Sprite>(
          skin, node().name + "/" + image->sprite()->name))
    image->setSprite(found);
}
