#pragma once
#include <cstdint>
#include <optional>
#include <unordered_map>
#include <vector>

namespace backend {
// Scores that are always in order: the best first, and among equals who was there first, as the ids
// tell. However many there are, looking somebody up or moving him takes no time worth telling.
class Ranking {
 public:
  struct Entry {
    int64_t score, who;
    bool operator<(const Entry& other) const {
      return score > other.score || (score == other.score && who < other.who);
    }
  };

  Ranking() = default;
  explicit Ranking(std::vector<Entry> entries);

  void set(int64_t who, std::optional<int64_t> score);  // none takes him out

  const std::vector<Entry>& entries() const { return _entries; }
  std::optional<int64_t> scoreOf(int64_t who) const;
  int64_t rankOf(int64_t score) const;               // equal scores share one; the best is 1
  std::optional<size_t> placeOf(int64_t who) const;  // in entries()

 private:
  std::vector<Entry>::iterator find(const Entry& entry);

  std::vector<Entry> _entries;
  std::unordered_map<int64_t, int64_t> _scores;
};
}  // namespace backend
