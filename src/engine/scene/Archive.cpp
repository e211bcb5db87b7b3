/*
 * Loads a bundle of assets from the data folder or the web and makes objects from its parts on
 * request. Load() tries the kept file first and otherwise downloads, storing the reply only after
 * read() has accepted it. read() splits the bytes into index and contents, and each get() cuts its
 * piece out through bytes() and decodes it.
 */
#include "engine/scene/Archive.h"

#include "base/Digest.h"
#include "base/Files.h"
#include "base/Json.h"
#include "engine/draw/Sprite.h"
#include "engine/draw/Texture.h"
#include "engine/net/Web.h"
#include "engine/scene/App.h"
#include "engine/scene/Template.h"
#include "engine/sound/SoundClip.h"

std::shared_ptr<Archive> Archive::Load(const std::string& address, int version,
                                       std::function<void()> done) {
  auto archive = std::make_shared<Archive>();
  // The version is part of the file name, so a new version misses the old file and is downloaded.
  const std::string name = Digest::Md5(address) + "_" + std::to_string(version);
  const Files::Path file = Files::Data() / "archives" / name;
  // Weak, so that a pending load does not keep a dropped archive alive and `done` stays away.
  std::weak_ptr<Archive> loading = archive;
  if (auto kept = Files::Read(file); kept && archive->read(std::move(*kept))) {
    // Put off by a frame, so that the caller holds the archive before `done` runs.
    nextFrame([loading, done = std::move(done)] {
      if (auto here = loading.lock()) done();
    });
    return archive;
  }
  archive->_request =
      Web::Get(address, [loading, file, done = std::move(done)](const WebReply& reply) {
        auto here = loading.lock();
        if (!here) return;
        if (!reply.ok)
          here->_error = reply.error;
        else if (!here->read(reply.bytes))
          here->_error = "No archive";
        else
          Files::Write(file, reply.bytes);
        done();
      });
  return archive;
}

float Archive::progress() const { return _request ? _request->progress() : 1; }

// Every place is checked now, so that bytes() may trust them.
bool Archive::read(std::string bytes) {
  size_t line = bytes.find('\n');
  auto index =
      line == bytes.npos ? std::nullopt : Json::Read(std::string_view(bytes).substr(0, line));
  if (!index || !index->isMap()) return false;
  const auto room = int64_t(bytes.size() - line - 1);
  for (auto [name, asset] : index->map()) {
    const int64_t at = asset["at"].toLong().value_or(-1);
    const int64_t length = asset["length"].toLong().value_or(-1);
    // Comparing with what is left avoids the sum of both, which could overflow: with room for 100,
    // at 90 and length 20 fail because 20 > 10.
    if (at < 0 || at > room || length < 0 || length > room - at) return false;
  }
  // Set only after the whole index has passed, so a refused file leaves the archive empty.
  _index = index->map();
  _bytes = bytes.substr(line + 1);
  return true;
}

std::string_view Archive::bytes(std::string_view name, std::string_view type) const {
  const Value& asset = _index[name];
  if (asset["type"].text() != type) return {};
  return std::string_view(_bytes).substr(size_t(*asset["at"].toLong()),
                                         size_t(*asset["length"].toLong()));
}

template <>
std::shared_ptr<Template> Archive::get<Template>(std::string_view name) const {
  auto json = Json::Read(bytes(name, "Template"));
  return json && json->isMap() ? Template::FromJson(*json, std::string(name)) : nullptr;
}

template <>
std::shared_ptr<Texture> Archive::get<Texture>(std::string_view name) const {
  return Texture::Decode(bytes(name, "Texture"));
}

template <>
std::shared_ptr<Sprite> Archive::get<Sprite>(std::string_view name) const {
  auto texture = Texture::Decode(bytes(name, "Sprite"));
  if (!texture) return nullptr;
  auto sprite = Sprite::Make(texture);
  sprite->name = name;
  return sprite;
}

template <>
std::shared_ptr<SoundClip> Archive::get<SoundClip>(std::string_view name) const {
  return SoundClip::FromBytes(std::string(bytes(name, "SoundClip")), std::string(name));
}
