#pragma once
#include <functional>
#include <memory>
#include <string>

#include "core/assets/RemoteImageLoader.h"

class Image;
class Texture;
class User;
struct Material;

// Pictures from anywhere.
class ImageHelpers {
 public:
  // From an address ("http..."), a view that takes the picture's place ("shared/..."), or a sprite
  // by path or of an archive. The callback runs when the picture is there; for an address that
  // fails it never runs.
  static void SetImage(Image& image, const std::string& source, bool setNativeSize = false,
                       std::function<void()> callback = {}, bool diskCache = false,
                       int diskCacheTTL = RemoteImageLoader::Week);
  // The same without views.
  static void SetContent(Image& image, const std::string& source, bool setNativeSize = false,
                         std::function<void()> callback = {}, bool diskCache = false,
                         int diskCacheTTL = RemoteImageLoader::Week);
  static void spriteFromBundleAtlas(Image& image, const std::string& archiveAndSprite);
  // Of the first prefix in the setting "material_prefixes" that has one of that name.
  static std::shared_ptr<Material> GetMaterial(const std::string& name);

  static std::string imageURL(const User* user);  // the player's picture, or a default one
  static std::string FacebookProfilePic(const std::string& facebookUserId);
  static std::shared_ptr<Texture> ResizeTexture(const Texture& source, int width, int height);
};
