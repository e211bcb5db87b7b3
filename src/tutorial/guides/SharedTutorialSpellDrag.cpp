/*
 * Shows a looping hint of a hand dragging a spell card out of its slot. Make creates the view,
 * fills it from the lower player's slot and starts the loop, which runs until casting of that
 * spell begins and the hint cleans itself up.
 */
#include "tutorial/guides/SharedTutorialSpellDrag.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/CameraFinder.h"
#include "core/canvas/TransformExtensions.h"
#include "core/root/Context.h"
#include "data/tables/TypeRow.h"
#include "engine/names/Class.h"
#include "engine/scene/Pace.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Image.h"
#include "match/players/LocalPlayerManager.h"
#include "presentation/flights/ScreenPosition.h"
#include "spells/cards/SharedSpellSlot.h"
#include "spells/casting/SpellSlot.h"

using SpellDrag = SharedTutorialSpellDrag;

void SpellDrag::describe(Class<SpellDrag>& c) {
  c.field("_handUp", &SpellDrag::_handUp).field("_handPress", &SpellDrag::_handPress);
  c.field("_container", &SpellDrag::_container).field("_cardImage", &SpellDrag::_cardImage);
}

Ref<SpellDrag> SpellDrag::Make(int slotId) {
  auto hint = FactoryHelpers::create<SpellDrag>("shared/sharedTutorialSpellDrag");
  hint->make(slotId);
  return hint;
}

void SpellDrag::make(int slotId) {
  const SpellSlot& slot =
      *Context::Get<LocalPlayerManager>()->lowerPlayer().spellSlots().at(size_t(slotId));
  // An empty slot leaves nothing to demonstrate, so no loop is started, yet Make still returns the
  // reference.
  if (!slot.spell) return cleanUp();
  _cardImage->setSprite(slot.spell->type->getSprite("sprite"));
  slot.spell->onCastingBegun.listen(this, [this] { cleanUp(); });
  TransformExtensions::SetCanvasLayer(node(), CanvasManager::Layer::UI);
  // The slot is seen by the main camera and the hint by the UI camera, so the position is
  // converted between them.
  node().setWorldPosition(
      ScreenPosition(slot.visual->node(), CameraFinder::Main(), CameraFinder::UI()).position());
  auto press = [this](bool down) {
    return later(this, [this, down] {
      _handUp->show(!down);
      _handPress->show(down);
      Pace::Stir(2);  // it has no end, but one is to follow it
    });
  };
  // One round takes about 3.5 seconds. It begins by putting the container back at its origin, or
  // the second round would start where the drag ended.
  Sequence()
      .append(Tween::LocalMove(_container, {}, 0.01f))
      .call(press(false))
      .wait(0.5f)
      .call(press(true))
      .wait(0.5f)
      .append(Tween::Move(_container, {0, 1, 0}, 1))
      .wait(0.5f)
      .call(press(false))
      .wait(1)
      .loops(-1);
}
