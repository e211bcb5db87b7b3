#pragma once
#include "base/Event.h"
#include "base/Global.h"
#include "data/Forward.h"

// The player's language: chosen at the start, kept by the server.
class LocalizationLoader {
 public:
  // The id in table "languages"; only after ChangeLanguage.
  static inline Global<Event<int>> OnLanguageChanged;

  // Sees to the player's language and loads its archives; the callback runs when they are there.
  explicit LocalizationLoader(std::function<void()> callback);

  // A text of table "localizations" in the player's language with its arguments put in; "" without
  // such a key.
  static std::string GetLocalized(std::string_view key, const List& args = {});
  // Of {"en": ..., "fr": ...}; English when mine is missing.
  static std::string InMyLanguage(const Map& translations);
  // Does nothing for a language that the player cannot choose; calls back in every case.
  static void ChangeLanguage(int id, std::function<void()> callback);
  static int AutoDetectLanguage();  // that of the device, else 1
  static bool ValidLanguage(int id);
  static int MyLanguage();
  static bool IsChosen(int id);             // by the player; a running match does not follow yet
  static std::string MyLanguageCode();      // "en", "fr" ...
  static std::string DeviceLanguageCode();  // "???" for a language that the game does not know
};
