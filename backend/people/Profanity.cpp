#include "backend/people/Profanity.h"

#include <sstream>

#include "backend/people/Spelling.h"
#include "base/Files.h"
#include "base/Log.h"

namespace backend {
Profanity::Profanity() {
  auto file = Files::App() / "resources" / "words" / "blacklist.txt";
  std::istringstream lines(Files::Read(file).value_or(""));
  for (std::string word; std::getline(lines, word);) {
    if (!word.empty()) _words.insert(word);
  }
  if (_words.empty())
    Log::Warning("No unwanted words in " + file.string() + ": every name is accepted");
}

bool Profanity::in(std::string_view text) const {
  constexpr std::string_view disguises = "013457@$", letters = "OIEASTAS";
  std::string part, word, spelt;  // between marks; between blanks; letters that stand alone
  bool found = false;
  auto judge = [&](std::string& read) {
    found = found || _words.contains(read);
    read.clear();
  };
  for (char c : Spelling::Letters(text) + " ") {
    if (size_t disguise = disguises.find(c); disguise != disguises.npos) c = letters[disguise];
    if (c != ' ' && c != '.') {
      part += c;
      word += c;
      continue;
    }
    judge(part);
    if (c == '.') continue;
    if (word.size() > 1)
      judge(spelt);
    else
      spelt += word;
    judge(word);
  }
  judge(spelt);
  return found;
}
}  // namespace backend
