#pragma once
#include "base/Sorted.h"
#include "data/rows/Held.h"

// The order of rows, for the player's and for those of design tables.

// Ordered by what the key says of each row; equal ones stay as they were.
template <class Row, class Key>
std::vector<Held<Row>> sortedBy(const std::vector<Held<Row>>& rows, Key key, bool desc) {
  std::vector<std::pair<std::invoke_result_t<Key, const Row&>, Held<Row>>> keyed;
  for (const auto& row : rows) keyed.emplace_back(key(*row), row);
  keyed = sorted(std::move(keyed), [desc](const auto& a, const auto& b) {
    return desc ? b.first < a.first : a.first < b.first;
  });
  std::vector<Held<Row>> result;
  for (auto& [value, row] : keyed) result.push_back(std::move(row));
  return result;
}

// The row so many steps on, round and round. From one that is not among them: the first, or
// backwards the last.
template <class Row>
Held<Row> neighbour(const std::vector<Held<Row>>& rows, const Row& current, int step) {
  if (rows.empty()) return nullptr;
  for (size_t i = 0; i < rows.size(); ++i)
    if (rows[i].get() == &current) return rows[(i + rows.size() + size_t(step)) % rows.size()];
  return step > 0 ? rows.front() : rows.back();
}
