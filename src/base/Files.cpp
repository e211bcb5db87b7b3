/*
 * Finds the folders the app works with and handles whole files in them. The data folder is settled
 * by the first Data() or by UseData(), the other two on first use. Write() fills a neighbour of
 * the target through writeNew() and renames it into place, so the old content stays until the new
 * is whole. Failed reads give empty results; failed writes and removals are logged.
 */
#include "base/Files.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <fstream>

#include "base/Global.h"
#include "base/Log.h"

namespace fs = std::filesystem;

static Global<Files::Path> chosenData;

static Files::Path usersData() {
  if (const char* chosen = std::getenv("XDG_DATA_HOME"); chosen && *chosen) return chosen;
  const char* home = std::getenv("HOME");
  return Files::Path(home ? home : ".") / ".local/share";
}

const Files::Path& Files::Data() {
  if (chosenData->empty()) chosenData = usersData() / "Pellorin";
  return chosenData;
}

void Files::UseData(const Path& folder) { chosenData = fs::absolute(folder); }

const Files::Path& Files::App() {
  // Beside the program when installed, above it when it was just built.
  static const Path& app = *new Path([] {
    Path start = fs::read_symlink("/proc/self/exe").parent_path();
    // Climbs until a folder holds `resources`: a program in /work/build/bin finds /work when that
    // is the first to have it. At the root no relative path is left and the loop ends.
    for (Path folder = start; folder.has_relative_path(); folder = folder.parent_path()) {
      if (Exists(folder / "resources")) return folder;
    }
    return start;
  }());
  return app;
}

const Files::Path& Files::Temp() {
  static const Path& temp = *new Path(fs::temp_directory_path());
  return temp;
}

std::optional<std::string> Files::Read(const Path& file) {
  std::error_code error;
  size_t size = fs::file_size(file, error);  // an error for folders too
  if (error) return {};
  std::string bytes(size, '\0');
  std::ifstream stream(file, std::ios::binary);
  stream.read(bytes.data(), std::streamsize(size));
  if (stream.bad() || !stream.is_open()) return {};
  bytes.resize(size_t(stream.gcount()));  // files of the system hold less than they say
  return bytes;
}

std::string_view Files::Mapped(const Path& file) {
  std::error_code error;
  const size_t size = fs::file_size(file, error);
  // An empty file gets no handle, since mmap refuses a length of 0.
  const int handle = error || !size ? -1 : open(file.c_str(), O_RDONLY | O_CLOEXEC);
  if (handle < 0) return {};
  const void* bytes = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, handle, 0);
  // The mapping outlives the handle, and nothing here unmaps it, so the view can be kept.
  close(handle);
  return bytes == MAP_FAILED ? "" : std::string_view(static_cast<const char*>(bytes), size);
}

// False when it is not complete.
static bool writeNew(const Files::Path& file, std::string_view bytes, Files::Access access) {
  unlink(file.c_str());  // left by a run that broke off
  const mode_t rights = access == Files::Access::UserAlone ? 0600 : 0644;
  // O_EXCL insists on a new file, because an existing one would keep its own rights instead of
  // taking these.
  int handle = open(file.c_str(), O_WRONLY | O_CREAT | O_EXCL, rights);
  if (handle < 0) return false;
  bool isGood = true;
  while (isGood && !bytes.empty()) {
    ssize_t written = write(handle, bytes.data(), bytes.size());
    isGood = written > 0;
    if (isGood) bytes.remove_prefix(size_t(written));
  }
  // What is private cannot be fetched again, so it must not be left empty by a power cut.
  if (access == Files::Access::UserAlone) isGood = isGood && fsync(handle) == 0;
  // Closes first, so that the handle is released even after a failed write.
  return close(handle) == 0 && isGood;
}

bool Files::Write(const Path& file, std::string_view bytes, Access access) {
  MakeFolder(file.parent_path());
  Path beside = file;
  beside += ".new";
  std::error_code error;
  if (writeNew(beside, bytes, access)) {
    fs::rename(beside, file, error);
    if (!error) return true;
  }
  fs::remove(beside, error);
  Log::Error("Cannot write " + file.string());
  return false;
}

bool Files::Exists(const Path& path) {
  std::error_code ignored;
  return fs::exists(path, ignored);
}

double Files::WrittenAt(const Path& file) {
  std::error_code error;
  const auto time = fs::last_write_time(file, error);
  if (error) return 0;
  // The file clock may count from another epoch than 1970.
  const auto since1970 = std::chrono::file_clock::to_sys(time).time_since_epoch();
  return std::chrono::duration<double>(since1970).count();
}

std::vector<std::string> Files::List(const Path& folder) {
  std::vector<std::string> names;
  std::error_code ignored;
  for (auto& entry : fs::directory_iterator(folder, ignored))
    names.push_back(entry.path().filename().string());
  std::ranges::sort(names);
  return names;
}

bool Files::MakeFolder(const Path& folder) {
  std::error_code ignored;
  fs::create_directories(folder, ignored);
  // Asked afterwards because create_directories also returns false for a folder that already
  // exists.
  return fs::is_directory(folder, ignored);
}

void Files::Remove(const Path& path) {
  std::error_code error;
  fs::remove_all(path, error);
  if (error) Log::Warning("Cannot remove " + path.string());
}

std::optional<Files::Path> Files::Inside(const Path& folder, std::string_view name) {
  Path place(name);
  // The length 2 keeps the null character in the set; without it the text would end there.
  constexpr std::string_view forbidden("\\\0", 2);
  // Compares whole parts: "a..b" passes, while "a/../b" is refused though it would stay inside.
  const bool leaves = std::ranges::any_of(place, [](const Path& part) { return part == ".."; });
  const bool isOdd = name.empty() || name.find_first_of(forbidden) != name.npos;
  // An absolute name must go, since joining it would replace the folder.
  if (leaves || isOdd || place.is_absolute()) return {};
  return folder / place;
}
