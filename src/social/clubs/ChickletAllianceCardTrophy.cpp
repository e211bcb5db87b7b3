/*
 * Keeps the row that a trophy was drawn from and, on a tap, opens a message with its description
 * and the number of times it was won. The row must have been through process before tapTrophy
 * reads it. TapTrophy itself depends on no list and needs just the owner and the type.
 */
#include "social/clubs/ChickletAllianceCardTrophy.h"

#include "base/Numbers.h"
#include "core/dialogs/ModalMessage.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"
#include "engine/names/Class.h"
#include "social/clubs/Alliance.h"
#include "social/people/Placeholders.h"

void ChickletAllianceCardTrophy::describe(Class<ChickletAllianceCardTrophy>& c) {
  c.operation("tapTrophy", &ChickletAllianceCardTrophy::tapTrophy);
}

Held<TieInDataSource> ChickletAllianceCardTrophy::process(Held<TieInDataSource> source) {
  _trophyRow = source->ostrandRow();
  return source;
}

void ChickletAllianceCardTrophy::tapTrophy() {
  TapTrophy(_trophyRow->rowSet().ostrandObject(), _trophyRow->type()->id());
}

void ChickletAllianceCardTrophy::TapTrophy(OstrandObject& po, int typeId) {
  // An owner without a row for this type has won it 0 times.
  auto owned = po.getRowSet("trophies").get(typeId);
  const std::string times = Numbers::Grouped(owned ? owned->getInt("amount") : 0);
  const std::string text = Localization::Localize(
      TypeSelect::Select("trophies", typeId)->getString("description"), {times});
  ModalMessage::Make(withValues(
      text,
      {{"times", times}, {po.type() == Alliance::ObjectType ? "club" : "name", po.val("name")}}));
}
