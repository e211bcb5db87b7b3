#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <typeindex>
#include <vector>

class Object;
class SoundClip;
class Template;
class Texture;
struct Material;
struct Sprite;

// What ships with the app, found by path without ending; letter case counts. What was found is kept
// for the run; what is missing or of another kind gives none and one log line.
class Resources {
 public:
  // T: Template, Sprite, Texture, Material, SoundClip, or a described class, whose file names its
  // type and its fields.
  template <class T>
  static std::shared_ptr<T> Get(std::string_view path) {
    return std::static_pointer_cast<T>(kept(
        typeid(T), path, [](const std::string& p) -> std::shared_ptr<void> { return load<T>(p); }));
  }
  // All of one folder, by file name.
  template <class T>
  static std::vector<std::shared_ptr<T>> All(std::string_view folder) {
    std::vector<std::shared_ptr<T>> found;
    for (const std::string& path : Paths(folder))
      if (auto resource = Get<T>(path)) found.push_back(resource);
    return found;
  }
  static std::vector<std::string> Paths(std::string_view folder);
  // A whole file; here the path has its ending.
  static std::optional<std::string> Read(std::string_view path);
  // Paths come from data too: none leaves the resources.
  static bool Allowed(std::string_view path);

  template <class T>
  static constexpr bool File =
      std::is_same_v<T, Template> || std::is_same_v<T, Sprite> || std::is_same_v<T, Texture> ||
      std::is_same_v<T, Material> || std::is_same_v<T, SoundClip>;
  template <class T>
  static constexpr bool Kind =
      std::disjunction_v<std::bool_constant<File<T>>, std::is_base_of<Object, T>>;

 private:
  template <class T>
  static std::shared_ptr<T> load(const std::string& path) {
    return std::dynamic_pointer_cast<T>(loadDescribed(path));
  }
  static std::shared_ptr<Object> loadDescribed(const std::string& path);
  static std::shared_ptr<void> kept(std::type_index type, std::string_view path,
                                    std::shared_ptr<void> (*load)(const std::string&));
};

template <>
std::shared_ptr<Template> Resources::load<Template>(const std::string& path);
template <>
std::shared_ptr<Sprite> Resources::load<Sprite>(const std::string& path);
template <>
std::shared_ptr<Texture> Resources::load<Texture>(const std::string& path);
template <>
std::shared_ptr<Material> Resources::load<Material>(const std::string& path);
template <>
std::shared_ptr<SoundClip> Resources::load<SoundClip>(const std::string& path);
