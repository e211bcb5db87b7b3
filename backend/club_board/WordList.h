#pragma once
#include <string_view>

class Random;

namespace backend {
// Whether it is in the list that judges players, and not among the unwanted words. In capitals.
bool isWord(std::string_view word);
bool isRude(std::string_view word);           // a word all the same
std::string_view commonWord(Random& chance);  // any that the computer knows
}  // namespace backend
