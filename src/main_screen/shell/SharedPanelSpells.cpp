/*
 * Heads the three groups of spells with the names of their rarities and lets a light wander over
 * the owned cards in view. After a first delay moveGlint() picks a card and the animation's
 * callback calls it again for the next. Each focus refreshes the items and darkens the backdrop.
 */
#include "main_screen/shell/SharedPanelSpells.h"

#include "core/assets/FactoryHelpers.h"
#include "core/dialogs/ModalMessage.h"
#include "core/helpers/SettingHelpers.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"
#include "main_screen/shell/MainState.h"
#include "presentation/motion/GlintSparkleAnimation.h"
#include "presentation/scenery/SharedMainBackground.h"
#include "spells/collection/ChickletSpell.h"

void SharedPanelSpells::describe(Class<SharedPanelSpells>& c) {
  c.field("_tray", &SharedPanelSpells::_tray).field("_glint", &SharedPanelSpells::_glint);
  c.field("_r1Name", &SharedPanelSpells::_r1Name);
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
  // Raised before use, so the headings take rows 1, 2 and 3 of "rarities".
  for (const Ref<Text>& heading : {_r1Name, _r2Name, _r3Name})
    heading->setText(
        localized("{0} Spells", {TypeSelect::Select("rarities", ++rarity)->getString("name")}));
}

void SharedPanelSpells::start() {
  placeOnScreen();
  after(1, [this] {
    moveGlint();
    _glint->need<GlintSparkleAnimation>().animate(later(this, [this] { moveGlint(); }));
  });
}

// To the next of the cards that the player owns and sees.
void SharedPanelSpells::moveGlint() {
  // The tray's parent is the visible part; a card counts when its centre lies inside.
  const Node& window = *_tray->parent();
  std::vector<Ref<Node>> cards;
  for (const ChickletSpell* item : _tray->allBelow<ChickletSpell>())
    if (const Ref<Node> card = item->ownedCard();
        card && window.rect().contains(window.toLocal(card->centre())))
      cards.push_back(card);
  _glint->setScale(cards.empty() ? 0 : 1);
  // The list is built anew each time, as the tray may have moved. The remainder keeps the running
  // count within it: count 4 with three cards gives the card at 1.
  if (!cards.empty()) _glint->setParent(cards[_glints++ % cards.size()].get());
}

void SharedPanelSpells::onFocus() {
  Panel::onFocus();
  // The panel stays alive while hidden, so its items are brought up to date at each visit.
  for (ChickletSpell* item : _tray->allBelow<ChickletSpell>()) item->refresh();
  if (auto backdrop = MainState::Background()) backdrop->toDark();
}

void SharedPanelSpells::tapFavoriteInfo() {
  const int most = SettingHelpers::settingInt(Setting::FavouriteSpellsMax);
  ModalMessage::Make(localized(Localization::FAVORITES_INFO, {most}));
}
