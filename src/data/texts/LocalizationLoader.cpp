/*
 * Finds the translation of a text, and decides which language the player gets and loads its
 * assets. Each lookup compares the current table and language with those of the shared cache, and
 * rebuilds the cache and the number and date styles when either differs. Creating a
 * LocalizationLoader empties that cache and loads the asset bundle, after settling a language with
 * the server if the player's own is not offered. ChangeLanguage() tells the server first and
 * creates a loader once the player's row has the new language.
 */
#include "data/texts/LocalizationLoader.h"

#include "base/Dates.h"
#include "base/Json.h"
#include "base/Numbers.h"
#include "core/assets/AssetBundleLoader.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/AfterMatch.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/scene/Resources.h"
#include "engine/system/Device.h"
#include "engine/system/LocalStore.h"
#include "server/commands/ServerBase.h"
#include "server/transport/ServerRequest.h"

// Table "localizations" in one language: built when first asked for, and again once either is
// another. Until the table is there, a file that ships with the app has the texts of the first
// screens.
struct Translations {
  // Kept to see whether TypeSelect now gives another table. Holding it also keeps its address from
  // being used again by a new one.
  Held<TypeTable> table;
  std::string language;
  // English text to translation, still with its places unfilled.
  Map texts;
};
static Global<Translations> translations;
static constexpr const char* lastLanguage = "last_language";

// Numbers and dates as the language has them. How it says "1,234.5" shows its marks.
static void followLanguage() {
  // Starts with the default marks, which stay if the sample cannot be read.
  Numbers::Style style;
  const std::string sample = localized("1,234.5");
  // For "1.234,5" the digits "234" begin at 2 and the "5" is at 6, so "." parts the thousands and
  // "," is the point. Marks may be longer than one byte, or missing as in "1234,5".
  const size_t hundreds = sample.find("234"), tenths = sample.rfind('5');
  if (hundreds != sample.npos && tenths != sample.npos && tenths >= hundreds + 3) {
    style.thousands = sample.substr(1, hundreds - 1);
    style.point = sample.substr(hundreds + 3, tenths - hundreds - 3);
  }
  for (size_t i = 0; const char* unit : {"{0}K", "{0}M", "{0}B"})
    style.units[i++] = localized(unit, {""});
  // A language in which 0 takes the singular translates this sentence with a 1 at its end. Without
  // a translation it ends in 2, and 0 takes the plural.
  style.noneIsOne = localized("0 takes the form of 2").ends_with("1");
  Numbers::Reading = style;
  // Looks the text up at each call, so dates follow a later change of language.
  Dates::Translate = [](const std::string& english) {
    return LocalizationLoader::GetLocalized(english);
  };
}

// The names under which Device::Language() reports a language, with the codes that column "code"
// of table "languages" uses. Several names may share a code, as the three for Chinese do.
static const std::unordered_map<std::string_view, const char*> languageMap{
    {"Afrikaans", "af"},
    {"Arabic", "ar"},
    {"Basque", "eu"},
    {"Belarusian", "be"},
    {"Bulgarian", "bg"},
    {"Catalan", "ca"},
    {"Chinese", "zh"},
    {"Czech", "cs"},
    {"Danish", "da"},
    {"Dutch", "nl"},
    {"English", "en"},
    {"Estonian", "et"},
    {"Faroese", "fo"},
    {"Finnish", "fi"},
    {"French", "fr"},
    {"German", "de"},
    {"Greek", "el"},
    {"Hebrew", "he"},
    {"Hungarian", "hu"},
    {"Icelandic", "is"},
    {"Indonesian", "id"},
    {"Italian", "it"},
    {"Japanese", "ja"},
    {"Korean", "ko"},
    {"Latvian", "lv"},
    {"Lithuanian", "lt"},
    {"Norwegian", "no"},
    {"Polish", "pl"},
    {"Portuguese", "pt"},
    {"Romanian", "ro"},
    {"Russian", "ru"},
    {"Serbo-Croatian", "sr"},
    {"Slovak", "sk"},
    {"Slovenian", "sl"},
    {"Spanish", "es"},
    {"Swedish", "sv"},
    {"Thai", "th"},
    {"Turkish", "tr"},
    {"Ukrainian", "uk"},
    {"Vietnamese", "vi"},
    {"Chinese Simplified", "zh"},
    {"Chinese Traditional", "zh"}};

// Without a player this is 0, so nobody counts as a developer before the sign-in.
static Value playerValue(std::string_view column) {
  return Game::PreferredMe() ? Game::PreferredMe()->val(column) : 0;
}
static bool isPlayerKnown() {  // the sign-in alone tells no more than who he is
  return Game::PreferredMe() && Game::PreferredMe()->defaultRow();
}
static std::string playerLanguage() { return textForm(playerValue("lang")); }
// Before anybody has signed in, that of the last player here, else that of the device. A match ends
// in the language that it began with, or half of it would be in another.
static const std::string& spokenLanguage() {
  // Outlives the call, because a match keeps using it and callers get a reference to it.
  static Global<std::string> spoken;
  if (inMatch() && !spoken->empty()) return spoken;
  return spoken = isPlayerKnown()
                      ? playerLanguage()
                      : LocalStore::Text(lastLanguage, LocalizationLoader::DeviceLanguageCode());
}
static bool isDeveloper() { return playerValue("dev").toInt() == 1; }

