#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace backend {
// Texts as people see them, whatever characters they are made of.
namespace Spelling {
// Without what nobody sees.
std::string Visible(std::string_view text);
// In capitals without accents, each letter as the Latin one that looks like it. A mark is a dot, a
// blank a space.
std::string Letters(std::string_view text);
// The same for all names that can be taken for each other.
std::string Likeness(std::string_view name);
// What a search finds the name by: in capitals, from each of its words on.
std::vector<std::string> Endings(std::string_view name);
// Whether it turns the text behind it, or could be taken for a word of the game itself.
bool Misleads(std::string_view name);
}  // namespace Spelling
}  // namespace backend
