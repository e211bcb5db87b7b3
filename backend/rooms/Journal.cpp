#include "backend/rooms/Journal.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstdio>
#include <stdexcept>
#include <utility>

#include "base/Files.h"

namespace backend {
static void closeFile(int& file) {
  if (file >= 0) close(file);
  file = -1;
}

Journal::~Journal() {
  closeFile(_file);
  closeFile(_next);
  closeFile(_former);
}

void Journal::begin(std::string_view lines) {
  const bool written = Files::Write(_path, lines, Files::Access::UserAlone);
  const int file = written ? open(_path.c_str(), O_WRONLY | O_APPEND | O_CLOEXEC) : -1;
  if (file < 0) throw std::runtime_error("Cannot write " + _path.string());
  closeFile(_next);
  closeFile(_file);
  _file = file;
  _length = _lengthAtFirst = lines.size();
  _isDamaged = false;
}

void Journal::write(int file, const std::string& text) {
  if (::write(file, text.data(), text.size()) == ssize_t(text.size())) return;
  _isDamaged = true;  // half a line may stand there
  throw std::runtime_error("Cannot write " + _path.string());
}

void Journal::add(const std::string& line) {
  if (_isDamaged) throw std::runtime_error("Nothing can be added to " + _path.string());
  write(_file, line + '\n');
  _length += line.size() + 1;
  if (isRenewing()) copy(line);
}

void Journal::renew() {
  constexpr int flags = O_WRONLY | O_APPEND | O_CREAT | O_TRUNC | O_CLOEXEC;
  _next = open(beside().c_str(), flags, 0600);
  _lengthOfNext = 0;
  if (_next < 0) throw std::runtime_error("Cannot write " + beside().string());
}

void Journal::copy(const std::string& line) {
  write(_next, line + '\n');
  _lengthOfNext += line.size() + 1;
}

bool Journal::sync() {
  // Only now, since the disk takes its time to free so much.
  closeFile(_former);
  if (!_isDamaged && fdatasync(_file))
    _isDamaged = true;  // a second attempt would succeed without having written
  return !_isDamaged;
}

bool Journal::replace() {
  const int folder = open(_path.parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  const bool isInPlace = !fdatasync(_next) && !rename(beside().c_str(), _path.c_str()) &&
                         folder >= 0 && !fsync(folder);
  if (folder >= 0) close(folder);
  if (!isInPlace) _isDamaged = true;
  return isInPlace;
}

void Journal::finishRenewal() {
  _former = std::exchange(_file, std::exchange(_next, -1));
  _length = _lengthAtFirst = _lengthOfNext;
}
}  // namespace backend
