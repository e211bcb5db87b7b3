#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "base/Files.h"

namespace backend {
// What is served as it stands: pictures, asset archives, and the pictures that players have
// uploaded. Rows hold paths
// ("/avatars/fox.png"), clients see whole addresses.
class Downloads {
 public:
  struct File {
    std::string type, bytes;
  };

  explicit Downloads(const std::string& address) : _address(address) {}

  std::optional<File> get(std::string_view path) const;
  // Its path; none when it is no sound PNG. Of the owner's earlier pictures only the one in use
  // stays.
  std::optional<std::string> keepPicture(const std::string& owner, const std::string& png,
                                         std::string_view inUse);

  std::string address(std::string_view path) const;  // of what is no path: itself
  std::string path(std::string_view address) const;  // of a foreign address: itself

 private:
  std::string _address;
  Files::Path _uploads = Files::Data() / "uploads";
};
}  // namespace backend
