/*
 * Reads columns and row sets of the player's row, and gives a default where nothing usable is
 * stored.
 */
#include "core/root/User.h"

#include "data/rows/OstrandRow.h"
#include "data/tables/TypeSelect.h"

std::string User::name() const { return textForm(val("name")); }

std::string User::socketRegion() const {
  auto row = defaultRow();
  std::string region = row ? row->getString("socket_region") : "";
  // Anything shorter than two characters counts as unset, so "" and "e" both give "us".
  return region.size() < 2 ? "us" : region;
}

Held<TypeRow> User::eloTier() const {
  // A stored tier of 0 or less selects tier 1.
  return TypeSelect::Select("elo_tiers", std::max(1, getInt("elo_tier")));
}

int User::amountOf(int currency) const {
  auto row = getRowSet("currencies").get(currency);
  return row ? row->getInt("amount") : 0;
}

int User::statistic(std::string_view name) const {
  auto row = getRowSet("stats").get(name);
  return row ? row->getInt("c") : 0;
}
