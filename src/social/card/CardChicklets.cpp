/*
 * Prepares the data of two kinds of list entries on a player's card just before they are shown.
 * Each process() gets the source of its entry, changes or reads it and hands it on.
 */
#include "social/card/CardChicklets.h"

#include "base/Numbers.h"
#include "core/helpers/ConversionHelpers.h"
#include "data/binding/TieInDataSource.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"
#include "social/card/ModalPlayerCard.h"

void ChickletPlayerCardStat::describe(Class<ChickletPlayerCardStat>& c) {
  c.field("_leftText", &ChickletPlayerCardStat::_leftText)
      .field("_rightText", &ChickletPlayerCardStat::_rightText);
}

Held<TieInDataSource> ChickletPlayerCardStat::process(Held<TieInDataSource> source) {
  // Both numbers are read first, because the lines below replace them in the source with grouped
  // text.
  const auto left = source->getObject("leftValue").toLong(),
             right = source->getObject("rightValue").toLong();
  if (left) source->set("leftValue", Numbers::Grouped(*left));
  if (right) source->set("rightValue", Numbers::Grouped(*right));
  // With 1200 against 900 the left text is coloured; equal figures, or a missing one, colour
  // neither.
  if (left && right && left != right)
    (left > right ? _leftText : _rightText)->setColour(ConversionHelpers::stringToColor("#13B700"));
  source->set("striped", node().index() % 2 == 0);
  return source;
}

void ChickletLetterTile::describe(Class<ChickletLetterTile>& c) {
  c.operation("tapMe", &ChickletLetterTile::tapMe);
}

Held<TieInDataSource> ChickletLetterTile::process(Held<TieInDataSource> source) {
  // Kept for tapMe(), which needs it, so process() has to run before a tap.
  _tile = source->ostrandRow();
  return source;
}

void ChickletLetterTile::tapMe() {
  // The card is looked for at each tap, and outside of one a tap does nothing.
  if (auto* card = node().above<ModalPlayerCard>()) card->askForTile(*_tile);
}
