#pragma once
#include <string_view>

namespace backend {
// Whether it is in the list that judges players, and not among the unwanted words. In capitals.
bool isWord(std::string_view word);
}  // namespace backend
