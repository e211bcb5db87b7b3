#pragma once
#include <atomic>
#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

#include "base/Global.h"

namespace backend {
// A file of lines for what is else kept in memory only. Each line outlives the program from the
// moment it is written, and once sync() has answered true, a power cut too.
class Journal {
 public:
  explicit Journal(std::filesystem::path file) : _path(std::move(file)) {}
  ~Journal();
  Journal(const Journal&) = delete;

  // The lines of the last run. The one that reaches the end was not finished. All of them together
  // may be more than fits into the memory beside the rooms.
  std::ifstream read() const { return std::ifstream(_path); }
  void begin(std::string_view lines);            // anew, in place of all that it held
  void add(const std::string& line);             // throws when it cannot be written
  bool isDamaged() const { return _isDamaged; }  // it has to begin anew

  // One that has grown far longer than it was at first begins anew, too, but nobody can wait for so
  // much to be written. So a second file grows beside it: what has to stay is copied there bit by
  // bit, and both take what is added. Then the second takes the place of the first.
  static inline ::Global<size_t> WorthRenewing{64 << 20};
  bool isWorn() const { return _length > 2 * _lengthAtFirst + WorthRenewing; }
  bool isRenewing() const { return _next >= 0; }
  void renew();
  void copy(const std::string& line);
  void finishRenewal();  // after replace()

  // These two wait for the disk. They may run on any thread, but not during begin(), renew() or
  // finishRenewal().
  [[nodiscard]] bool sync();
  [[nodiscard]] bool replace();

 private:
  std::filesystem::path beside() const { return _path.string() + ".next"; }
  void write(int file, const std::string& text);

  const std::filesystem::path _path;
  int _file = -1, _next = -1, _former = -1;
  size_t _length = 0, _lengthAtFirst = 0, _lengthOfNext = 0;
  std::atomic<bool> _isDamaged = false;
};
}  // namespace backend
