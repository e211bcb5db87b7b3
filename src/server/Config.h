#pragma once
#include <string>

#include "engine/values/Global.h"

// What is fixed in this build, and where its server is.
class Config {
 public:
  static constexpr int Version = 1, SubVersion = 1, Build = 3;
  static constexpr const char* AppPackage = "game.pellorin.client";

  static inline Global<std::string> Server{"https://play.pellorin.game"};  // scheme, host and port
  static std::string Address(const std::string& path) { return Server.get() + "/" + path; }
};
