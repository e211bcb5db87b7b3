#pragma once
#include <string>
#include <string_view>

#include "backend/store/Rows.h"

namespace backend {
struct Call;
class Tables;

// What one player or club has and has done, as the expressions of the design tables see it. An
// expression is the cell of a table as it stands (a JSON text) or a list of tokens; what is none of
// both is free, nothing, and always met.
//
//   Ledger ledger(call);
//   if (!ledger.charge(item["cost"])) return Refused;
//   call.reply.set("paid", Json::Write(ledger.grant(item["payout"])));
class Ledger {
 public:
  explicit Ledger(Call& call);  // of the signed-in player
  Ledger(Call& call, Owner owner);
  Ledger(Rows& rows, const Tables& tables, Owner owner);

  // Requirements and goals. `level` is what the formulas in an expression are read at.
  bool meets(const Value& goal, int level = 1);
  double progress(const Value& goal);  // of all its tokens, since the beginning for relative ones
  void begin(const Value& goal);       // relative goals count from the present values on

  [[nodiscard]] bool charge(const Value& cost, int level = 1);  // all of it, or nothing and false
  // Answers what was given, with all that the expression leaves to chance or to formulas settled.
  List grant(const Value& payout, int level = 1);

  void count(std::string_view stat, int64_t by = 1);
  void keepBest(std::string_view stat, int64_t value);
  int64_t stat(std::string_view stat);

  // An expression of one token: so much in column "amount" of a row. Amount("currencies", 2, 40) is
  // 40 gems.
  static List Amount(std::string_view rowSet, const Value& rowKey, int64_t amount);
  // The id of a row of a design table by the weights in `column`, 0 when there is none. `where`:
  // [column, "=", value]s.
  int64_t draw(const std::string& table, std::string_view column, const List& where = {}) const;

 private:
  List settled(const Value& expression, int level);
  Value special(const Value& field, int level);
  Row& cell(const Value& token);
  double valueOf(const Value& token);
  double beginning(const Value& token);

  Rows& _rows;
  const Tables& _tables;
  Owner _owner;
};
}  // namespace backend
