#pragma once
#include <functional>

#include "base/Global.h"
#include "data/Forward.h"

// Brings the design tables and the definitions of the objects: those that the last start kept in a
// file, then from the server what has changed since. Its constructor does the work; the callback
// runs once, when all is there. Without a connection the file serves.
class TypeDataLoader {
 public:
  explicit TypeDataLoader(std::function<void()> callback);  // only once per run
  static bool Loaded() { return _AlreadyLoaded; }
  // The tables that are named, with the hash of their content.
  static void WriteFile(const Map& hashes);

 private:
  static void LoadFile();
  static void Refresh(std::function<void()> callback);

  static inline Global<bool> _AlreadyLoaded{false};
};
