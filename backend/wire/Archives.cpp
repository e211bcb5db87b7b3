/*
 * Packs a folder into one string: a JSON index, a newline, then the contents end to end. Files of
 * other kinds, or that cannot be read, are left out.
 */
#include "backend/wire/Archives.h"

#include "backend/store/Samples.h"
#include "base/Files.h"
#include "base/Json.h"

namespace backend {
static const char* typeOf(std::string_view ending) {
  if (ending == ".json") return "Template";
  if (ending == ".png") return "Sprite";
  return ending == ".ogg" ? "SoundClip" : nullptr;
}

std::optional<std::string> Archives::Get(std::string_view path) {
  auto folder = Files::Inside(Samples::Folder() / "archives", path.substr(path.rfind('/') + 1));
  if (!folder || !Files::Exists(*folder)) return {};
  Map index;
  std::string bytes;
  for (const Files::Path name : Files::List(*folder)) {
    const char* type = typeOf(name.extension().string());
    auto content = type ? Files::Read(*folder / name) : std::nullopt;
    if (!content) continue;
    // Offsets count from the byte after that newline, as the index's length is not known yet:
    // files of 10 and 5 bytes stand at 0 and 10.
    index.set(name.stem().string(),
              Map{{"type", type}, {"at", bytes.size()}, {"length", content->size()}});
    bytes += *content;
  }
  return Json::Write(index) + "\n" + bytes;
}
}  // namespace backend
