#pragma once
#include <string>
#include <string_view>

#include "data/Forward.h"

// The settings that the game reads by id. Each has the name that its row has in the table.
namespace Setting {
enum Id : int {
  HelpUrl = 3,
  RoomApplication = 11,
  FavouriteSpellsMax = 13,
  VictoryBonusFactor = 37,
  HintCost = 38,
  SpellReplaceCost = 39,
  ClubHandMax = 42,
  ClubWordMin = 46,
  OpponentClockGrace = 47,
  PresencePollSeconds = 50,
  ClubBoardPan = 51,
  DarkBackgroundAlpha = 52,
  ClubBoardClearedPoints = 62,
  SearchSeconds = 63,
  ClubLengthBonusFrom = 64,
  ClubLengthBonusFactor = 65,
  ClubFirstPlayFactor = 66,
  TurnWarningSeconds = 68,
  SocialPageUrl = 69,
  WinPayout = 70,
  BannerAmbiance = 71,
  ComputerMoveSample = 74,
  SevenTilesBonus = 75,
  ComputerLootValue = 77,
  GoodMovePoints = 78,
  GreatMovePoints = 79,
  ClubBoardZoom = 82,
  ClubBoardGlide = 83,
  OpponentTimeoutSeconds = 84,
  SplendidMovePoints = 85,
  WaveSeconds = 87,
  ClubHintWordMin = 88,
  ComputerEmoteChance = 90,
  ComputerThinkingSeconds = 93,
  ComputerAfterSpellSeconds = 94,
  RacksSwapped = 96,
  AcceptTermsOnFirstTap = 112,
};
}

// Values of the design table "settings", by id or by name (the first row of that name). They are
// looked up anew at every call. A missing row gives the default, a value that is no number throws.
class SettingHelpers {
 public:
  static int settingInt(int id);
  static int settingInt(std::string_view name, int defaultValue = 0);
  static float settingFloat(int id);
  static float settingFloat(std::string_view name);
  static bool settingBool(int id, bool defaultValue = false);  // above 0
  static bool settingBool(std::string_view name, bool defaultValue = false);
  static std::string settingString(int id);  // "" when missing
  static std::string settingString(std::string_view name);
  static List settingList(int id);  // empty when missing or no list
  static List settingList(std::string_view name);
  static Value settingJson(int id);  // none when missing or no JSON
  static Value settingJson(std::string_view name);
  // For the preferred player; none when missing.
  static Held<OstrandML> settingOML(int id, int level = 1);
  static Held<OstrandML> settingOML(std::string_view name);
  static Vector settingVector2(int id);
  static Vector settingVector3(int id);

  // "(1.5, 2)" and "(1, 2, 3)", brackets optional. Both throw when a number is missing.
  static Vector stringToVector2(std::string_view text);
  static Vector stringToVector3(std::string_view text);

  // Splits a value at random into at most so many parts, each at least softMin as long as there is
  // enough.
  static std::vector<int> distibuteValue(int value, int groups, int softMin = 0);
  // A text of the optional file userConfig.json beside the app, or "".
  static std::string UserConfig(std::string_view key);
};
