#pragma once
#include <bit>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// A word list as searches need it: a tree of all beginnings in one array, and a table of what can
// stand before any few letters. It holds the words of the letters A to Z, and never changes, so any
// thread may read it.
class WordIndex {
 public:
  // Letters are numbered from 1 here; a set of them has one bit for each.
  using Letter = uint8_t;
  using LetterSet = uint32_t;
  static constexpr Letter Foreign = 27;  // any other character: it is in no set
  static constexpr LetterSet AnyLetter = (1u << Foreign) - 2;
  static Letter LetterOf(char16_t character) {
    return character >= 'A' && character <= 'Z' ? Letter(character - 'A' + 1) : Foreign;
  }

  // The beginning of at least one word.
  class Prefix {
   public:
    bool isWord() const { return _bits & 1; }
    LetterSet continuations() const { return _bits & AnyLetter; }
    // None when no word goes on so.
    const Prefix* then(Letter letter) const {
      LetterSet bit = 1u << letter;
      if (!(continuations() & bit)) return nullptr;
      return this + _toChildren + std::popcount(continuations() & (bit - 1));
    }
    const Prefix* then(std::span<const Letter> letters) const {
      const Prefix* prefix = this;
      for (size_t i = 0; prefix && i < letters.size(); ++i) prefix = prefix->then(letters[i]);
      return prefix;
    }

   private:
    friend WordIndex;
    uint32_t _bits = 0, _toChildren = 0;
  };

  WordIndex() = default;
  explicit WordIndex(const std::vector<std::string>& sortedWords);

  // The same in steps of a few milliseconds, for those who have no thread for it: it holds nothing,
  // and needs both sorted lists, until grow() has answered false.
  void begin(const std::vector<std::string>& sortedWords,
             std::span<const std::string> leftOut = {});
  bool grow();

  const Prefix& root() const { return _prefixes.front(); }
  // The letters that stand right before these somewhere in a word.
  // Only the first few of them are looked at.
  LetterSet lettersBefore(std::span<const Letter> letters) const;

 private:
  struct Branch {
    size_t prefix, length;
    std::span<const std::string_view> words;  // all that begin with that prefix
  };
  void collect();
  void grow(const Branch& branch);
  void noteNeighbours(std::string_view word);

  std::vector<Prefix> _prefixes = std::vector<Prefix>(1);  // continuations lie side by side
  std::vector<LetterSet> _before;

  // While it grows.
  std::span<const std::string> _uncollected, _leftOut;
  std::vector<std::string_view> _words;
  std::vector<Branch> _branches;
};
