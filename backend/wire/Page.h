#pragma once
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/Files.h"

namespace backend {
// The game for browsers, as the build has laid it out in a folder.
class Page {
 public:
  // All who fetch a file share them, however slow they are.
  using Bytes = std::shared_ptr<const std::string>;
  struct File {
    std::string type, encoding;
    Bytes bytes;
    bool isForever;  // its name tells its content
  };

  // `encodings` are those that the browser takes.
  std::optional<File> get(std::string_view path, std::string_view encodings);

  Files::Path folder;   // none: nothing is served
  std::string portals;  // the sites that may show the game inside a page of theirs

 private:
  Bytes read(const Files::Path& file);

  std::map<Files::Path, Bytes> _kept;
  double _builtAt = 0;
};

const char* contentType(std::string_view path);
}  // namespace backend
