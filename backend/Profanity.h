#pragma once
#include <string>
#include <string_view>
#include <unordered_set>

namespace backend {
// Finds words in names that nobody wants to read. The list has one word per line, in capitals.
class Profanity {
 public:
  Profanity();
  bool in(std::string_view name) const;

 private:
  std::unordered_set<std::string> _words;
};
}  // namespace backend
