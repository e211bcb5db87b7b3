/*
 * Picks the known text that takes the fewest one-letter edits to reach, taking capitals and small
 * letters as equal.
 */
#include "base/Nearest.h"

#include <algorithm>
#include <numeric>
#include <utility>

// How many letters have to be added, taken away or changed to lead from one to the other.
static size_t editDistance(std::string_view a, std::string_view b) {
  std::vector<size_t> row(b.size() + 1);
  std::iota(row.begin(), row.end(), 0);
  // After round i, row[j] is the distance from the first i letters of a to the first j of b. One
  // row is enough because corner saves the diagonal value before it is overwritten.
  for (size_t i = 1; i <= a.size(); ++i) {
    size_t corner = std::exchange(row[0], i);
    for (size_t j = 1; j <= b.size(); ++j) {
      const size_t above = row[j], changed = corner + (tolower(a[i - 1]) != tolower(b[j - 1]));
      row[j] = std::min({above + 1, row[j - 1] + 1, changed});
      corner = above;
    }
  }
  return row.back();
}

std::string nearestTo(std::string_view wanted, const std::vector<std::string>& known) {
  auto closer = [&](const std::string& a, const std::string& b) {
    return editDistance(wanted, a) < editDistance(wanted, b);
  };
  auto best = std::min_element(known.begin(), known.end(), closer);
  // An empty list has no best text; among equally close ones min_element keeps the first.
  return best == known.end() ? "" : *best;
}

std::string nearestTo(std::string_view wanted, const Map& known) {
  std::vector<std::string> names;
  for (auto [name, value] : known) names.emplace_back(name);
  return nearestTo(wanted, names);
}
