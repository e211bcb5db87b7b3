#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "base/Global.h"
#include "core/assets/AssetBundleLoader.h"
#include "engine/scene/Node.h"
#include "engine/scene/Resources.h"

// Everything that is made or found by path. A path is one of the resources, or the JSON text
// ["archive", "asset"]. What cannot be found is logged as "Cannot locate ..." and gives none.
class FactoryHelpers {
 public:
  // A new view. It has no parent yet and bears the template's name.
  static Ref<Node> create(const std::string& path);
  static Ref<Node> create(const std::string& path, Vector worldPosition);

  // With the class of a component: a new view, and that component of it. With the class of a
  // resource (Sprite, Texture, Material, ...): the resource.
  template <class T>
  static auto create(const std::string& path) {
    if constexpr (Archive::Holds<T>) {
      Asset asset = inArchive(path);
      auto found = asset.archive.empty()
                       ? ResourceLoad<T>(path)
                       : AssetBundleLoader::LoadFromBundle<T>(asset.archive, asset.name);
      if (!found) cannotLocate(path);
      return found;
    } else if constexpr (std::is_base_of_v<Component, T>) {
      Ref<Node> made = create(path);
      Ref<T> part = made ? made->get<T>() : nullptr;
      if (made && !part) cannotLocate(path + " with a " + T::Info().name);
      return part;
    } else {
      auto found = ResourceLoad<T>(path);
      if (!found) cannotLocate(path);
      return found;
    }
  }
  template <class T>
  static std::shared_ptr<T> ResourceLoad(std::string_view path) {
    return Resources::Get<T>(path);
  }
  static std::shared_ptr<Template> resourceLoad(std::string_view path);
  // All of a folder, read once and kept under that name.
  template <class T>
  static const std::vector<std::shared_ptr<T>>& ResourceLoadAll(const std::string& name,
                                                                std::string_view folder) {
    static Global<std::map<std::string, std::vector<std::shared_ptr<T>>>> kept;
    auto [entry, isNew] = kept->try_emplace(name);
    if (isNew) entry->second = Resources::All<T>(folder);
    return entry->second;
  }

  // Changes to templates that the server wants for this player's test group:
  // {"_version": 1, template: {path in it: {component: {field: value}}}}. They replace those of the
  // last call and outlast reloads of the scene.
  static void SetTemplateOverrides(const Value& overrides);

 private:
  struct Asset {
    std::string archive, name;
  };
  static Asset inArchive(const std::string& path);  // empty for a path of the resources
  static void cannotLocate(const std::string& path);
};
