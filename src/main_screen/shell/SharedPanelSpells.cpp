#include "main_screen/shell/SharedPanelSpells.h"

#include "core/assets/FactoryHelpers.h"
#include "core/dialogs/ModalMessage.h"
#include "core/helpers/SettingHelpers.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"
#include "main_screen/shell/MainState.h"
#include "presentation/scenery/SharedMainBackground.h"
#include "spells/collection/ChickletSpell.h"

void SharedPanelSpells::describe(Class<SharedPanelSpells>& c) {
  c.field("_tray", &SharedPanelSpells::_tray).field("_r1Name", &SharedPanelSpells::_r1Name);
  c.field("_r2Name", &SharedPanelSpells::_r2Name).field("_r3Name", &SharedPanelSpells::_r3Name);
  c.operation("tapFavoriteInfo", &SharedPanelSpells::tapFavoriteInfo);
}

Ref<SharedPanelSpells> SharedPanelSpells::Make() {
  auto panel = FactoryHelpers::create<SharedPanelSpells>("shared/sharedPanelSpells");
  panel->make();
  return panel;
}

void SharedPanelSpells::make() {
  int rarity = 0;
  for (const Ref<Text>& heading : {_r1Name, _r2Name, _r3Name})
    heading->setText(TypeSelect::Select("rarities", ++rarity)->getString("name") + " Spells");
}

void SharedPanelSpells::onFocus() {
  Panel::onFocus();
  for (ChickletSpell* item : _tray->allBelow<ChickletSpell>()) item->refresh();
  if (auto backdrop = MainState::Background()) backdrop->toDark();
}

void SharedPanelSpells::tapFavoriteInfo() {
  ModalMessage::Make(
      Localization::Localize(Localization::FAVORITES_INFO, {SettingHelpers::settingInt(Setting::FavouriteSpellsMax)}));
}
