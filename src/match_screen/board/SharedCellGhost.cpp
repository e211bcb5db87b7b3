/*
 * Creates a faint letter together with its value, which is looked up in the letter_tiles table.
 */
#include "match_screen/board/SharedCellGhost.h"

#include "core/assets/FactoryHelpers.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"
#include "match/board/Letters.h"

void SharedCellGhost::describe(Class<SharedCellGhost>& c) {
  c.field("_letter", &SharedCellGhost::_letter).field("_value", &SharedCellGhost::_value);
}

Ref<SharedCellGhost> SharedCellGhost::Make(char16_t letter) {
  auto ghost = FactoryHelpers::create<SharedCellGhost>("shared/sharedCellGhost");
  const std::string text = Letters::Text(letter);
  auto type = TypeSelect::Select("letter_tiles")
                  ->where("letter", "=", text)
                  ->where("language", "=", "1")
                  ->first();
  ghost->_letter->setText(text);
  // A letter without a row in that table still gets its ghost, only with no value on it.
  ghost->_value->setText(type ? type->getString("value") : "");
  return ghost;
}
