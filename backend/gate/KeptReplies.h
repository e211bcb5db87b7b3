#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>

#include "base/Value.h"

namespace backend {
class Database;

// The last replies to requests that changed something. When the id of one comes again, the client
// has missed the reply, and carrying the request out twice would charge twice.
class KeptReplies {
 public:
  explicit KeptReplies(Database& database);

  void keep(int64_t user, std::string_view requestId, const std::string& reply);
  Map find(int64_t user, std::string_view requestId) const;  // empty when there is none
  void forgetOld();

 private:
  void keepLatest(int64_t user, int64_t most);  // of his
  void recount(int64_t user);                   // what is stored of his now

  Database& _database;
  struct Share {
    int64_t count = 0, bytes = 0;
    int64_t latest = 0;  // grows with each reply that anybody gets
  };
  std::unordered_map<int64_t, Share> _shares;  // by player
  int64_t _bytes = 0;                          // together
};
}  // namespace backend
