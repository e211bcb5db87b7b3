/*
 * Answers questions about the language mostly with fixed values: the language is 1 and the device
 * names none. Callbacks run at once, before the constructor or ChangeLanguage returns. Only
 * ValidLanguage and MyLanguageCode look into the languages table.
 */
#include "data/LocalizationLoader.h"

#include "data/Localization.h"
#include "data/TypeSelect.h"

LocalizationLoader::LocalizationLoader(std::function<void()> callback) { callback(); }

std::string LocalizationLoader::GetLocalized(std::string_view, const List&) { return ""; }
void LocalizationLoader::ChangeLanguage(int, std::function<void()> callback) { callback(); }
int LocalizationLoader::AutoDetectLanguage() { return 1; }
bool LocalizationLoader::ValidLanguage(int id) {
  // An id without a row is as invalid as one that is not active.
  auto row = TypeSelect::Select("languages", id);
  return row && row->getInt("active") == 1;
}
int LocalizationLoader::MyLanguage() { return 1; }
std::string LocalizationLoader::MyLanguageCode() {
  auto row = TypeSelect::Select("languages", MyLanguage());
  return row ? row->getString("code") : "en";
}
std::optional<std::string> LocalizationLoader::DeviceLanguageCode() { return {}; }
