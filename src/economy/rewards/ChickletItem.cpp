/*
 * Prepares a list item's data for a row of puzzle pieces: it adds amount, name and scrap value for
 * the view and builds the piece itself below _image, while data of other row sets passes through
 * unchanged.
 */
#include "economy/rewards/ChickletItem.h"

#include "data/expressions/OstrandML.h"
#include "data/rows/OstrandRowSet.h"
#include "data/tables/TypeSelect.h"
#include "economy/puzzles/SharedPuzzlePiece.h"
#include "engine/names/Class.h"

void ChickletItem::describe(Class<ChickletItem>& c) { c.field("_image", &ChickletItem::_image); }

Held<TieInDataSource> ChickletItem::process(Held<TieInDataSource> d) {
  Held<OstrandRow> row = d->ostrandRow();
  if (!row || row->rowSet().name() != "collection_pieces") return d;
  const int collection = row->getInt("collection_type"), amount = row->getInt("amount");
  const Held<OstrandML> each = TypeSelect::Select("collections", collection)->getOML("scrap_value");
  Held<OstrandML> worth = OstrandML::Make("[]");
  // The worth of one piece is merged in once per copy, so three copies count three times and an
  // amount of 0 leaves the list empty.
  for (int i = 0; i < amount; ++i) worth->merge(*each);
  const auto piece =
      SharedPuzzlePiece::Make(collection, row->getInt("generic_index"), *_image, 500);
  d->set("amount", "x" + std::to_string(amount))
      .set("payout", worth)
      .set("name", piece->coordinates());
  return d;
}
