// In each language that players may choose, every text that they read has its translation, and
// every translation something that says it.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <regex>
#include <set>

#include "backend/store/Samples.h"
#include "backend/store/Translations.h"
#include "base/Files.h"
#include "base/Json.h"
#include "data/binding/TieInReceiver.h"
#include "engine/names/Class.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/Text.h"
#include "support/Stage.h"

namespace fs = std::filesystem;

namespace {
using Texts = std::map<std::string, std::string>;  // a text and where it stands
using Translated = std::map<std::string, Map>;     // English -> {"en": ..., "fr": ...}

std::vector<fs::path> filesBelow(const char* folder, const std::set<std::string>& kinds) {
  std::vector<fs::path> files;
  for (const auto& entry : fs::recursive_directory_iterator(Files::App() / folder))
    if (kinds.contains(entry.path().extension())) files.push_back(entry.path());
  // The order in which a folder is walked is not fixed. Sorting keeps the reports the same, since
  // the first place where a text is found is the one that is named.
  std::ranges::sort(files);
  return files;
}

// A C++ source as its pieces: literals, with those beside each other joined, and everything else.
struct Piece {
  bool isLiteral;
  std::string text;
};
// Spaces, comments and character literals leave no piece behind, so string literals are joined
// across line ends too: "Good " followed on the next line by "luck" becomes one text, just as the
// compiler sees it.
std::vector<Piece> piecesOf(const std::string& source) {
  auto isWord = [](char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; };
  std::vector<Piece> pieces;
  for (size_t at = 0, end; at < source.size(); at = end) {
    const char first = source[at];
    end = at + 1;
    if (std::isspace(static_cast<unsigned char>(first))) continue;
    if (source.compare(at, 2, "//") == 0) {
      // Without a line end this is npos, which ends the loop.
      end = source.find('\n', at);
    } else if (first == '"' || first == '\'') {
      while (end < source.size() && source[end] != first) end += source[end] == '\\' ? 2 : 1;
      ++end;
      if (first == '\'') continue;
      // Read as JSON to resolve the escapes: \n becomes a real line break, as it is in the files
      // of translations.
      const std::string text(Json::ReadOrNone(source.substr(at, end - at)).text());
      if (!pieces.empty() && pieces.back().isLiteral)
        pieces.back().text += text;
      else
        pieces.push_back({true, text});
    } else {
      // A word or number is taken whole, with its digit separators; otherwise the ' in 10'000
      // would pass for the start of a character literal and swallow code up to the next one.
      while (isWord(first) && end < source.size() && (isWord(source[end]) || source[end] == '\''))
        ++end;  // 10'000
      pieces.push_back({false, source.substr(at, end - at)});
    }
  }
  return pieces;
}

// Whether there is something to translate: two letters in a row after places and tags are taken
// out. "{0} points" has them, "<b>{0}</b>" and "x{0}" do not.
bool isWorded(const std::string& text) {
  static const std::regex place(R"(\{\d+\}|%\w+%|<[^>]*>)"), word("[A-Za-z]{2}");
  return std::regex_search(std::regex_replace(text, place, " "), word);
}

struct TranslationsTest : testing::Test {
  // Gathers both sides before each test: first the offered languages and the translations, then
  // all that the app says. The tests only compare them.
  TranslationsTest() {
    const Value rows = backend::Samples::Read("tables/languages.json");
    for (auto [id, row] : rows.map())
      if (row["active"] == 1 && row["code"] != "en") offered.emplace_back(row["code"].text());
    // Translations of tables are kept apart from the others. When a text was already taken from an
    // earlier file, the first one stays and the text is remembered in `twice`.
    for (const std::string& file : backend::Translations::Files())
      for (auto [english, translations] : backend::Translations::Read(file))
        if (!(file == "tables.json" ? ofTables : ofApp).emplace(english, translations.map()).second)
          twice.emplace(english, file);
    readCode();
    readTemplates();
    readScripts();
    readClubs();
  }

  // localized("..."), also with a choice between two, and all constants. Other literals may be said
  // by way of a table.
  void readCode() {
    for (const fs::path& file : filesBelow("src", {".cpp", ".h"})) {
      const std::vector<Piece> pieces = piecesOf(Files::Read(file).value());
      for (const Piece& piece : pieces)
        if (piece.isLiteral) literals.insert(piece.text);
      // In this header each literal is a text of its own, except for the names of included
      // headers.
      const bool hasConstants = file.filename() == "Localization.h";
      for (size_t i = 0; i < pieces.size(); ++i) {
        if (hasConstants && pieces[i].isLiteral && !pieces[i].text.ends_with(".h"))
          note(pieces[i].text, file);
        if (pieces[i].text != "localized" || pieces[i].isLiteral) continue;
        // Walks through the first argument only, moving the outer index along. In localized(one ?
        // "A card" : "{0} cards", {count}) both literals are noted and the comma at depth 1 ends
        // it. A mention without a bracket ends at once, since the depth is still 0.
        for (int depth = 0; ++i < pieces.size();) {
          const std::string& text = pieces[i].text;
          if (pieces[i].isLiteral) {
            // A literal after "[" is a key into a row, not a text.
            if (pieces[i - 1].text != "[") note(text, file);
            continue;
          }
          if (text == "(" || text == "{") ++depth;
          if (text == ")" || text == "}") --depth;
          if (depth == 0 || (depth == 1 && text == ",")) break;
        }
      }
    }
  }

