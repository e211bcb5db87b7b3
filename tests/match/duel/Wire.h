#pragma once
#include <sys/socket.h>
#include <unistd.h>

#include "base/Json.h"

// One end of the line between the referee of a duel and one of its devices. Each message is
// answered by one.
class Wire {
 public:
  static constexpr const char* Variable = "DUEL_WIRE";  // tells a device the number of its end

  explicit Wire(int file) : _file(file) {}
  Wire(const Wire&) = delete;
  ~Wire() { close(_file); }

  void tell(const Value& message) {
    std::string text = Json::Write(message);
    size_t size = text.size();
    text.insert(0, reinterpret_cast<const char*>(&size), sizeof size);
    send(_file, text.data(), text.size(), MSG_NOSIGNAL);
  }

  // None when the other process has ended.
  Value hear() {
    size_t size = 0;
    if (recv(_file, &size, sizeof size, MSG_WAITALL) != sizeof size) return {};
    std::string text(size, '\0');
    recv(_file, text.data(), size, MSG_WAITALL);
    return Json::ReadOrNone(text);
  }

 private:
  int _file;
};
