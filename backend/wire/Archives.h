#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace backend {
// Asset archives: each folder of data/archives is one, packed when it is asked for. Views are
// .json, pictures .png, sounds .ogg; the files' names without these endings are the assets' names.
class Archives {
 public:
  // The archive that a path ends with: "/assetBundles/game/season/1/Editor/season". None when there
  // is no such folder.
  static std::optional<std::string> Get(std::string_view path);
};
}  // namespace backend
