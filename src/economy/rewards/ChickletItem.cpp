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
  const int amount = row->getInt("amount");
  Held<OstrandML> worth = OstrandML::Make("[]");
  Held<OstrandML> each = TypeSelect::Select("collections", row->getInt("collection_type"))->getOML("scrap_value");
  for (int i = 0; i < amount; ++i) worth->merge(*each);
  d->set("amount", "x" + std::to_string(amount)).set("payout", worth);
  d->set("name", SharedPuzzlePiece::Make(row->getInt("collection_type"), row->getInt("generic_index"), *_image, 500)
                     ->coordinates());
  return d;
}
