/*
 * Finds texts that were never translated by their spelling alone. After watch() has settled the
 * language, look() goes over the shown texts every twentieth frame. It takes out names and other
 * words that may stay as they are, and searches the rest for a word in plain letters. What it
 * finds is kept with the path of its node until report() lists it.
 */
#include "support/PretendLanguage.h"

#include <regex>

#include "backend/store/Translations.h"
#include "base/Json.h"
#include "base/Utf8.h"
#include "core/root/AfterMatch.h"
#include "core/root/Game.h"
#include "data/texts/LocalizationLoader.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Scene.h"
#include "engine/text/RichText.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Text.h"

// The switch is static and so holds for the whole process; the destructor turns it off again for
// the next test.
PretendLanguage::PretendLanguage(bool pretend) { backend::Translations::Pretend = pretend; }
PretendLanguage::~PretendLanguage() { backend::Translations::Pretend = false; }

void PretendLanguage::watch(RealGame& game) {
  _game = &game;
  if (LocalizationLoader::MyLanguageCode() != "fr" && !inMatch()) {
    bool done = false;
    LocalizationLoader::ChangeLanguage(2, [&] { done = true; });
    game.await([&] { return done; });
    // Loads the main screen again, so that its texts are made in the new language.
    if (Game::Context()) Game::reloadScene("contextMain");
  }
  _looking = App::EachFrame(FrameStage::Frame).add([this] {
    if (++_frames % 20 == 0) look();
  });
}

// What players write.
static bool isTyped(const Text& text) {
  if (text.node().path().find("ChickletChatMessage") != std::string::npos) return true;
  const auto* field = text.node().above<InputField>();
  // An empty field has to be excluded: every text starts with an empty one, and the placeholder
  // would pass as typed.
  return field && text.text().starts_with(field->text()) && !field->text().empty();
}

// Names, and what clubs write about themselves.
static std::string withoutNames(std::string text, RealGame& game) {
  static const char* const brands[] = {"Pellorin", "Facebook",   "Apple",         "Android",
                                       "iOS",      "Tessaly",    "Ambervale",     "English",
                                       "Robin",    "Quill Club", "public_profile"};
  auto remove = [&text](std::string_view name) {
    // Removing a name of one letter would tear holes into ordinary words.
    if (name.size() >= 2) text = Utf8::Replace(std::move(text), name, " ");
  };
  for (const char* brand : brands) remove(brand);
  text = std::regex_replace(text, std::regex(R"(https?://\S+)"), " ");
  // People of the social network, and the first screens, which are in true French.
  for (const char* file : {"services/network.json", "localization.fr.json"}) {
    const Value texts = Json::Read(Resources::Read(file).value()).value();
    for (const Value& person : texts["people"].list()) remove(person["name"].text());
    for (auto [english, french] : texts.map()) remove(french.text());
  }
  // This query runs for every text that gets here, which is why look() calls it only after a plain
  // word has turned up.
  for (const List& row : game.backend.world().database.run(
           "SELECT json_extract(columns, '$.name'), json_extract(columns, '$.description'), "
           "json_extract(columns, '$.description_private') FROM rows WHERE rowSet IN ('users', "
           "'alliances', 'personal')"))
    for (const Value& written : row) remove(written.text());
  return text;
}

void PretendLanguage::look() {
  // A plain word has a lower-case vowel and nothing but ASCII letters between its borders. "Shop"
  // matches. "Café" does not, as the bytes of the é are neither letter nor border, and "SHOP" does
  // not, as it has no small vowel.
  static const std::regex plainWord(
      R"((^|[^A-Za-z\x80-\xff])[A-Za-z]*[aeiouy][A-Za-z]*($|[^A-Za-z\x80-\xff]))");
  if (LocalizationLoader::MyLanguageCode() != "fr") return;  // he has chosen English
  for (const Text* text : Scene::All<Text>()) {
    // The order matters: a text becomes known only once it is shown and not typed, so a hidden one
    // is still judged later. After that the same words are not judged again, wherever they stand.
    if (!text->node().shown() || isTyped(*text) || !_known.insert(text->text()).second) continue;
    // Markup is taken off first, or the names of tags would count as plain words.
    const std::string shown = text->rich() ? RichText::Parse(text->text()).text : text->text();
    if (shown.size() < 2 || shown.starts_with("http") || !std::regex_search(shown, plainWord))
      continue;
    if (std::regex_search(withoutNames(shown, *_game), plainWord))
      _plain.emplace(shown, text->node().path());
  }
}

std::string PretendLanguage::report() const {
  std::string report;
  for (const auto& [text, place] : _plain) report += "\n  " + place + ": \"" + text + "\"";
  return report;
}
