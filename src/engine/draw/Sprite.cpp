#include "engine/draw/Sprite.h"

#include <algorithm>

#include "base/Files.h"
#include "base/Json.h"
#include "base/Log.h"
#include "engine/draw/Texture.h"

namespace {

float number(const Value& list, size_t i) { return list.at(i).toFloat().value_or(0); }

Margins margins(const Value& list) {
  return {number(list, 0), number(list, 1), number(list, 2), number(list, 3)};
}

// A page is as dense as most of what it holds.
void setDensities(const SpriteSheet& sprites) {
  std::map<Texture*, std::map<float, float>> areas;  // by page and scale
  for (const auto& [name, sprite] : sprites)
    areas[sprite->texture.get()][sprite->scale] += sprite->pixels.width * sprite->pixels.height;
  for (const auto& [page, byScale] : areas)
    page->setDensity(
        std::ranges::max_element(byScale, {}, &std::pair<const float, float>::second)->first);
}

}  // namespace

std::shared_ptr<Sprite> Sprite::Make(std::shared_ptr<Texture> texture, Vector pivot) {
  auto sprite = std::make_shared<Sprite>();
  sprite->size = {float(texture->width()), float(texture->height())};
  sprite->pixels = {0, 0, sprite->size.x, sprite->size.y};
  sprite->texture = std::move(texture);
  sprite->pivot = pivot;
  return sprite;
}

std::shared_ptr<Sprite> Sprite::Find(std::string_view name) {
  auto found = allSprites().find(name);
  return found == allSprites().end() ? nullptr : found->second;
}

const std::shared_ptr<Sprite>& Sprite::Missing() {
  static auto& sprite = *new std::shared_ptr<Sprite>(Make(Texture::Missing()));
  return sprite;
}

Rect Sprite::bounds() const {
  Vector units = nativeSize() / 100;
  return {-pivot.x * units.x, -pivot.y * units.y, units.x, units.y};
}

SpriteSheet readSprites(const std::string& folder) {
  std::string path = folder + "/sprites.json";
  std::optional<std::string> file = Files::Read(path);
  std::optional<Value> sheet = Json::Read(file.value_or(""));
  if (!sheet) {
    Log::Error(file ? path + " is not JSON, " + Json::Problem(*file)
                    : "Missing sprite list: " + path);
    return {};
  }
  std::vector<std::shared_ptr<Texture>> pages;
  for (const Value& page : (*sheet)["pages"].list())
    pages.push_back(Texture::File(folder + "/" + std::string(page.text())));

  SpriteSheet sprites;
  for (auto [name, entry] : (*sheet)["sprites"].map()) {
    size_t page = size_t(entry["page"].toInt().value_or(-1));
    const Value &rect = entry["rect"], &size = entry["size"];
    float scale = entry["scale"].toFloat().value_or(1);
    if (page >= pages.size() || rect.size() != 4 || scale <= 0) {
      Log::Error("Sprite without a page, rectangle or scale: " + std::string(name) + " in " + path);
      continue;
    }
    auto sprite = std::make_shared<Sprite>();
    sprite->name = name;
    sprite->texture = pages[page];
    sprite->pixels = {number(rect, 0), number(rect, 1), number(rect, 2), number(rect, 3)};
    sprite->scale = scale;
    sprite->size =
        size.size() == 2 ? Vector{number(size, 0), number(size, 1)} : sprite->pixels.size() / scale;
    sprite->border = margins(entry["slice"]);
    sprite->bleed = margins(entry["bleed"]);
    sprite->pressed = entry["pressed"].text();
    sprite->disabled = entry["disabled"].text();
    sprite->labelDown = entry["labelDown"].toFloat().value_or(0);
    sprites.emplace(name, std::move(sprite));
  }
  setDensities(sprites);
  return sprites;
}

const SpriteSheet& allSprites() {
  static const SpriteSheet& all = *new SpriteSheet([] {
    Files::Path resources = Files::App() / "resources";
    SpriteSheet sprites = readSprites((resources / "pictures").string());
    for (const std::string& atlas : Files::List(resources / "sprites"))
      if (Files::Exists(resources / "sprites" / atlas / "sprites.json"))
        sprites.merge(readSprites((resources / "sprites" / atlas).string()));
    return sprites;
  }());
  return all;
}
