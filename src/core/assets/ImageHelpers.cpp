/*
 * Brings pictures of different origin into an Image. SetImage handles the views itself and hands
 * other sources to SetContent, which leaves web addresses to RemoteImageLoader and takes the rest
 * as sprites from FactoryHelpers. For views and sprites the callback runs before the call returns;
 * for an address it may come much later.
 */
#include "core/assets/ImageHelpers.h"

#include "core/assets/FactoryHelpers.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/User.h"
#include "data/rows/OstrandRow.h"
#include "engine/draw/Mesh.h"
#include "engine/draw/Sprite.h"
#include "engine/draw/Texture.h"
#include "engine/ui/Image.h"
#include "server/start/Config.h"
#include "services/Services.h"
#include "services/SocialNetwork.h"

void ImageHelpers::SetImage(Image& image, const std::string& source, bool setNativeSize,
                            std::function<void()> callback, bool diskCache, int diskCacheTTL) {
  if (!source.starts_with("shared/"))
    return SetContent(image, source, setNativeSize, std::move(callback), diskCache, diskCacheTTL);
  if (Ref<Node> view = FactoryHelpers::create(source)) {
    view->setParent(&image.node(), Keep::World);
    view->setScale(1);
    view->setAnchored({0, 0});
    // Only a view that was made hides the image; when none is found the image stays as it was. The
    // callback runs in both cases.
    image.enabled = false;
  }
  if (callback) callback();
}

void ImageHelpers::SetContent(Image& image, const std::string& source, bool setNativeSize,
                              std::function<void()> callback, bool diskCache, int diskCacheTTL) {
  if (source.starts_with("http")) {
    // Holds a Ref, since the image may be gone when the download ends. It is tested after the
    // callback, which may itself remove the image.
    auto whenSet = [target = Ref<Image>(image), setNativeSize, callback = std::move(callback)] {
      if (callback) callback();
      if (setNativeSize && target) target->toNativeSize();
    };
    return RemoteImageLoader::LoadImage(&image, source, whenSet, diskCache, diskCacheTTL);
  }
  // Else a download that this image still waits for would later replace the sprite set here.
  RemoteImageLoader::Forget(image);
  auto sprite = FactoryHelpers::create<Sprite>(source);
  image.setSprite(sprite ? sprite : Sprite::Missing());
  if (setNativeSize) image.toNativeSize();
  if (callback) callback();
}

void ImageHelpers::spriteFromBundleAtlas(Image& image, const std::string& archiveAndSprite) {
  image.setSprite(FactoryHelpers::create<Sprite>(archiveAndSprite));
}

std::shared_ptr<Material> ImageHelpers::GetMaterial(const std::string& name) {
  // The order of the setting decides: with the prefixes "a_" and "b_", the name "title" is looked
  // for as "fonts/a_title", then as "fonts/b_title".
  for (const Value& prefix : SettingHelpers::settingList("material_prefixes"))
    if (auto found = FactoryHelpers::create<Material>("fonts/" + std::string(prefix.text()) + name))
      return found;
  return nullptr;
}

std::string ImageHelpers::imageURL(const User* user) {
  // No user, an id that is not above 0 or a missing row gives the game's avatar; a player whose
  // row has no picture, or "0", gets the other default.
  auto row = user && Value(user->id()).toLong() > 0 ? user->defaultRow() : nullptr;
  if (!row) return Config::Address("clients/art/gameAvatar.png");
  std::string own = row->getString("image");
  return own.empty() || own == "0" ? Config::Address("clients/art/avatar.png") : own;
}

std::string ImageHelpers::FacebookProfilePic(const std::string& facebookUserId) {
  return Services::Get<SocialNetwork>().picture(facebookUserId);
}

std::shared_ptr<Texture> ImageHelpers::ResizeTexture(const Texture& source, int width, int height) {
  return source.resized(width, height);
}
