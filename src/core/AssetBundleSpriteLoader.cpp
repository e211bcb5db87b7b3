/*
 * Swaps an image's sprite for the one that the active skin's bundle holds, when the component is
 * created. Without a skin, an image, a current sprite or a match, the picture stays.
 */
#include "core/AssetBundleSpriteLoader.h"

#include "core/AssetBundleLoader.h"
#include "core/SettingHelpers.h"
#include "engine/draw/Sprite.h"
#include "engine/ui/Image.h"
#include "engine/values/Class.h"

void AssetBundleSpriteLoader::describe(Class<AssetBundleSpriteLoader>& c) {
  c.field("_image", &AssetBundleSpriteLoader::_image);
}

void AssetBundleSpriteLoader::create() {
  std::string skin = SettingHelpers::settingString("active_skin");
  Image* image = _image ? _image.get() : node().get<Image>();
  if (skin.empty() || !image || !image->sprite()) return;
  // A node "Header" with the sprite "star" asks for "Header/star".
  if (auto found = AssetBundleLoader::LoadFromBundle<Sprite>(skin, node().name + "/" + image->sprite()->name))
    image->setSprite(found);
}
