/*
 * Gathers the translations, which lie in one folder per language, into maps from English text to
 * all its languages. Read() merges one file across the folders, and Rows() numbers the texts of
 * all files but the tables' for clients. A bad entry stops the reading with an exception that
 * names its line.
 */
#include "backend/store/Translations.h"

#include <algorithm>
#include <map>
#include <regex>
#include <stdexcept>

#include "backend/store/Samples.h"
#include "base/Files.h"
#include "base/Json.h"

namespace backend {
namespace {
::Files::Path folder() { return Samples::Folder() / "texts"; }

[[noreturn]] void refuse(const ::Files::Path& file, std::string_view english) {
  const std::string text = ::Files::Read(file).value_or("");
  // A text that is not found, perhaps because the file escapes it otherwise, counts as standing at
  // the end, so the last line is named.
  const size_t at = std::min(text.find(Json::Quoted(english)), text.size());
  const auto line = 1 + std::ranges::count(std::string_view(text).substr(0, at), '\n');
  throw std::runtime_error(file.string() + ", line " + std::to_string(line) + ": " +
                           Json::Quoted(english) + " needs a text");
}

// Not in {0}, %name%, <color> and the like.
std::string accented(std::string_view english) {
  // Marks are matched whole, so that their vowels are passed over: "Hi <b>{0}</b>" becomes "Hî
  // <b>{0}</b>". They are not among the letters below and go back unchanged.
  static const std::regex mark(R"(\{\d+:?|%-?\w+%?|<[^>]*>|[aeiouyAEIOUY])");
  static const std::map<std::string, const char*> letters{
      {"a", "à"}, {"e", "é"}, {"i", "î"}, {"o", "ö"}, {"u", "ü"}, {"y", "ÿ"},
      {"A", "À"}, {"E", "É"}, {"I", "Î"}, {"O", "Ö"}, {"U", "Ü"}, {"Y", "Ÿ"}};
  std::string result;
  const char* done = english.data();
  for (std::cregex_iterator at(done, done + english.size(), mark), end; at != end; ++at) {
    auto letter = letters.find(at->str());
    result.append(done, (*at)[0].first) += letter == letters.end() ? at->str() : letter->second;
    done = (*at)[0].second;
  }
  return result.append(done, english.data() + english.size());
}
}  // namespace

std::set<std::string> Translations::Files() {
  // A sorted set, so the same files always come in the same order, on which the ids in Rows()
  // depend.
  std::set<std::string> files;
  for (const std::string& language : ::Files::List(folder()))
    for (const std::string& file : ::Files::List(folder() / language)) files.insert(file);
  return files;
}

Map Translations::Read(const std::string& file) {
  Map texts;
  for (const std::string& language : ::Files::List(folder())) {
    if (!::Files::Exists(folder() / language / file)) continue;
    const Value read = Samples::Read("texts/" + language + "/" + file);
    for (auto [english, text] : read.map()) {
      if (!text.isText()) refuse(folder() / language / file, english);
      // English starts as the key itself; the folder "en" then replaces it, whether it is read
      // first or last.
      if (!texts.has(english)) texts.set(english, Map{{"en", english}});
      texts.edit(english).editMap().set(language, text);
    }
  }
  // Comes after all folders, so that the accents go on the final English wording.
  if (Pretend)
    for (size_t i = 0; i < texts.size(); ++i) {
      Map& languages = texts.valueAt(i).editMap();
      languages.set("fr", accented(languages["en"].text()));
    }
  return texts;
}

Map Translations::Rows(int firstId) {
  Map rows, ids;
  for (const std::string& file : Files()) {
    if (file == "tables.json") continue;
    for (auto [english, languages] : Read(file)) {
      if (ids.has(english)) continue;  // two screens say the same
      // Counts the texts kept, so repeated ones leave no gap: from 11 on, files with A, B and B, C
      // give 11, 12 and 13. B keeps the translations of the first file.
      const int id = firstId + int(ids.size());
      ids.set(english, id);
      rows.set(std::to_string(id),
               Map{{"id", id}, {"key", english}, {"translations", Json::Write(languages)}});
    }
  }
  return rows;
}
}  // namespace backend
