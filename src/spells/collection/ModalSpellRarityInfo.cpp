/*
 * Fills a dialog with the spells of one rarity, and gives the list item that opens it both its
 * sprite and the rarity to pass on when tapped.
 */
#include "spells/collection/ModalSpellRarityInfo.h"

#include "core/dialogs/OpenDialog.h"
#include "core/lists/MonoTray.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"

void ModalSpellRarityInfo::describe(Class<ModalSpellRarityInfo>& c) {
  c.field("_title", &ModalSpellRarityInfo::_title).field("_grid", &ModalSpellRarityInfo::_grid);
}

Ref<ModalSpellRarityInfo> ModalSpellRarityInfo::Make(int rarity) {
  auto dialog = openDialog<ModalSpellRarityInfo>("modal/modalSpellRarityInfo");
  const std::string name = TypeSelect::Select("rarities", rarity)->getString("name");
  // _title and _grid are used as soon as openDialog returns, so both must be bound by then.
  dialog->_title->setText(localized("{0} Spells", {name}));
  dialog->_grid->fillWith(TypeSelect::Select("spells")->where("rarity", "=", rarity));
  return dialog;
}

void ChickletRarityCount::describe(Class<ChickletRarityCount>& c) {
  c.operation("tapMe", &ChickletRarityCount::tapMe);
}

Held<TieInDataSource> ChickletRarityCount::process(Held<TieInDataSource> source) {
  // Kept for tapMe, which has no source at hand. Until a source has been processed it is 0.
  _rarity = source->getInt("rarity");
  source->set("sprite", TypeSelect::Select("rarities", _rarity)->getString("sprite"));
  return source;
}