  void readTemplates() {
    for (const fs::path& file : filesBelow("resources", {".json"})) {
      const std::string path = fs::relative(file, Files::App() / "resources").replace_extension();
      auto json = Json::Read(Files::Read(file).value());
      // Done for every file, before those that are not templates of the app are passed over, since
      // their values may also be texts that somebody says.
      readValues(*json, file);
      if (path.starts_with("gallery/") || path == "shared/sharedStyleGuide" || !json->isMap() ||
          (*json)["type"].isText())
        continue;
      // A file with none of these three describes no node, so there is nothing to build.
      if ((*json)["components"].isNone() && (*json)["children"].isNone() && (*json)["use"].isNone())
        continue;
      if (auto made = Resources::Get<Template>(path)) read(made->prototype(), file);
    }
  }

  // A component may say a text that its template gives it.
  void readValues(const Value& json, const fs::path& file) {
    // Any text value only excuses a translation from being left over; it need not have one. The
    // text of a Localize operation must.
    if (json.isText()) literals.emplace(json.text());
    if (json["operation"] == "Localize") note(std::string(json["prop1"].text()), file);
    for (const Value& item : json.list()) readValues(item, file);
    for (auto [key, item] : json.map()) readValues(item, file);
  }

  void read(const Node& node, const fs::path& file) {
    for (Component* part : node.components()) {
      for (const Field* field : part->info().allFields()) {
        // A field may hold a further template, whose texts are shown as well. Each is read once,
        // which also ends the descent when templates refer to each other.
        if (field->type == &typeInfo<std::shared_ptr<Template>>())
          if (auto inner = field->get(*part).made(); inner && read_.insert(inner.get()).second)
            read(inner->prototype(), file);
      }
    }
    // A text that a binding fills is only a stopgap in the template, so it needs no translation.
    if (auto* text = node.get<Text>(); text && !isFilled(node)) note(text->text(), file);
    for (const Node* child : node.children()) read(*child, file);
  }
  // Judged by the target that the receiver writes to; a node without a receiver is never filled.
  static bool isFilled(const Node& node) {
    const auto* receiver = node.get<TieInReceiver>();
    const std::string target(receiver ? receiver->info().field("applyTo")->get(*receiver).text()
                                      : "");
    return target.ends_with("Text") || target == "Teletype";
  }

  void readScripts() {
    for (const fs::path& file : filesBelow("resources/tutorial", {".json"})) {
      const Value script = Json::Read(Files::Read(file).value()).value();
      // A line is either the text itself or a map that holds it under "text".
      for (const Value& step : script.list())
        for (const Value& line : step["dialogs"].list())
          note(std::string(line.isText() ? line.text() : line["text"].text()), file);
    }
  }

  // What the clubs of a new server say of themselves.
  void readClubs() {
    const Value clubs = backend::Samples::Read("clubs.json");
    for (const Value& club : clubs.list())
      for (const char* text : {"description", "news"})
        note(std::string(club[text].text()), Files::App() / "clubs.json");
  }

  void note(const std::string& text, const fs::path& file) {
    // A text said in several places keeps the first one.
    if (isWorded(text)) said.emplace(text, fs::relative(file, Files::App()));
  }

  // Adds the text to `missing` when somebody would read it in English.
  void expect(const Translated& translated, const std::string& text, const std::string& place,
              Texts& missing) const {
    // Complains when the text is unknown or lacks one of the offered languages. A text that lacks
    // several is listed once, with the first of them.
    const auto found = translated.find(text);
    for (const std::string& language : offered)
      if (found == translated.end() || !found->second.has(language))
        missing.emplace(text, place + ", " + language);
  }

  static std::string listed(const Texts& texts) {
    std::string list;
    for (const auto& [text, place] : texts) list += "\n  " + place + ": " + Json::Quoted(text);
    return list;
  }

