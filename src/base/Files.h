#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Files are read and written whole, at once.
class Files {
 public:
  using Path = std::filesystem::path;
  enum class Access { Everyone, UserAlone };

  static const Path& Data();  // what the app keeps
  static void UseData(const Path& folder);
  static const Path& App();  // what ships with the app, `resources` among it; read only
  static const Path& Temp();

  static std::optional<std::string> Read(const Path& file);  // none when it cannot be read
  // The same for large ones that stay for the whole run, of which only a part is ever needed: the
  // system reads what is looked at. "" when there is nothing.
  static std::string_view Mapped(const Path& file);
  // Makes missing folders. Until the new file is complete the old one stays; a failure is logged.
  static bool Write(const Path& file, std::string_view bytes, Access access = Access::Everyone);
  static bool Exists(const Path& path);
  static double WrittenAt(const Path& file);                 // Unix seconds; 0 when it is missing
  static std::vector<std::string> List(const Path& folder);  // names in order
  static bool MakeFolder(const Path& folder);
  static void Remove(const Path& path);  // a folder with all in it

  // For names that come from data: none when the place would lie outside the folder.
  static std::optional<Path> Inside(const Path& folder, std::string_view name);
};
