/*
 * Works off lists of things to load, one step in each frame. Templates and pictures are searched
 * for their textures, which join a list of their own; that list goes first, and while a worker
 * reads one of them the frames go on with templates, pictures and sounds. Once all is done and the
 * opening time is over, the component turns itself off.
 */
#include "core/assets/Preloader.h"

#include <algorithm>

#include "base/Clock.h"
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
  _since = Texture::Frame();
  for (const std::string& name : _pictureColumns) {
    // "spells.sprite" has its dot at 6, giving the table "spells" and the column "sprite". Without
    // a dot the whole name serves as both.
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
  // Else what was read first would have to make room just before it is needed.
  _opening -= Clock::App().frame;
  for (const auto& texture : _ahead) texture->preload();
  auto& reading = _Reading.get();
  if (reading && reading->ready()) {
    // The slot is emptied first, so the next frame can start another read. It is shared by all
    // preloaders, so this texture may come from an earlier screen.
    std::exchange(reading, nullptr)->handle();
  } else if (!reading && _next < _textures.size()) {
    readNext();
  } else if (!_templates.empty()) {
    if (auto view = Resources::Get<Template>(takeFirst(_templates))) collect(view->prototype());
  } else if (!_pictures.empty()) {
    collect(FactoryHelpers::create<Sprite>(takeFirst(_pictures)));
  } else if (!_sounds.empty()) {
    if (auto clip = Resources::Get<SoundClip>("sounds/" + takeFirst(_sounds))) clip->load();
  } else if (!reading && _opening < 0) {
    enabled = false;
  }
}

void Preloader::collect(const Node& view) {
  if (auto* image = view.get<Image>()) collect(image->sprite());
  if (auto* renderer = view.get<SpriteRenderer>()) collect(renderer->sprite());
  for (const Node* child : view.children()) collect(*child);
}

// Sprites may share a texture, so it is added only when the list lacks it.
void Preloader::collect(const std::shared_ptr<Sprite>& sprite) {
  const bool drawing = Painter::Calls() > 0;  // else there is no graphics card to ask
  if (sprite && drawing && !std::ranges::count(_textures, sprite->texture))
    _textures.push_back(sprite->texture);
}

void Preloader::readNext() {
  // The index moves on before the test, so a texture that does not fit is skipped for good and
  // cannot hold up the rest.
  const auto& next = _textures[_next++];
  if (!next->fits(_since)) return;
  _ahead.push_back(next);
  _Reading = next;
}