  Stage stage;
  std::vector<std::string> offered;  // languages, besides English
  Translated ofApp, ofTables;
  Texts twice;
  Texts said;
  // Unlike `said`, these are mere candidates: code and templates contain many literals that no
  // player reads, so they are not required to have translations.
  std::set<std::string> literals;
  std::set<const Template*> read_;
};

// Works in both directions but not with the same measure: only what is surely said must be
// translated, while a translation may stay if any literal at all matches it.
TEST_F(TranslationsTest, NothingIsMissingAndNothingIsLeftOver) {
  Texts missing, left;
  for (const auto& [text, place] : said) expect(ofApp, text, place, missing);
  for (const auto& [text, translations] : ofApp)
    if (!said.contains(text) && !literals.contains(text)) left.emplace(text, "texts");
  EXPECT_TRUE(missing.empty()) << missing.size()
                               << " texts have no translation:" << listed(missing);
  EXPECT_TRUE(left.empty()) << left.size() << " translations are never said:" << listed(left);
  EXPECT_TRUE(twice.empty()) << "What several folders say belongs into shared.json:"
                             << listed(twice);
}

TEST_F(TranslationsTest, TablesHaveAll) {
  Texts missing, left;
  // Starts with every translation and strikes out those that a row uses; the rest is left over.
  for (const auto& [text, translations] : ofTables) left.emplace(text, "tables.json");
  const Value columns = backend::Samples::Read("columns.json");
  for (auto [table, description] : columns.map()) {
    const Value rows = backend::Samples::Read("tables/" + std::string(table) + ".json");
    for (auto [column, kind] : description["columns"].map()) {
      // Only columns of the kind "phrase" hold words for players.
      if (kind != "phrase") continue;
      for (auto [id, row] : rows.map()) {
        const std::string text(row[column].text());
        if (!text.empty()) expect(ofTables, text, std::string(table), missing);
        left.erase(text);
      }
    }
  }
  EXPECT_TRUE(missing.empty()) << "Texts without a translation:" << listed(missing);
  EXPECT_TRUE(left.empty()) << "Translations that no table uses:" << listed(left);
}

// Before the server's tables are there, a file that ships with the app translates what can be seen
// by then.
TEST_F(TranslationsTest, FirstScreensHaveTheirOwn) {
  // The constructor has gathered the texts of the whole app; here only those of four early screens
  // count.
  said.clear();
  for (const char* path : {"shared/SharedLoading", "contexts/contextWelcome",
                           "modal/modalConnectionError", "modal/modalOldVersion"})
    read(Resources::Get<Template>(path)->prototype(), Files::App() / path);
  for (const std::string& language : offered) {
    const std::string file = "localization." + language + ".json";
    const Value shipped = Json::ReadOrNone(Resources::Read(file).value_or(""));
    // The shipped file may hold more than these screens need, but each text in it must agree with
    // the server's translation.
    for (auto [english, text] : shipped.map())
      EXPECT_EQ(text, ofApp[std::string(english)][language]) << file;
    for (const auto& [text, place] : said)
      EXPECT_TRUE(shipped.map().has(text)) << file << ", for " << place << ": " << text;
  }
}

TEST_F(TranslationsTest, PagesStandInEachLanguage) {
  // The pages in the folder itself set the measure: each must exist under the same name in the
  // subfolder of every offered language.
  const fs::path pages = backend::Samples::Folder() / "downloads/pages";
  for (const std::string& language : offered)
    for (const std::string& page : Files::List(pages))
      EXPECT_TRUE(!page.ends_with(".html") || fs::exists(pages / language / page)) << page;
}

// Places that are filled, tags and line breaks are the same; spaces before French marks do not
// break.
TEST_F(TranslationsTest, AreWellFormed) {
  // `loose` finds what French typography forbids here: "Fini !" with a plain space, "Fini!" with
  // none, "50 %", curly quotes. "vous" is found too, unless one word and then "tous" or "deux"
  // follow, as in "vous êtes tous".
  static const std::regex place(R"(\{\d+\}|%\w+%|<[^>]*>|\n)"),
      loose(R"( [!?;:]| %([^\w-]|$)|n° | »|« |\w[!?;]|\w:( |$)|’|“|\bvous (?!\w+ (tou|deux)))");
  auto placesOf = [](std::string_view text) {
    // Compared as sets, so a translation may reorder or repeat the places, but may neither drop
    // one nor add one.
    return std::set<std::string>(std::regex_token_iterator(text.begin(), text.end(), place), {});
  };
  for (const Translated* texts : {&ofApp, &ofTables})
    for (const auto& [english, translations] : *texts)
      for (auto [language, text] : translations) {
        if (language == "en") continue;
        EXPECT_EQ(placesOf(english), placesOf(text.text())) << text.text();
        EXPECT_FALSE(language == "fr" && std::regex_search(std::string(text.text()), loose))
            << text.text();
      }
}
}  // namespace
