/*
 * Turns a sorted word list into a tree of beginnings and a table of preceding letters, in steps.
 * begin() notes the lists; the calls of grow() first collect the usable words, then split one
 * branch after another by its next letter. Branches wait on a stack as spans into _words, so the
 * root branch is made only when that vector is complete.
 */
#include "match/words/WordIndex.h"

#include <algorithm>

// The table of what stands before is read by a number with one digit for each of
// up to four letters.
static constexpr size_t lookedAt = 4, digits = WordIndex::Foreign;
static constexpr size_t wordsAStep = 10'000;  // a fraction of a frame, even on phones

WordIndex::WordIndex(const std::vector<std::string>& sortedWords) {
  begin(sortedWords);
  while (grow()) {
  }
}

void WordIndex::begin(const std::vector<std::string>& sortedWords,
                      std::span<const std::string> leftOut) {
  _uncollected = sortedWords;
  _leftOut = leftOut;
}

bool WordIndex::grow() {
  if (_before.empty()) _before.resize(digits * digits * digits * digits);
  if (!_uncollected.empty()) {
    collect();
    return true;
  }
  if (_branches.empty()) return false;
  for (size_t seen = 0; seen < wordsAStep && !_branches.empty();) {
    const Branch branch = _branches.back();
    _branches.pop_back();
    grow(branch);
    // Counted in words, since the work of a branch goes with its size; the last branch may
    // overshoot the limit.
    seen += branch.words.size();
  }
  if (!_branches.empty()) return true;
  _words = {};
  return false;
}

void WordIndex::collect() {
  auto isForeign = [](char c) { return LetterOf(char16_t(c)) == Foreign; };
  const size_t count = std::min(_uncollected.size(), wordsAStep);
  _words.reserve(_words.size() + _uncollected.size());
  // Both lists are sorted, so _leftOut only moves forward and keeps its place between steps.
  for (const std::string& word : _uncollected.first(count)) {
    while (!_leftOut.empty() && _leftOut.front() < word) _leftOut = _leftOut.subspan(1);
    const bool isLeftOut = !_leftOut.empty() && _leftOut.front() == word;
    if (!isLeftOut && std::ranges::none_of(word, isForeign)) _words.push_back(word);
  }
  _uncollected = _uncollected.subspan(count);
  if (!_uncollected.empty()) return;
  _branches = {{0, 0, _words}};
  _prefixes.reserve(_words.size() * 5 / 2);  // English needs 2.3 for each word
}

// With AB, AC and B, the root's children A and B lie at 1 and 2. B comes off the stack first and
// adds none; then A gets its children at 3, so its _toChildren is 3 - 1 = 2.
void WordIndex::grow(const Branch& branch) {
  const auto [prefix, length, words] = branch;
  uint32_t bits = 0;
  for (std::string_view word : words)
    bits |= word.size() == length ? 1 : 1u << LetterOf(char16_t(word[length]));
  size_t child = _prefixes.size();
  _prefixes[prefix]._bits = bits;
  _prefixes[prefix]._toChildren = uint32_t(child - prefix);
  _prefixes.resize(child + size_t(std::popcount(bits & AnyLetter)));

  for (size_t from = 0, to = 0; from < words.size(); from = to) {
    ++to;
    // In sorted order the prefix itself comes before its longer words, so those compared below
    // have a letter at this position.
    if (words[from].size() == length) {
      noteNeighbours(words[from]);
      continue;
    }
    while (to < words.size() && words[to][length] == words[from][length]) ++to;
    _branches.push_back({child++, length + 1, words.subspan(from, to - from)});
  }
}

// CAB enters C under 0, under 1 for A, and under 1 * 27 + 2 = 29 for AB. No letter has the number
// 0, so short runs do not collide with longer ones.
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
    // As a digit, 27 would carry into the next place, and at the front of four letters reach
    // beyond the table.
    if (letter == Foreign) return 0;
    number = number * digits + letter;
  }
  return _before[number];
}
