#include "backend/club_board/WordList.h"

#include <stdexcept>
#include <string>

#include "base/Files.h"
#include "base/Random.h"

namespace backend {
namespace {
// With a line break before and after every word.
std::string readWords(const char* name) {
  const auto file = Files::App() / "resources" / "words" / name;
  const auto text = Files::Read(file);
  if (!text) throw std::runtime_error("Cannot read " + file.string());
  return '\n' + *text + (text->ends_with('\n') ? "" : "\n");
}

bool inSortedLines(std::string_view lines, std::string_view word) {
  while (lines.size() > 1) {
    const size_t before = lines.rfind('\n', lines.size() / 2 - 1),
                 after = lines.find('\n', before + 1);
    const std::string_view line = lines.substr(before + 1, after - before - 1);
    if (line == word) return true;
    lines = word < line ? lines.substr(0, before + 1) : lines.substr(after);
  }
  return false;
}
}  // namespace

bool isWord(std::string_view word) {
  static const std::string words = readWords("main.txt"), unwanted = readWords("blacklist.txt");
  return inSortedLines(words, word) &&
         unwanted.find('\n' + std::string(word) + '\n') == std::string::npos;
}

bool isRude(std::string_view word) {
  static const std::string words = readWords("rude.txt");
  return inSortedLines(words, word);
}

std::string_view commonWord(Random& chance) {
  static const std::string words = readWords("computer.txt");
  const size_t before = words.rfind('\n', chance.bits() % (words.size() - 1));
  return std::string_view(words).substr(before + 1, words.find('\n', before + 1) - before - 1);
}
}  // namespace backend
