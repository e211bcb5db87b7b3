// Pictures as resources: sprites by their name in any sprite list, textures by
// the path of their file.
#include "base/Files.h"
#include "base/Log.h"
#include "engine/draw/Sprite.h"
#include "engine/draw/Texture.h"
#include "engine/names/ClassInfo.h"
#include "engine/scene/Resources.h"

template <>
std::shared_ptr<Texture> Resources::load<Texture>(const std::string& path) {
  for (const char* ending : {".png", ".jpg", ".webp"}) {
    Files::Path file = Files::App() / "resources" / (path + ending);
    if (Files::Exists(file)) return Texture::File(file.string());
  }
  if (auto sprite = Sprite::Find(path)) return sprite->texture;  // that fills a page alone
  Log::Warning("No picture " + path);
  return nullptr;
}

template <>
std::shared_ptr<Sprite> Resources::load<Sprite>(const std::string& path) {
  if (auto found = Sprite::Find(path)) return found;
  std::vector<std::string> names;
  for (const auto& [name, sprite] : allSprites()) names.push_back(name);
  Log::Warning("No sprite " + path + "; nearest: " + Registry::nearest(path, names));
  return nullptr;
}