// Goes through the rows one by one. None when the table is not there yet or no row has this code.
static Held<TypeRow> language(std::string_view code) {
  if (auto languages = TypeSelect::Select("languages"))
    for (TypeRow& row : *languages)
      if (textForm(row["code"]) == code) return row.shared_from_this();
  return nullptr;
}
static bool isOffered(const Held<TypeRow>& row) {
  return row && (row->getInt("active") != 0 || isDeveloper());
}
// Falls back to "en" for an unknown id, and also while the table is missing.
static std::string codeOf(int id) {
  auto row = TypeSelect::Select("languages", id);
  return row ? textForm((*row)["code"]) : "en";
}

static bool staysEnglish() {
  return playerLanguage() == "en" && SettingHelpers::settingInt("localize_english", 1) == 0;
}

LocalizationLoader::LocalizationLoader(std::function<void()> callback) {
  // The next text that is asked for builds the cache anew, even if table and language are the
  // same.
  translations = Translations();
  auto languages = TypeSelect::Select("languages");
  // There is nothing to choose without the table, with a single language in it, or with the
  // setting at 0.
  bool hasChoice =
      languages && languages->count() != 1 && SettingHelpers::settingInt("localization") != 0;
  if (staysEnglish() || !hasChoice)
    AssetBundleLoader::LoadForLanguage("en", std::move(callback));
  else if (isOffered(language(playerLanguage())))
    AssetBundleLoader::LoadForLanguage(playerLanguage(), std::move(callback));
  else
    ServerBase::LangSet(
        codeOf(AutoDetectLanguage()), [callback = std::move(callback)](const auto&) {
          // Asked for only when the reply is there, since the language may have changed by then.
          AssetBundleLoader::LoadForLanguage(staysEnglish() ? "en" : MyLanguageCode(), callback);
        });
}

// An empty answer means that there is no translation; localized() then takes the English text.
std::string LocalizationLoader::GetLocalized(std::string_view key, const List& args) {
  auto table = TypeSelect::Select("localizations");
  const std::string& language = spokenLanguage();
  if (translations->table != table || translations->language != language) {
    translations = Translations{table, language, {}};
    if (table)
      for (const TypeRow& row : *table)
        translations->texts.set(textForm(row["key"]), row.getString("translations"));
    else if (auto shipped = Resources::Read("localization." + language + ".json"))
      translations->texts = Json::ReadOrNone(*shipped).map();
    // Only a signed-in player's language is remembered. That of the device, used before the
    // sign-in, would otherwise pass for a player's choice.
    if (table && isPlayerKnown()) LocalStore::Set(lastLanguage, language);
    // Has to come after the cache is filled: it calls localized(), which leads back here and must
    // find table and language up to date, or it would build again without end.
    followLanguage();
  }
  const Value* found = translations->texts.find(key);
  return found ? Localization::Localize(found->text(), args) : "";
}

// For data that brings its own {code: text}. The parameter hides the shared cache of the same
// name, which plays no part here.
std::string LocalizationLoader::InMyLanguage(const Map& translations) {
  const Value* mine = translations.find(MyLanguageCode());
  return textForm(mine ? *mine : translations["en"]);
}

// An id that is not valid changes nothing and calls back at once.
void LocalizationLoader::ChangeLanguage(int id, std::function<void()> callback) {
  if (!ValidLanguage(id)) return callback();
  ServerBase::LangSet(codeOf(id), [id, callback = std::move(callback)](const auto&) {
    ServerRequest::AfterProcessing([id, callback] {  // the player's row says which it is
      LocalizationLoader load(callback);
      OnLanguageChanged(id);
    });
  });
}

// Id 1 stands in when the device's language is unknown or not offered.
int LocalizationLoader::AutoDetectLanguage() {
  auto row = language(DeviceLanguageCode());
  return isOffered(row) ? row->id() : 1;
}

bool LocalizationLoader::ValidLanguage(int id) {
  auto row = TypeSelect::Select("languages", id);
  return row && (row->getInt("active") == 1 || isDeveloper());
}

// The language now being shown, which during a match may differ from the player's new choice.
int LocalizationLoader::MyLanguage() {
  auto row = language(spokenLanguage());
  return row ? row->id() : 1;
}

// Compares with the player's row, so a new choice shows as chosen even while a match goes on in
// the old language.
bool LocalizationLoader::IsChosen(int id) { return codeOf(id) == playerLanguage(); }

// Goes through the row's id, so a spoken code without a row gives the code of language 1.
std::string LocalizationLoader::MyLanguageCode() { return codeOf(MyLanguage()); }

std::string LocalizationLoader::DeviceLanguageCode() {
  auto known = languageMap.find(Device::Language());
  return known == languageMap.end() ? "???" : known->second;
}
