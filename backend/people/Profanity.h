#pragma once
#include <string>
#include <string_view>
#include <unordered_set>

namespace backend {
// Finds words that nobody wants to read, also when marks or blanks stand between their letters. The
// list has one word per line, in capitals.
class Profanity {
 public:
  Profanity();
  bool in(std::string_view text) const;

 private:
  std::unordered_set<std::string> _words;
};
}  // namespace backend
