#include "backend/rooms/Journal.h"

#include <fcntl.h>
#include <unistd.h>

#include <stdexcept>

#include "base/Files.h"

namespace backend {
Journal::~Journal() {
  if (_file >= 0) close(_file);
}

std::string Journal::read() const {
  std::string lines = Files::Read(_path).value_or("");
  lines.resize(lines.rfind('\n') + 1);
  return lines;
}

void Journal::begin(std::string_view lines) {
  const bool written = Files::Write(_path, lines, Files::Access::UserAlone);
  const int file = written ? open(_path.c_str(), O_WRONLY | O_APPEND | O_CLOEXEC) : -1;
  if (file < 0) throw std::runtime_error("Cannot write " + _path.string());
  if (_file >= 0) close(_file);
  _file = file;
  _length = _lengthAtFirst = lines.size();
  _isDamaged = false;
}

void Journal::add(const std::string& line) {
  const std::string text = line + '\n';
  if (_isDamaged) throw std::runtime_error("Nothing can be added to " + _path.string());
  if (write(_file, text.data(), text.size()) != ssize_t(text.size())) {
    _isDamaged = true;  // half a line may stand there
    throw std::runtime_error("Cannot write " + _path.string());
  }
  _length += text.size();
}

bool Journal::isWorn() const {
  constexpr size_t worthTheWork = 64 << 20;
  return _isDamaged || _length > 2 * _lengthAtFirst + worthTheWork;
}

bool Journal::sync() {
  if (!_isDamaged && fdatasync(_file))
    _isDamaged = true;  // a second attempt would succeed without having written
  return !_isDamaged;
}
}  // namespace backend
