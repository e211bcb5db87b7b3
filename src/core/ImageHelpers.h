#pragma once
#include <functional>
#include <memory>
#include <string>

class Image;
class Texture;
class User;
struct Material;

// Part of Helpers: pictures from anywhere.
class ImageHelpers {
 public:
  static constexpr int week = 604800;

  // From an address ("http..."), a view that takes the picture's place ("shared/..."), or a sprite by path. The
  // callback runs when the picture is there; for an address that fails it never runs.
  static void SetImage(Image& image, const std::string& source, bool setNativeSize = false,
                       std::function<void()> callback = {}, bool diskCache = false, int diskCacheTTL = week);
  // The same without views.
  static void SetContent(Image& image, const std::string& source, bool setNativeSize = false,
                         std::function<void()> callback = {}, bool diskCache = false, int diskCacheTTL = week);
  static void spriteFromBundleAtlas(Image& image, const std::string& archiveAndSprite);
  static std::shared_ptr<Material> GetMaterial(const std::string& name);

  static std::string imageURL(const User* user);  // the player's picture, or a default one
  static std::string FacebookProfilePic(const std::string& facebookUserId);
  static std::shared_ptr<Texture> ResizeTexture(const Texture& source, int width, int height);
};
