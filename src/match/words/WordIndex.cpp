#include "match/words/WordIndex.h"

#include <algorithm>
#include <utility>

// The table of what stands before is read by a number with one digit for each of
// up to four letters.
static constexpr size_t lookedAt = 4, digits = WordIndex::Foreign;

WordIndex::WordIndex(const std::vector<std::string>& sortedWords)
    : _prefixes(1), _before(digits * digits * digits * digits) {
  std::vector<std::string_view> words;
  for (const std::string& word : sortedWords)
    if (std::ranges::none_of(word, [](char c) { return LetterOf(char16_t(c)) == Foreign; }))
      words.push_back(word);
  for (std::string_view word : words) noteNeighbours(word);
  grow(0, 0, words);
  _prefixes.shrink_to_fit();
}

// `words` are all that begin with that prefix, which has so many letters.
void WordIndex::grow(size_t prefix, size_t length, std::span<const std::string_view> words) {
  uint32_t bits = 0;
  for (std::string_view word : words)
    bits |= word.size() == length ? 1 : 1u << LetterOf(word[length]);
  size_t child = _prefixes.size();
  _prefixes[prefix]._bits = bits;
  _prefixes[prefix]._toChildren = uint32_t(child - prefix);
  _prefixes.resize(child + size_t(std::popcount(bits & AnyLetter)));

  for (size_t from = 0, to = 0; from < words.size(); from = to) {
    ++to;
    if (words[from].size() == length) continue;
    while (to < words.size() && words[to][length] == words[from][length]) ++to;
    grow(child++, length + 1, words.subspan(from, to - from));
  }
}

void WordIndex::noteNeighbours(std::string_view word) {
  for (size_t i = 0; i < word.size(); ++i) {
    LetterSet letter = 1u << LetterOf(word[i]);
    size_t number = 0;
    _before[number] |= letter;
    for (char following : word.substr(i + 1, lookedAt)) {
      number = number * digits + LetterOf(following);
      _before[number] |= letter;
    }
  }
}

WordIndex::LetterSet WordIndex::lettersBefore(std::span<const Letter> letters) const {
  size_t number = 0;
  for (Letter letter : letters.first(std::min(letters.size(), lookedAt))) {
    if (letter == Foreign) return 0;
    number = number * digits + letter;
  }
  return _before[number];
}

// `word` leads to `prefix`; a letter that is in use is blanked out of `letters`.
static void WordScan(const WordIndex::Prefix& prefix, std::string& word, std::string& letters,
                     std::vector<std::string>& found, int minLength) {
  if (prefix.isWord() && int(word.size()) >= minLength) found.push_back(word);
  // An equal letter would lead to the same words.
  WordIndex::LetterSet untried = prefix.continuations();
  for (char& character : letters) {
    WordIndex::Letter letter = WordIndex::LetterOf(char16_t(character));
    if (!(untried >> letter & 1)) continue;
    untried ^= 1u << letter;
    word.push_back(std::exchange(character, ' '));
    WordScan(*prefix.then(letter), word, letters, found, minLength);
    character = word.back();
    word.pop_back();
  }
}

std::vector<std::string> WordIndex::allWords(std::string_view letters, int minLength) const {
  std::vector<std::string> found;
  std::string word, unused(letters);
  WordScan(root(), word, unused, found, minLength);
  return found;
}
