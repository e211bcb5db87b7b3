#pragma once
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/Value.h"

struct sqlite3;
struct sqlite3_backup;
struct sqlite3_stmt;

namespace backend {
// The file that holds players, clubs, chat and logs. What a Transaction has kept survives a kill of
// the server at once, and a power cut after the next sync().
class Database {
 public:
  // False only when it is damaged. Throws when that cannot be found out: somebody else may hold the
  // file, or the disk be full.
  static bool IsWhole(const std::filesystem::path& file);

  explicit Database(const std::filesystem::path& file);
  ~Database();
  Database(const Database&) = delete;

  // Both wait for the disk, and may be called on any thread: whoever uses the database goes on.
  void sync() const;    // what has been kept until now reaches the disk; throws when that fails
  void tidyUp() const;  // the log of changes gets room again

  // Runs one statement with values for its question marks and gives all rows of the answer. Throws
  // when it fails.
  std::vector<List> run(std::string_view statement, const List& values = {});
  int64_t changes() const;                      // grows with every row that is written or deleted
  // Grows with what it has to do: for each byte of a text that it takes or gives by 1, and for each
  // row and statement as much as it does for some hundred bytes.
  int64_t effort() const { return _effort; }

  // For what is kept in memory beside the file: reads there what has just been written, now and
  // again should the open transaction come to nothing.
  void mirror(std::function<void()> read);

  const std::filesystem::path& file() const { return _path; }

 private:
  friend class Transaction;
  friend class DatabaseCopy;
  void check(int result) const;
  sqlite3_stmt* prepared(std::string_view statement);

  const std::filesystem::path _path;
  sqlite3* _file = nullptr;
  int _log = -1;  // the file beside it with the latest changes
  int64_t _effort = 0;
  std::unordered_map<std::string, sqlite3_stmt*> _prepared;
  std::vector<std::function<void()>> _mirrored;  // since the outermost open transaction began
};

// Everything written before keep() counts as one; without keep() none of it does. Transactions may
// nest.
class Transaction {
 public:
  explicit Transaction(Database& database);
  ~Transaction();
  void keep();

 private:
  Database& _database;
  const size_t _mirroredBefore;
  bool _open = true;
};

// A copy of all that is in a database. What is written there meanwhile comes into it too.
class DatabaseCopy {
 public:
  DatabaseCopy(Database& from, const std::filesystem::path& to);
  ~DatabaseCopy();
  DatabaseCopy(const DatabaseCopy&) = delete;
  bool goOn(int pages);  // true once it is complete

 private:
  sqlite3* _to = nullptr;
  sqlite3_backup* _work = nullptr;
};
}  // namespace backend
