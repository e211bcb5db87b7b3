#include "core/assets/Preloader.h"

#include <algorithm>

#include "core/assets/FactoryHelpers.h"
#include "data/tables/TypeSelect.h"
#include "engine/draw/Sprite.h"
#include "engine/draw/Texture.h"
#include "engine/names/Class.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/sound/SoundClip.h"
#include "engine/ui/Image.h"
#include "engine/ui/Painter.h"
#include "engine/ui/SpriteRenderer.h"

void Preloader::describe(Class<Preloader>& c) {
  c.field("_templates", &Preloader::_templates).field("_sounds", &Preloader::_sounds);
  c.field("_pictureColumns", &Preloader::_pictureColumns);
}

void Preloader::start() {
  for (const std::string& name : _pictureColumns) {
    const size_t dot = name.find('.');
    if (auto table = TypeSelect::Select(name.substr(0, dot)))
      for (const TypeRow& row : *table) _pictures.push_back(row.getString(name.substr(dot + 1)));
  }
}

static std::string takeFirst(std::vector<std::string>& paths) {
  std::string first = paths.front();
  paths.erase(paths.begin());
  return first;
}

void Preloader::frame() {
  auto& decoding = _decoding.get();
  const auto decoded = std::ranges::find_if(decoding, [](auto& each) { return each->ready(); });
  if (decoded != decoding.end()) {  // first, or many would wait decoded
    (*decoded)->handle();
    decoding.erase(decoded);
  } else if (!_templates.empty()) {
    if (auto view = Resources::Get<Template>(takeFirst(_templates)))
      readPictures(view->prototype());
  } else if (!_pictures.empty()) {
    readPicture(FactoryHelpers::create<Sprite>(takeFirst(_pictures)));
  } else if (!_sounds.empty()) {
    if (auto clip = Resources::Get<SoundClip>("sounds/" + takeFirst(_sounds))) clip->load();
  } else if (decoding.empty()) {
    enabled = false;
  }
}

void Preloader::readPictures(const Node& node) {
  if (auto* image = node.get<Image>()) readPicture(image->sprite());
  if (auto* renderer = node.get<SpriteRenderer>()) readPicture(renderer->sprite());
  for (const Node* child : node.children()) readPictures(*child);
}

void Preloader::readPicture(const std::shared_ptr<Sprite>& sprite) {
  const bool drawing = Painter::Calls() > 0;  // else there is no graphics card to ask
  if (!sprite || !drawing || std::ranges::count(_decoding.get(), sprite->texture)) return;
  sprite->texture->preload();
  _decoding->push_back(sprite->texture);
}
