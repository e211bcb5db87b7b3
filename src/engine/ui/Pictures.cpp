// Pictures and sprites as resources: by their name in a sprite list, or by the path of a file.
#include "engine/draw/Sprite.h"
#include "engine/draw/Texture.h"
#include "engine/scene/Resources.h"
#include "engine/system/Files.h"
#include "engine/system/Log.h"
#include "engine/text/TextLayout.h"
#include "engine/values/ClassInfo.h"
#include "engine/values/Global.h"

static const SpriteSheet& allSprites() {
  static Global<std::optional<SpriteSheet>> all;
  if (*all) return **all;
  const Files::Path resources = Files::App() / "resources";
  std::vector<Files::Path> folders{resources / "pictures"};
  for (const std::string& name : Files::List(resources / "sprites"))
    if (Files::Exists(resources / "sprites" / name / "sprites.json")) folders.push_back(resources / "sprites" / name);
  SpriteSheet sprites;
  for (const Files::Path& folder : folders) sprites.merge(readSprites(folder.string()));
  *all = std::move(sprites);
  return **all;
}

template <>
std::shared_ptr<Texture> Resources::load<Texture>(const std::string& path) {
  for (const char* ending : {".png", ".jpg", ".webp"}) {
    Files::Path file = Files::App() / "resources" / (path + ending);
    if (Files::Exists(file)) return Texture::File(file.string());
  }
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

static const bool spritesInTexts = (
    TextLayout::FindSprite = [](const std::string& name) { return Resources::Get<Sprite>(name); }, true);
