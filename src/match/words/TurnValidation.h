#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/Global.h"
#include "engine/scene/Component.h"

// Knows which words count. Look-ups may come from any thread once the lists are loaded.
class TurnValidation : public Component {
  DESCRIBED(TurnValidation, Component)
 public:
  enum class Dictionaries { SOWPODS, AI };  // what judges the players; what the computer knows

  // The texts have one word per line, in capitals; the first is in order already.
  static void LoadDictionary(std::string_view sowpodsText, std::string_view aiText, std::string_view blackList);

  // Searches on other threads name their list; all others go by the active one.
  static inline Global<Dictionaries> DictionaryType{Dictionaries::SOWPODS};
  static const std::vector<std::string>& Dictionary(Dictionaries list = DictionaryType);
  static bool IsWord(std::string_view word, Dictionaries list = DictionaryType);
  static bool IsWordPrefix(std::string_view prefix, Dictionaries list = DictionaryType);  // of a longer word
  // 2: a word, 1: the beginning of one, 0: neither.
  static int IsWordOrWordPrefix(std::string_view word, Dictionaries list = DictionaryType);
  // Every word of at least that length that these letters can spell, each used once.
  static std::vector<std::string> FindAllWords(std::string_view letters, int minLength,
                                               Dictionaries list = DictionaryType);

 private:
  static void RemoveWords(std::vector<std::string>& target, std::string_view blackList);
  static void WordScan(const std::string& prefix, const std::string& letters, std::vector<std::string>& found,
                       int minLength, Dictionaries list);

  static inline Global<std::vector<std::string>> _DictionarySowpods, _DictionaryAI;
};
