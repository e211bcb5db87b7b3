#include "backend/rooms/LobbyFilter.h"

#include <charconv>

namespace backend {
std::optional<LobbyFilter> LobbyFilter::Read(std::string_view text) {
  auto word = [&](std::string_view expected) {
    const bool isNext = text.starts_with(expected);
    if (isNext) text.remove_prefix(expected.size());
    return isNext;
  };
  auto number = [&](int& into) {
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), into);
    text.remove_prefix(size_t(end - text.data()));
    return error == std::errc();
  };
  LobbyFilter filter{std::string(text.substr(0, text.find(' ')))};
  bool fits = !filter.property.empty() && word(filter.property) && word(" BETWEEN ") &&
              number(filter.floor) && word(" AND ") && number(filter.ceiling) && text.empty();
  return fits ? std::optional(filter) : std::nullopt;
}

bool LobbyFilter::matches(const Map& properties) const {
  auto value = properties[property].isNumber() ? properties[property].toInt() : std::nullopt;
  return value && floor <= *value && *value <= ceiling;
}
}  // namespace backend
