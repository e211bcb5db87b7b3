#pragma once
#include <set>
#include <string>

#include "base/Value.h"

namespace backend {
// The texts of the game in other languages. In backend/data/texts each has a folder of its own,
// with files alike; that of English holds what English itself says otherwise than the code.
namespace Translations {
// For tests: all that is translated reads as English with accents, so that what is plain was
// forgotten.
inline bool Pretend = false;

std::set<std::string> Files();  // their names, whichever languages have them
// English text -> {"en": ..., "fr": ...}. Throws for a file that is wrong, and tells where.
Map Read(const std::string& file);
// Of all files but tables.json, each text once: the rows of table "localizations", from this id on.
Map Rows(int firstId);
}  // namespace Translations
}  // namespace backend
