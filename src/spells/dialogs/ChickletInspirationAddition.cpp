/*
 * Serves as a letter item in two dialogs: below ModalPickALetter a tap hands over the bound row,
 * below ModalInspiration it sets the letter, or clears it if the item has the focus.
 */
#include "spells/dialogs/ChickletInspirationAddition.h"

#include "data/binding/TieInDataSource.h"
#include "data/tables/TypeRow.h"
#include "engine/names/Class.h"
#include "presentation/motion/PolishingSequence.h"
#include "spells/dialogs/ModalPickALetter.h"
#include "spells/hint/ModalInspiration.h"

void ChickletInspirationAddition::describe(Class<ChickletInspirationAddition>& c) {
  c.operation("tapMe", &ChickletInspirationAddition::tapMe);
  c.field("content", &ChickletInspirationAddition::_content).states<StateNotFocus, StateFocus>();
}

void ChickletInspirationAddition::create() {
  MonoChicklet::create();
  toState<StateNotFocus>();
  if (node().above<ModalInspiration>()) _content->node().remove(*_content);
}

void ChickletInspirationAddition::tapMe() {
  if (auto* picker = node().above<ModalPickALetter>())
    return picker->picked(*lastDataSource()->type());
  // Without a picker above there must be a ModalInspiration, since the pointer is dereferenced
  // here.
  ModalInspiration& hint = *node().above<ModalInspiration>();
  if (state<StateFocus>()) return hint.clearLetter();
  hint.setLetter(*this);
  toState<StateFocus>();
}
