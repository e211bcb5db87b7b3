#pragma once
#include <string>
#include <string_view>

#include "base/Value.h"

namespace backend {
// The secrets that this server shares with its clients. They are made once and stand, with the
// addresses of the running server, in server.json of the data folder, which only this user can
// read. ./play hands that file to the client.
class Keys {
 public:
  Keys();

  // The port of the last run or 0: clients that are still running look for the server there.
  int lastPort() const;
  std::string endpoint() const { return text("endpoint"); }
  std::string socket() const { return text("socket"); }
  void publish(const std::string& address);

  // 8 digits over all fields but "sig".
  std::string signature(const Map& fields) const;

 private:
  std::string text(std::string_view name) const { return std::string(_values[name].text()); }

  Map _values;
};

namespace Secret {
// Nobody can guess it.
std::string Make(size_t length, std::string_view letters = "0123456789abcdef");
std::string Hash(std::string_view secret);  // what is stored in its place
}  // namespace Secret
}  // namespace backend
