#include "spells/dialogs/ChickletInspirationAddition.h"

#include "data/binding/TieInDataSource.h"
#include "data/tables/TypeRow.h"
#include "engine/names/Class.h"
#include "spells/dialogs/ModalPickALetter.h"

void ChickletInspirationAddition::describe(Class<ChickletInspirationAddition>& c) {
  c.operation("tapMe", &ChickletInspirationAddition::tapMe);
}

void ChickletInspirationAddition::tapMe() {
  if (auto* picker = node().above<ModalPickALetter>()) picker->picked(*lastDataSource()->type());
  // Not built yet: the choice of an extra letter in ModalInspiration.
}
