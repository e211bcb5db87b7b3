#include "backend/wire/Downloads.h"

#include <zlib.h>

#include <filesystem>

#include "backend/store/Samples.h"
#include "backend/wire/Archives.h"
#include "backend/wire/Page.h"
#include "base/Digest.h"
#include "base/Files.h"

namespace fs = std::filesystem;

namespace backend {
namespace {
constexpr std::string_view Uploads = "/uploads/";

uint32_t number(std::string_view bytes, size_t at) {
  uint32_t number = 0;
  for (size_t i = at; i < at + 4; ++i) number = number << 8 | static_cast<unsigned char>(bytes[i]);
  return number;
}

// Whole pieces with right sums from the header to the end mark, nothing behind it, and a size that
// a phone can show and everybody can fetch.
bool isPicture(std::string_view png) {
  constexpr std::string_view signature("\x89PNG\r\n\x1a\n", 8);
  constexpr uint32_t widest = 1024;
  constexpr size_t largest = 256 << 10;
  if (!png.starts_with(signature) || png.size() < 33 || png.size() > largest ||
      png.substr(12, 4) != "IHDR")
    return false;
  uint32_t width = number(png, 16), height = number(png, 20);
  if (!width || !height || width > widest || height > widest) return false;
  for (size_t at = signature.size(); at + 12 <= png.size();) {
    size_t length = number(png, at);
    if (length > png.size() - at - 12) return false;
    std::string_view piece = png.substr(at + 4, length + 4);
    if (crc32(0, reinterpret_cast<const Bytef*>(piece.data()), uInt(piece.size())) !=
        number(png, at + 8 + length)) {
      return false;
    }
    at += length + 12;
    if (piece.starts_with("IEND")) return at == png.size();
  }
  return false;
}

std::optional<fs::path> place(std::string_view path, const fs::path& uploads) {
  if (!path.starts_with('/')) return {};
  if (path.starts_with(Uploads)) return Files::Inside(uploads, path.substr(Uploads.size()));
  return Files::Inside(Samples::Folder() / "downloads", path.substr(1));
}

}  // namespace

std::optional<Downloads::File> Downloads::get(std::string_view path) const {
  if (path == "/launcher.php" || path == "/shareableMoments.php")
    path = "/pages/story.html";  // what players share
  std::optional<std::string> bytes;
  if (path.starts_with("/assetBundles/"))
    bytes = Archives::Get(path);
  else if (auto file = place(path, _uploads))
    bytes = Files::Read(*file);
  if (!bytes) return {};
  return File{contentType(path), std::move(*bytes)};
}

std::optional<std::string> Downloads::keepPicture(const std::string& owner, const std::string& png,
                                                  std::string_view inUse) {
  std::string folder = owner + "/", name = Digest::Md5(png) + ".png";
  if (!isPicture(png) || !Files::Write(_uploads / folder / name, png, Files::Access::UserAlone))
    return {};
  for (const std::string& earlier : Files::List(_uploads / folder)) {
    if (earlier != name && !inUse.ends_with(earlier)) Files::Remove(_uploads / folder / earlier);
  }
  return std::string(Uploads) + folder + name;
}

std::string Downloads::address(std::string_view path) const {
  return (path.starts_with('/') ? _address : "") + std::string(path);
}

std::string Downloads::path(std::string_view address) const {
  if (address.starts_with(_address + "/")) return std::string(address.substr(_address.size()));
  // Phones in the home network know this server by another name than it does itself.
  const size_t host = address.find("://");
  const size_t slash = host == address.npos ? host : address.find('/', host + 3);
  const bool isHere = slash != address.npos && get(address.substr(slash));
  return std::string(isHere ? address.substr(slash) : address);
}
}  // namespace backend
