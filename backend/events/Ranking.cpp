/*
 * Keeps the entries sorted in a vector and the score of each id in a map. The map supplies the
 * score with which a binary search finds the exact entry of an id, so set has to change both
 * together.
 */
#include "backend/events/Ranking.h"

#include <algorithm>

namespace backend {
Ranking::Ranking(std::vector<Entry> entries) : _entries(std::move(entries)) {
  std::sort(_entries.begin(), _entries.end());
  _scores.reserve(_entries.size());
  for (const Entry& entry : _entries) _scores[entry.who] = entry.score;
}

std::vector<Ranking::Entry>::iterator Ranking::find(const Entry& entry) {
  return std::lower_bound(_entries.begin(), _entries.end(), entry);
}

void Ranking::set(int64_t who, std::optional<int64_t> score) {
  const auto before = scoreOf(who);
  if (before == score) return;
  if (!score) {
    _entries.erase(find({*before, who}));
    _scores.erase(who);
    return;
  }
  _scores[who] = *score;
  const Entry entry{*score, who};
  if (!before) {
    _entries.insert(find(entry), entry);
    return;
  }
  // Most scores change a little, so only those between the old place and the new one move.
  const auto from = find({*before, who}), to = find(entry);
  *from = entry;
  // Both places were found while the old score still stood. In 90, 80, 70, 60 a fall from 80 to 65
  // gives the places 1 and 3, and the rotation leaves 90, 70, 65, 60.
  if (from < to)
    std::rotate(from, from + 1, to);
  else
    std::rotate(to, from, from + 1);
}

std::optional<int64_t> Ranking::scoreOf(int64_t who) const {
  auto found = _scores.find(who);
  return found == _scores.end() ? std::nullopt : std::optional(found->second);
}

// Counts the better entries: in 90, 80, 80, 70 the score 80 has rank 2 and 70 has rank 4. A score
// that nobody has gets the rank it would take.
int64_t Ranking::rankOf(int64_t score) const {
  return 1 + (std::ranges::lower_bound(_entries, score, std::greater(), &Entry::score) -
              _entries.begin());
}

std::optional<size_t> Ranking::placeOf(int64_t who) const {
  const auto score = scoreOf(who);
  if (!score) return {};
  return size_t(std::lower_bound(_entries.begin(), _entries.end(), Entry{*score, who}) -
                _entries.begin());
}
}  // namespace backend
