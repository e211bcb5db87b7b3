#pragma once
#include <string>
#include <string_view>

#include "base/Value.h"

// Parts of decoded JSON. What is missing or of another kind is none.
class JsonHelpers {
 public:
  static Value jsonArray(const Map& map, std::string_view key);
  static Value jsonArray(const List& list, int index);
  static Value jsonDictionary(const Map& map, std::string_view key);
  static Value jsonDictionary(const List& list, int index);
  static std::string jsonEncode(const Map& map);
  static void Dump(const Map& map);  // into the log, one line per entry
};
