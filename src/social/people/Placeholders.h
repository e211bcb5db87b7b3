#pragma once
#include "base/Utf8.h"
#include "base/Value.h"

// The text with each "%name%" replaced by the value of that name, one name after the other.
inline std::string withValues(std::string text, const Map& values) {
  for (auto [name, value] : values) {
    const std::string mark = "%" + std::string(name) + "%";
    text = Utf8::Replace(std::move(text), mark, value.toText().value_or(""));
  }
  return text;
}
