#include "backend/wire/Page.h"

#include <utility>

namespace backend {
const char* contentType(std::string_view path) {
  constexpr std::pair<const char*, const char*> types[] = {
      {".png", "image/png"},         {".html", "text/html; charset=utf-8"},
      {".css", "text/css"},          {".webp", "image/webp"},
      {".svg", "image/svg+xml"},     {".js", "text/javascript"},
      {".wasm", "application/wasm"}, {".json", "application/json"},
      {".ogg", "audio/ogg"}};
  for (auto [ending, type] : types) {
    if (path.ends_with(ending)) return type;
  }
  return "application/octet-stream";
}

// Files that are there for good are read once; a new build may have taken them away.
Page::Bytes Page::read(const Files::Path& file) {
  const double builtAt = Files::WrittenAt(folder / "index.html");
  if (std::exchange(_builtAt, builtAt) != builtAt) _kept.clear();
  Bytes& known = _kept[file];
  if (known) return known;
  auto bytes = Files::Read(file);
  Bytes read = bytes ? std::make_shared<const std::string>(std::move(*bytes)) : nullptr;
  if (read && file.parent_path().filename() == "kept")
    known = read;
  else
    _kept.erase(file);
  return read;
}

std::optional<Page::File> Page::get(std::string_view path, std::string_view encodings) {
  // A dot would give the same file any number of names, each with a copy of its own.
  if (folder.empty() || !path.starts_with('/') || path.find("/.") != path.npos) return {};
  // A page has to know what this server shares with its clients. To all who can open it, that is no
  // secret.
  if (path == "/server.json")
    return File{contentType(path), "", read(Files::Data() / "server.json"), false};
  const auto file = Files::Inside(folder, path == "/" ? "index.html" : path.substr(1));
  if (!file) return {};
  File found{contentType(file->string()), "", nullptr, path.starts_with("/kept/")};
  for (auto [name, ending] : {std::pair("br", ".br"), std::pair("gzip", ".gz")}) {
    if (encodings.find(name) == encodings.npos) continue;
    found.encoding = name;
    if ((found.bytes = read(file->string() + ending))) return found;
  }
  found.encoding = "";
  found.bytes = read(*file);
  if (!found.bytes) return {};
  return found;
}
}  // namespace backend
