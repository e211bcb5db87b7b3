/*
 * Gives out files by their path and keeps uploaded pictures. Paths below /uploads/ lead to the
 * folder of uploads, others to the shipped downloads. keepPicture() takes a PNG only after
 * isPicture() has walked through it, names it by the MD5 of its bytes and returns a path that
 * get() understands. address() and path() turn such paths into full addresses and back.
 */
#include "backend/Downloads.h"

#include <zlib.h>

#include <algorithm>
#include <fstream>

#include "backend/World.h"
#include "engine/values/Digest.h"

namespace fs = std::filesystem;

namespace backend {
namespace {
constexpr std::string_view Uploads = "/uploads/";

uint32_t number(std::string_view bytes, size_t at) {
  uint32_t number = 0;
  // The highest byte comes first: 00 00 04 00 is 1024. The caller has to make sure that four bytes
  // are there.
  for (size_t i = at; i < at + 4; ++i) number = number << 8 | static_cast<unsigned char>(bytes[i]);
  return number;
}

// Whole pieces with right sums from the header to the end mark, nothing behind it, and a size that a phone can show.
bool isPicture(std::string_view png) {
  constexpr std::string_view signature("\x89PNG\r\n\x1a\n", 8);
  constexpr uint32_t widest = 1024;
  // 33 bytes are the signature of 8 and the whole IHDR piece of 25, so the reads of width and
  // height stay inside.
  if (!png.starts_with(signature) || png.size() < 33 || png.substr(12, 4) != "IHDR") return false;
  uint32_t width = number(png, 16), height = number(png, 20);
  if (!width || !height || width > widest || height > widest) return false;
  for (size_t at = signature.size(); at + 12 <= png.size();) {
    size_t length = number(png, at);
    // Subtracting cannot go below zero here, because the loop has checked for 12 bytes.
    if (length > png.size() - at - 12) return false;
    // The sum covers the name and the data, but not the length.
    std::string_view piece = png.substr(at + 4, length + 4);
    if (crc32(0, reinterpret_cast<const Bytef*>(piece.data()), uInt(piece.size())) != number(png, at + 8 + length)) {
      return false;
    }
    at += length + 12;
    if (piece.starts_with("IEND")) return at == png.size();
  }
  return false;
}

bool isPlain(std::string_view path) {
  bool letters = std::ranges::all_of(path, [](char c) {
    return std::isalnum(static_cast<unsigned char>(c)) || c == '/' || c == '.' || c == '_' || c == '-';
  });
  return letters && path.starts_with('/') && path.find("/.") == std::string_view::npos;
}
}  // namespace

Downloads::Downloads(const Folders& folders, const std::string& address)
    : _shipped(folders.samples / "downloads"), _uploads(folders.data / "uploads"), _address("http://" + address) {}

std::optional<Downloads::File> Downloads::get(std::string_view path) const {
  if (!isPlain(path)) return {};
  fs::path place = path.starts_with(Uploads) ? _uploads / path.substr(Uploads.size()) : _shipped / path.substr(1);
  if (!fs::is_regular_file(place)) return {};
  std::ifstream file(place, std::ios::binary);
  return File{place.extension() == ".png" ? "image/png" : "application/octet-stream",
              std::string(std::istreambuf_iterator<char>(file), {})};
}

std::optional<std::string> Downloads::keepPicture(const std::string& png) {
  if (!isPicture(png)) return {};
  // The same picture gets the same name, so it is stored once.
  std::string name = Digest::Md5(png) + ".png";
  fs::create_directories(_uploads);
  std::ofstream(_uploads / name, std::ios::binary) << png;
  return std::string(Uploads) + name;
}

std::string Downloads::address(std::string_view path) const {
  return (path.starts_with('/') ? _address : "") + std::string(path);
}

std::string Downloads::path(std::string_view address) const {
  // The slash in the comparison keeps port 80 from matching port 8080.
  return std::string(address.starts_with(_address + "/") ? address.substr(_address.size()) : address);
}
}  // namespace backend
