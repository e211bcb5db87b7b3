/*
 * Opens the league list for one player and works out which league the trophies reach.
 */
#include "economy/leagues/ModalLeagueInfo.h"

#include "core/dialogs/OpenDialog.h"
#include "core/root/User.h"
#include "data/rows/OstrandRowSet.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"

void ModalLeagueInfo::describe(Class<ModalLeagueInfo>&) {}

Ref<ModalLeagueInfo> ModalLeagueInfo::Make(Held<User> who) {
  auto dialog = openDialog<ModalLeagueInfo>("modal/modalLeagueInfo");
  dialog->_who = std::move(who);
  return dialog;
}

// Of players met in a list only the default row is known, which repeats their trophies.
Held<TypeRow> ModalLeagueInfo::league() const {
  auto counted = _who->getRowSet("currencies").get(Currency::Trophies);
  const int trophies = counted ? counted->getInt("amount") : _who->getInt("trophies");
  Held<TypeRow> reached;
  // Rows come in ascending order, so the last match wins: with minimums 100, 300 and 600, 450
  // trophies give 300. The first row is taken regardless, so 50 trophies give 100.
  for (const auto& row : TypeSelect::Select("elo_tiers")->sort("min_count"))
    if (!reached || row->getInt("min_count") <= trophies) reached = row;
  return reached;
}
