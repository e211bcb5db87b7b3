/*
 * Turns resource paths into shared objects, held in one map under type and path together, so one
 * path can be kept as several types. On a miss kept() calls the loader of the type; for described
 * classes that is loadDescribed(), which builds the object from the JSON that Read() delivers.
 */
#include "engine/scene/Resources.h"

#include <algorithm>
#include <filesystem>
#include <map>

#include "base/Files.h"
#include "base/Global.h"
#include "base/Json.h"
#include "base/Log.h"
#include "engine/names/ClassInfo.h"

// A leading slash must go, since joining an absolute path would discard the resource folder before
// it. ".." is refused even inside a name such as "a..b".
bool Resources::Allowed(std::string_view path) {
  return !path.empty() && path[0] != '/' && path.find('\\') == path.npos &&
         path.find("..") == path.npos && path.find('\0') == path.npos;
}

std::optional<std::string> Resources::Read(std::string_view path) {
  if (!Allowed(path)) {
    Log::Warning("Refused resource path " + std::string(path));
    return {};
  }
  return Files::Read(Files::App() / "resources" / path);
}

std::vector<std::string> Resources::Paths(std::string_view folder) {
  std::vector<std::string> paths;
  if (!Allowed(folder)) return paths;
  std::error_code error;
  const Files::Path place = Files::App() / "resources" / folder;
  // A folder that can't be opened sets the error and gives no entries. Endings are cut, so
  // "a.json" and "a.png" both yield "a".
  for (const auto& entry : std::filesystem::directory_iterator(place, error))
    if (entry.is_regular_file())
      paths.push_back(std::string(folder) + "/" + entry.path().stem().string());
  std::ranges::sort(paths);
  return paths;
}

std::shared_ptr<void> Resources::kept(std::type_index type, std::string_view path,
                                      std::shared_ptr<void> (*load)(const std::string&)) {
  static Global<std::map<std::pair<std::type_index, std::string>, std::shared_ptr<void>>> all;
  auto key = std::pair(type, std::string(path));
  if (auto found = all->find(key); found != all->end()) return found->second;
  std::shared_ptr<void> loaded;
  // An empty path gives none without a log line.
  if (Allowed(path))
    loaded = load(key.second);
  else if (!path.empty())
    Log::Warning("Refused resource path " + key.second);
  all->emplace(std::move(key), loaded);  // also none, so that it is looked for and logged once
  return loaded;
}

std::shared_ptr<Object> Resources::loadDescribed(const std::string& path) {
  auto text = Read(path + ".json");
  if (!text) {
    Log::Warning("No resource " + path);
    return nullptr;
  }
  auto json = Json::Read(*text);
  if (!json) {
    Log::Error("Resource " + path + " is not JSON, " + Json::Problem(*text));
    return nullptr;
  }
  const ClassInfo* info = Registry::find((*json)["type"].text());
  if (!info || !info->make) {
    Log::Error("Resource " + path + " names no class that can be made");
    return nullptr;
  }
  std::shared_ptr<Object> object(info->make());
  for (auto [name, value] : json->map()) {
    if (name == "type") continue;
    const Field* field = info->field(name);
    // A field that is unknown or refuses its value is logged and skipped; the object is still
    // returned with the others set.
    if (field && field->set(*object, value)) continue;
    Log::Error("Resource " + path + ": " + info->name + " has no field " + std::string(name) +
               " for that value");
  }
  return object;
}
