#pragma once
#include <filesystem>
#include <functional>
#include <string>

#include "backend/gate/Keys.h"

namespace backend {
class Gate;
struct World;
}  // namespace backend

// Talks to a server as the game does: signs every form and keeps the session. How a form travels is
// up to the test.
class Client {
 public:
  // The reply, none without one.
  using Post = std::function<Value(const std::string& path, const Map& fields)>;
  Client(const backend::Keys& keys, Post post) : _keys(keys), _post(std::move(post)) {}

  static Post To(backend::Gate& gate);  // without a network

  Map signIn(const std::string& device, const std::string& proof = "");
  Map send(const std::string& command, Map fields = {});

  std::string token;
  int64_t user = 0;

 private:
  Map post(const std::string& path, Map fields);

  backend::Keys _keys;  // its own: the server may be restarted
  Post _post;
};

// An empty data folder and a clock that stands still, for one test.
class DataFolder {
 public:
  DataFolder();
  ~DataFolder();
  const std::filesystem::path path;
};

// As whoever runs the server does it: from outside, while it runs. It ends at that time, never with
// -1, and at once with 0.
void ban(const backend::World& world, int64_t user, int64_t until);

// The columns that a reply gives to a row, none when it does not tell that row.
Value toldRow(const Map& reply, int64_t user, std::string_view set, std::string_view key = "");
