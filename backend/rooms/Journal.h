#pragma once
#include <atomic>
#include <filesystem>
#include <string>
#include <string_view>

namespace backend {
// A file of lines for what is else kept in memory only. Each line outlives the program from the
// moment it is written, and once sync() has answered true, a power cut too.
class Journal {
 public:
  explicit Journal(std::filesystem::path file) : _path(std::move(file)) {}
  ~Journal();
  Journal(const Journal&) = delete;

  std::string read() const;  // the lines of the last run, but for one that was not finished
  void begin(std::string_view lines);  // anew, in place of all that it held
  void add(const std::string& line);   // throws when it cannot be written
  bool isWorn() const;        // far longer than at its beginning, or damaged: it has to begin anew
  [[nodiscard]] bool sync();  // on any thread, but not during begin()

 private:
  const std::filesystem::path _path;
  int _file = -1;
  size_t _length = 0, _lengthAtFirst = 0;
  std::atomic<bool> _isDamaged = false;
};
}  // namespace backend
