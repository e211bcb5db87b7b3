/*
 * Loads a list of words and tells whether a name has one of them as a whole word, also when digits
 * or signs stand in for letters.
 */
#include "backend/Profanity.h"

#include <cctype>
#include <sstream>

#include "base/Files.h"
#include "base/Log.h"

namespace backend {
Profanity::Profanity() {
  auto file = Files::App() / "resources" / "words" / "blacklist.txt";
  std::istringstream lines(Files::Read(file).value_or(""));
  for (std::string word; std::getline(lines, word);) {
    // An empty word would match wherever two separators follow each other.
    if (!word.empty()) _words.insert(word);
  }
  if (_words.empty()) Log::Warning("No unwanted words in " + file.string() + ": every name is accepted");
}

bool Profanity::in(std::string_view name) const {
  // They match by position: 0 is O, 4 and @ are A, so B4D reads as BAD.
  constexpr std::string_view disguises = "013457@$", letters = "OIEASTAS";
  std::string word;
  // One step past the end, a space closes the last word.
  for (size_t i = 0; i <= name.size(); ++i) {
    char c = i < name.size() ? name[i] : ' ';
    if (size_t disguise = disguises.find(c); disguise != std::string_view::npos) c = letters[disguise];
    if (std::isalpha(static_cast<unsigned char>(c))) {
      word += char(std::toupper(c));
    } else {
      if (_words.contains(word)) return true;
      word.clear();
    }
  }
  return false;
}
}  // namespace backend
