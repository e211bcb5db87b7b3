#include "social/clubs/ChickletAllianceCardTrophy.h"

#include "base/Numbers.h"
#include "core/dialogs/ModalMessage.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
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
  std::string text = TypeSelect::Select("trophies", typeId)->getString("description");
  auto owned = po.getRowSet("trophies").get(typeId);
  ModalMessage::Make(
      withValues(text, {{"times", Numbers::Grouped(owned ? owned->getInt("amount") : 0)},
                        {po.type() == Alliance::ObjectType ? "club" : "name", po.val("name")}}));
}
