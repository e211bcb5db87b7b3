/*
 * Shows a banner with the name of a cast spell. Make() starts the typing, whose end calls leave(),
 * and that slides the banner out and destroys its node.
 */
#include "spells/cards/SharedSpellPlayed.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "data/tables/TypeRow.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "presentation/counters/Teletype.h"
#include "spells/casting/Spell.h"

void SharedSpellPlayed::describe(Class<SharedSpellPlayed>& c) {
  c.field("_text", &SharedSpellPlayed::_text);
}

Ref<SharedSpellPlayed> SharedSpellPlayed::Make(const Spell& spell) {
  auto banner = FactoryHelpers::create<SharedSpellPlayed>("shared/sharedSpellPlayed");
  TransformExtensions::SetCanvasLayer(banner->node(), CanvasManager::Layer::UI);
  banner->_text->play(spell.type->getString("name"),
                      later(banner.get(), [banner] { banner->leave(); }));
  return banner;
}

void SharedSpellPlayed::leave() {
  // Half of both widths: a parent of 1000 and a banner of 400 give 700, which puts a centred
  // banner just past the edge.
  float offScreen = (node().parent()->width() + node().width()) / 2;
  Tween::AnchoredX(node(), offScreen, 1).delay(0.5f).ease(Ease::InBack).then([this] {
    destroy(node());
  });
}
