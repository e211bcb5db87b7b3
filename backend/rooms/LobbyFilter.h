#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "base/Value.h"

namespace backend {
// What somebody looks for in a lobby: "C0 BETWEEN -5 AND 11", both ends included. It looks like
// SQL, but this one form is all there is, and no database ever sees it.
struct LobbyFilter {
  static std::optional<LobbyFilter> Read(std::string_view text);  // none for any other text
  bool matches(const Map& properties) const;

  std::string property;
  int floor = 0, ceiling = 0;
};
}  // namespace backend
