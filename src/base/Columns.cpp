#include "base/Columns.h"

#include <algorithm>

#include "base/Log.h"
#include "base/Nearest.h"

bool Columns::has(std::string_view type, std::string_view rowSet, std::string_view column) const {
  const List& listed = of(type)[rowSet].list();
  const bool isAny = listed.empty() || column.empty();  // expressions may count rows alone
  return isAny || std::ranges::any_of(listed, [column](const Value& one) {
           const std::string_view name = one.text();
           return name.ends_with('*') ? column.starts_with(name.substr(0, name.size() - 1))
                                      : column == name;
         });
}

void Columns::expect(std::string_view type, std::string_view rowSet,
                     std::string_view column) const {
  if (has(type, rowSet, column)) return;
  const std::string set = std::string(type) + "." + std::string(rowSet);
  if (!_told.insert(set + "." + std::string(column)).second) return;
  std::vector<std::string> known;
  for (const Value& one : of(type)[rowSet].list()) known.emplace_back(one.text());
  Log::Error("Rows of " + set + " have no column \"" + std::string(column) + "\"; nearest: " +
             nearestTo(column, known) + ". New ones are listed in backend/data/rows.json");
}
