#include "match/words/TurnValidation.h"

#include <algorithm>
#include <array>
#include <map>
#include <mutex>

#include "base/Log.h"
#include "engine/names/Class.h"
#include "engine/scene/Resources.h"
#include "match/words/WordIndex.h"

namespace {

struct GrowingIndex {
  std::mutex lock;
  WordIndex index;
};
Global<std::map<TurnValidation::Dictionaries, std::shared_ptr<GrowingIndex>>> indexes;

std::vector<std::string> lines(std::string_view text) {
  std::vector<std::string> found;
  found.reserve(text.size() / 7);
  for (size_t from = 0, i = 0; i <= text.size(); ++i) {
    if (i < text.size() && text[i] != '\r' && text[i] != '\n') continue;
    if (i > from) found.emplace_back(text.substr(from, i - from));
    from = i + 1;
  }
  return found;
}

}  // namespace

void TurnValidation::describe(Class<TurnValidation>& c) {
  c.operation("validPlacement", &TurnValidation::validPlacement);
}

void TurnValidation::LoadDictionary(std::string_view sowpodsText, std::string_view aiText,
                                    std::string_view blackList) {
  DictionaryType = Dictionaries::SOWPODS;
  _DictionarySowpods = lines(sowpodsText);
  _DictionaryAI = lines(aiText);
  auto& common = _DictionaryAI.get();
  if (!std::is_sorted(common.begin(), common.end())) std::sort(common.begin(), common.end());
  RemoveWords(_DictionarySowpods, blackList);
  RemoveWords(_DictionaryAI, blackList);

  // A rude word counts when a player lays it, but no search finds it: hints and spells offer none.
  const auto rude = Resources::Read("words/rude.txt");
  if (!rude) Log::Error("The word list words/rude.txt is missing");
  _rude = lines(rude.value_or(""));
  std::ranges::sort(_rude.get());
  for (Dictionaries list : {Dictionaries::SOWPODS, Dictionaries::AI}) {
    auto& growing = indexes.get()[list] = std::make_shared<GrowingIndex>();
    growing->index.begin(Dictionary(list), _rude.get());
  }
}

void TurnValidation::RemoveWords(std::vector<std::string>& target, std::string_view blackList) {
  std::vector<std::string> unwanted = lines(blackList);
  std::sort(unwanted.begin(), unwanted.end());
  auto next = unwanted.begin();
  std::erase_if(target, [&](const std::string& word) {
    while (next != unwanted.end() && *next < word) ++next;
    if (next == unwanted.end() || *next != word) return false;
    ++next;  // takes away one copy
    return true;
  });
}

const std::vector<std::string>& TurnValidation::Dictionary(Dictionaries list) {
  return list == Dictionaries::AI ? _DictionaryAI : _DictionarySowpods;
}

bool TurnValidation::IsWord(std::string_view word, Dictionaries list) {
  return IsWordOrWordPrefix(word, list) == 2;
}

bool TurnValidation::IsWordPrefix(std::string_view prefix, Dictionaries list) {
  const auto& words = Dictionary(list);
  auto next = std::lower_bound(words.begin(), words.end(), prefix);
  if (next != words.end() && *next == prefix) ++next;
  return next != words.end() && next->starts_with(prefix);
}

int TurnValidation::IsWordOrWordPrefix(std::string_view word, Dictionaries list) {
  const auto& words = Dictionary(list);
  auto next = std::lower_bound(words.begin(), words.end(), word);
  if (next == words.end() || !next->starts_with(word)) return 0;
  return next->size() == word.size() ? 2 : 1;
}

std::vector<std::string> TurnValidation::FindAllWords(std::string_view letters, int minLength,
                                                      Dictionaries list) {
  std::array<int8_t, WordIndex::Foreign + 1> given{};
  for (char letter : letters) ++given[WordIndex::LetterOf(char16_t(letter))];
  auto isSpelled = [&given](std::string_view word) {
    auto left = given;
    return std::ranges::all_of(
        word, [&](char letter) { return left[WordIndex::LetterOf(char16_t(letter))]-- > 0; });
  };
  std::vector<std::string> found;
  for (const std::string& word : Dictionary(list))
    if (word.size() >= size_t(minLength) && word.size() <= letters.size() && isSpelled(word) &&
        !std::ranges::binary_search(_rude.get(), word))
      found.push_back(word);
  return found;
}

bool TurnValidation::GrowIndex(Dictionaries list) {
  GrowingIndex& growing = *indexes->at(list);
  std::lock_guard hold(growing.lock);
  return growing.index.grow();
}

const WordIndex& TurnValidation::Index(Dictionaries list) {
  while (GrowIndex(list)) {
  }
  return indexes->at(list)->index;
}
