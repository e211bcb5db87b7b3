#pragma once
#include <string>
#include <string_view>

#include "base/Value.h"

// Small facts that outlive the run, by key. Changes cost nothing: they are written a second later,
// when the app pauses and when it quits.
class LocalStore {
 public:
  static int Int(std::string_view key, int otherwise = 0);
  static int64_t Time(std::string_view key);  // Unix seconds; 0 when missing
  static std::string Text(std::string_view key, std::string_view otherwise = "");
  static void Set(std::string_view key, const Value& value);  // a whole number or a text
  static bool Has(std::string_view key);
  static void Remove(std::string_view key);

  // Texts in a file of their own that only this user can read; "" when missing. Never log them.
  static std::string Secret(std::string_view key);
  static void SetSecret(std::string_view key, std::string_view text);  // "" removes it

  static void Save();  // at once, if anything has changed
};
