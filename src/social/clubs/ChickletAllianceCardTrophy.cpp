#include "social/clubs/ChickletAllianceCardTrophy.h"

#include "base/Numbers.h"
#include "core/dialogs/ModalMessage.h"
#include "core/root/User.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"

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

static void fillIn(std::string& text, std::string_view mark, const std::string& value) {
  for (size_t at = 0; (at = text.find(mark, at)) != std::string::npos; at += value.size())
    text.replace(at, mark.size(), value);
}

void ChickletAllianceCardTrophy::TapTrophy(OstrandObject& po, int typeId) {
  std::string text = TypeSelect::Select("trophies", typeId)->getString("description");
  auto owned = po.getRowSet("trophies").get(typeId);
  fillIn(text, "%times%", Numbers::Grouped(owned ? owned->getInt("amount") : 0));
  fillIn(text, po.type() == Alliance::ObjectType ? "%club%" : "%name%", textForm(po.val("name")));
  ModalMessage::Make(text);
}
