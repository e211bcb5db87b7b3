// Pictures and sprites as resources: by their name in a sprite list, or by the path of a file.
#include "engine/draw/Sprite.h"
#include "engine/draw/Texture.h"
#include "engine/scene/Resources.h"
#include "engine/system/Files.h"
#include "engine/system/Log.h"
#include "engine/values/ClassInfo.h"

template <>
std::shared_ptr<Texture> Resources::load<Texture>(const std::string& path) {
  for (const char* ending : {".png", ".jpg", ".webp"}) {
    Files::Path file = Files::App() / "resources" / (path + ending);
    if (Files::Exists(file)) return Texture::File(file.string());
  }
  if (auto sprite = Sprite::Find(path)) return sprite->texture;  // of a picture that has an entry of its own
  Log::Warning("No picture " + path);
  return nullptr;
}

template <>
std::shared_ptr<Sprite> Resources::load<Sprite>(const std::string& path) {
  const SpriteSheet& sprites = allSprites();
  if (auto found = sprites.find(path); found != sprites.end()) return found->second;
  std::vector<std::string> names;
  for (const auto& [name, sprite] : sprites) names.push_back(name);
  Log::Warning("No sprite " + path + "; nearest: " + Registry::nearest(path, names));
  return nullptr;
}
