#pragma once

#include "base/Value.h"

// The text with each "%name%" replaced by the value of that name, one name after the other.
inline std::string withValues(std::string text, const Map& values) {
  for (auto [name, value] : values) {
    const std::string mark = "%" + std::string(name) + "%", filling = value.toText().value_or("");
    for (size_t at = 0; (at = text.find(mark, at)) != text.npos; at += filling.size())
      text.replace(at, mark.size(), filling);
  }
  return text;
}
