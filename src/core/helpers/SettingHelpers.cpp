/*
 * Reads design settings as typed values. A getter finds its row with one of the setting functions,
 * which report a missing one, and hands it to a reader such as asInt that supplies the fallback.
 * JSON, list and vector settings are parsed from the setting's text. Apart from the table,
 * distibuteValue splits numbers at random and UserConfig reads a local file that it keeps after
 * the first call.
 */
#include "core/helpers/SettingHelpers.h"

#include <set>

#include "base/Files.h"
#include "base/Json.h"
#include "base/Log.h"
#include "base/Nearest.h"
#include "core/helpers/RandomHelpers.h"
#include "core/helpers/TextHelpers.h"
#include "data/expressions/OstrandML.h"
#include "data/tables/TypeSelect.h"

// The table has every setting that the code reads, so what it lacks is misspelt.
static void tellMissing(const std::string& name) {
  static Global<std::set<std::string>> told;
  const Held<TypeTable> settings = TypeSelect::Select("settings");
  // Each name is reported once, however often it is read. The table is tested first, so a name
  // asked for without a table is not marked as told and can still be reported later.
  if (!settings || !told->insert(name).second) return;
  std::vector<std::string> known;
  for (const TypeRow& row : settings) known.push_back(textForm(row["name"]));
  Log::Warning("No setting " + name + "; nearest: " + nearestTo(name, known));
}

static Held<TypeRow> setting(int id) {
  Held<TypeRow> row = TypeSelect::Select("settings", id);
  if (!row) tellMissing(std::to_string(id));
  return row;
}
static Held<TypeRow> setting(std::string_view name) {
  const Held<TypeTable> settings = TypeSelect::Select("settings");
  Held<TypeRow> row = settings ? settings->named(name) : nullptr;
  if (!row) tellMissing(std::string(name));
  return row;
}

static int asInt(const Held<TypeRow>& row, int defaultValue) {
  return row ? row->getInt("value") : defaultValue;
}
static float asFloat(const Held<TypeRow>& row) { return row ? row->getFloat("value") : 0; }
static bool asBool(const Held<TypeRow>& row, bool defaultValue) {
  // The default passes through int, where true is 1 and so above 0. A stored 0 or negative number
  // is false.
  return asInt(row, defaultValue) > 0;
}
static std::string asString(const Held<TypeRow>& row) { return row ? row->getString("value") : ""; }
static Held<OstrandML> asOML(const Held<TypeRow>& row, int level) {
  return row ? row->getOML("value", level) : nullptr;
}

int SettingHelpers::settingInt(int id) { return asInt(setting(id), 0); }
int SettingHelpers::settingInt(std::string_view name, int defaultValue) {
  return asInt(setting(name), defaultValue);
}
float SettingHelpers::settingFloat(int id) { return asFloat(setting(id)); }
float SettingHelpers::settingFloat(std::string_view name) { return asFloat(setting(name)); }
bool SettingHelpers::settingBool(int id, bool defaultValue) {
  return asBool(setting(id), defaultValue);
}
bool SettingHelpers::settingBool(std::string_view name, bool defaultValue) {
  return asBool(setting(name), defaultValue);
}
std::string SettingHelpers::settingString(int id) { return asString(setting(id)); }
std::string SettingHelpers::settingString(std::string_view name) { return asString(setting(name)); }
Held<OstrandML> SettingHelpers::settingOML(int id, int level) { return asOML(setting(id), level); }
Held<OstrandML> SettingHelpers::settingOML(std::string_view name) {
  return asOML(setting(name), 1);
}

Value SettingHelpers::settingJson(int id) { return Json::ReadOrNone(settingString(id)); }
Value SettingHelpers::settingJson(std::string_view name) {
  return Json::ReadOrNone(settingString(name));
}
List SettingHelpers::settingList(int id) { return settingJson(id).list(); }
List SettingHelpers::settingList(std::string_view name) { return settingJson(name).list(); }

static Vector readVector(std::string_view text, size_t count) {
  std::string plain(text);
  // Brackets are dropped wherever they stand, so "(1.5, 2)" is split as "1.5, 2".
  std::erase_if(plain, [](char c) { return c == '(' || c == ')'; });
  const auto parts = TextHelpers::Split(plain, ',');
  float numbers[3] = {};
  for (size_t i = 0; i < count; ++i) {
    // Parts beyond count are ignored: "1,2,3" read with count 2 gives 1 and 2, and the third
    // number stays 0. Too few parts, or an empty one, throw.
    const bool isThere = i < parts.size() && !parts[i].empty();
    const auto number = isThere ? Value(parts[i]).toFloat() : std::nullopt;
    if (!number) throw std::runtime_error("No vector: " + plain);
    numbers[i] = *number;
  }
  return {numbers[0], numbers[1], numbers[2]};
}

Vector SettingHelpers::stringToVector2(std::string_view text) { return readVector(text, 2); }
Vector SettingHelpers::stringToVector3(std::string_view text) { return readVector(text, 3); }

Vector SettingHelpers::settingVector2(int id) {
  std::string text = settingString(id);
  // A missing or empty setting gives a default vector here, because the parser would throw on it.
  return text.empty() ? Vector() : stringToVector2(text);
}
Vector SettingHelpers::settingVector3(int id) {
  std::string text = settingString(id);
  return text.empty() ? Vector() : stringToVector3(text);
}

std::vector<int> SettingHelpers::distibuteValue(int value, int groups, int softMin) {
  std::vector<int> parts;
  // A value of 0 or less ends in an empty list.
  int left = std::max(value, 0);
  if (groups <= 0) return parts;
  // Hands out the minimum first. 10 in 3 groups with softMin 4 gives 4, 4, 2: the last part may
  // fall short, and a value of 3 makes a single part.
  for (int i = 0; softMin > 0 && i < groups && left > 0; ++i) {
    parts.push_back(std::min(left, softMin));
    left -= parts.back();
  }
  if (left > 0) {
    // Brings the list to full size with zeros, which matters when softMin is 0 and the loop above
    // added nothing.
    parts.resize(size_t(groups));
    for (int i = 0; i < groups - 1; ++i) {
      // The upper end is exclusive, so left stays at least 1 and the next range is never empty. 20
      // in 3 groups with softMin 4 has 8 left over 4, 4, 4; shares of 5 and 1 make 9, 5 and, with
      // the remaining 2, 6.
      int share = RandomHelpers::Random(0, left);
      parts[size_t(i)] += share;
      left -= share;
    }
    parts.back() += left;
  }
  // Earlier parts draw from a larger remainder, so unshuffled they would tend to be larger.
  RandomHelpers::Shuffle(parts);
  return parts;
}

std::string SettingHelpers::UserConfig(std::string_view key) {
  static Global<std::optional<Map>> config;
  if (!config.get()) {
    // Set before reading, so that a missing or invalid file counts as an empty map and is not read
    // again at every call.
    config = Map();
    if (auto text = Files::Read(Files::App() / "userConfig.json")) {
      auto json = Json::Read(*text);
      if (json && json->isMap())
        config = json->map();
      else
        Log::Error("Invalid userConfig.json file!");
    }
  }
  return std::string((*config.get())[key].text());
}
