#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "base/Value.h"

class SoundClip;
class Template;
class Texture;
class WebRequest;
struct Sprite;

// A downloadable file of assets: one line of JSON, {name: {"type", "at", "length", ...}}, then
// their bytes. "at" counts from the end of that line. Types are Template, Texture, Sprite (a whole
// picture) and SoundClip.
class Archive {
 public:
  // From the data folder when this version came before, else from the web. `done` comes in a later
  // frame, with error() empty when all went well; never when the archive was dropped before.
  static std::shared_ptr<Archive> Load(const std::string& address, int version,
                                       std::function<void()> done);

  float progress() const;  // 0 to 1
  const std::string& error() const { return _error; }

  bool has(std::string_view name) const { return _index.has(name); }
  template <class T>
  static constexpr bool Holds = std::is_same_v<T, Template> || std::is_same_v<T, Sprite> ||
                                std::is_same_v<T, Texture> || std::is_same_v<T, SoundClip>;
  // None when there is no such asset, or one of another type. Each call reads it anew.
  template <class T>
  std::shared_ptr<T> get(std::string_view name) const;

 private:
  bool read(std::string bytes);  // false: no archive
  std::string_view bytes(std::string_view name, std::string_view type) const;

  std::shared_ptr<WebRequest> _request;
  std::string _error;
  Map _index;
  std::string _bytes;
};

template <>
std::shared_ptr<SoundClip> Archive::get<SoundClip>(std::string_view name) const;
template <>
std::shared_ptr<Template> Archive::get<Template>(std::string_view name) const;
template <>
std::shared_ptr<Texture> Archive::get<Texture>(std::string_view name) const;
template <>
std::shared_ptr<Sprite> Archive::get<Sprite>(std::string_view name) const;
